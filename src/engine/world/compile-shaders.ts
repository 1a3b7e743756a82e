import {
  BatchedMesh,
  InstancedMesh,
  type Material,
  Mesh,
  Object3D,
  type WebGLRenderer,
} from 'three';
import { camera, scene, stage } from '../core/stage';
import { runLater } from '../core/timers';
import { drawingMaterialsOf } from '../models/vertex-material';
import { browserSupport } from './geometry-sets';

/**
 * Returns meshes that need the same shaders as a model's mesh will. The game draws that mesh together with others (see
 * groups.ts): in a BatchedMesh or, in browsers without multi-draw, also in an InstancedMesh.
 */
function drawingMeshesFor({ geometry, material }: Mesh): Mesh[] {
  const { batchedMaterial, instancedMaterial } = drawingMaterialsOf(material as Material);
  const batch = new BatchedMesh(1, 1, 1, batchedMaterial);
  batch.geometry = geometry;
  return browserSupport.multiDraw
    ? [batch]
    : [batch, new InstancedMesh(geometry, instancedMaterial, 1)];
}

/**
 * Compiles the shaders that the farm will need when these lights or models appear. Each material needs another shader
 * program for each number of lights, and compiling them only when the lights go on would freeze the game.
 */
export function compileShadersFor(upcomingObjects: readonly Object3D[], done?: () => void): void {
  const { renderer } = stage;
  if (!renderer) return;
  const compiledObjects = new Object3D();
  compiledObjects.traverseVisible = () => {}; // three.js looks for lights with it; the farm's scene has them all
  const seenMaterials = new Set<unknown>();
  compiledObjects.traverse = (visit) => {
    const visitOnce = (object: Object3D) => {
      const { material } = object as Mesh;
      if (!seenMaterials.has(material)) visit(object);
      seenMaterials.add(material);
    };
    for (const model of upcomingObjects) {
      model.traverse((object) => {
        visitOnce(object);
        if (object instanceof Mesh) drawingMeshesFor(object).forEach(visitOnce);
      });
    }
    scene.traverse(visitOnce);
  };
  const knownPrograms = new Set(renderer.info.programs);
  for (const object of upcomingObjects) object.visible = true;
  try {
    renderer.compile(compiledObjects, camera, scene);
  } finally {
    for (const object of upcomingObjects) object.visible = false;
  }
  finishPrograms(
    (renderer.info.programs ?? []).filter((program) => !knownPrograms.has(program)),
    done,
  );
}

/** Maximum time in ms that the first frame waits for the farm's shaders. */
const COMPILE_TIMEOUT = 4000;

/**
 * Compiles the shaders for everything in the camera's view, in parallel and in the background. The first frame would
 * compile them one after the other, and the page wouldn't react to any button meanwhile.
 */
export async function compileFarmShaders(): Promise<void> {
  const { renderer } = stage;
  if (!renderer) return;
  const compiledObjects = new Object3D();
  compiledObjects.traverseVisible = () => {};
  compiledObjects.traverse = (visit) =>
    scene.traverseVisible((object) => object.layers.mask && visit(object));
  const none = null as never; // for the parameters that only meshes need
  // sorts the models into the groups that will draw them
  scene.onBeforeRender(renderer, scene, camera, none, none, none);
  // not every browser can tell when shaders are compiled
  const canReportCompletion = renderer.extensions.has('KHR_parallel_shader_compile');
  let compilation: unknown;
  try {
    compilation = canReportCompletion
      ? renderer.compileAsync(compiledObjects, camera, scene)
      : renderer.compile(compiledObjects, camera, scene);
  } finally {
    scene.onAfterRender(renderer, scene, camera, none, none, none);
  }
  await Promise.race([compilation, new Promise((done) => setTimeout(done, COMPILE_TIMEOUT))]);
}

/**
 * Seconds that `finishPrograms` waits before each shader program. `parallel` is for browsers that compile in the
 * background, `blocking` for all others.
 */
const SHADER_PROGRAM_DELAY = { parallel: 0.05, blocking: 0.3 };

/** A method of shader programs that is missing in the types of three.js. */
type ShaderPrograms = (NonNullable<WebGLRenderer['info']['programs']>[number] & {
  isReady?(): boolean;
})[];

/**
 * Makes shader programs ready for use, one at a time. Many browsers compile a program only when it is first used.
 * Players don't notice the delay for one program, but all at once would freeze the game.
 */
function finishPrograms(programs: ShaderPrograms, done?: () => void): void {
  const [nextProgram, ...laterPrograms] = programs;
  if (!nextProgram) {
    done?.();
    return;
  }
  const isParallel = stage.renderer?.extensions.has('KHR_parallel_shader_compile');
  runLater(isParallel ? SHADER_PROGRAM_DELAY.parallel : SHADER_PROGRAM_DELAY.blocking, () => {
    if (isParallel && nextProgram.usedTimes > 0 && nextProgram.isReady?.() === false) {
      finishPrograms(programs, done);
      return;
    }
    nextProgram.getUniforms();
    finishPrograms(laterPrograms, done);
  });
}
