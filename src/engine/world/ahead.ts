import {
  BatchedMesh,
  InstancedMesh,
  type Material,
  Mesh,
  Object3D,
  type WebGLRenderer,
} from 'three';
import { runLater } from '../core/later';
import { camera, scene, stage } from '../core/stage';
import { drawingMaterials } from '../models/vertex-material';
import { device } from './strokes';

/** Returns a merged mesh as its group may draw it: batched, and without multi-draw also instanced. */
function groupedForms({ geometry, material }: Mesh): Mesh[] {
  const { batched, instanced } = drawingMaterials(material as Material);
  const batch = new BatchedMesh(1, 1, 1, batched);
  batch.geometry = geometry;
  return device.multiDraw ? [batch] : [batch, new InstancedMesh(geometry, instanced, 1)];
}

/**
 * Compiles the shaders that the farm needs once `coming` is shown: lights that are still off, models that aren't there
 * yet. Every material needs another shader program for each number of lights, and compiling them only when the lights
 * go on would freeze the game.
 */
export function compileShadersFor(coming: readonly Object3D[], done?: () => void): void {
  const { renderer } = stage;
  if (!renderer) return;
  const drawn = new Object3D();
  drawn.traverseVisible = () => {};
  const seenMaterials = new Set<unknown>();
  drawn.traverse = (see) => {
    const look = (one: Object3D) => {
      const { material } = one as Mesh;
      if (!seenMaterials.has(material)) see(one);
      seenMaterials.add(material);
    };
    for (const model of coming) {
      model.traverse((one) => {
        look(one);
        if (one instanceof Mesh) groupedForms(one).forEach(look);
      });
    }
    scene.traverse(look);
  };
  const knownPrograms = new Set(renderer.info.programs);
  for (const one of coming) one.visible = true;
  try {
    renderer.compile(drawn, camera, scene);
  } finally {
    for (const one of coming) one.visible = false;
  }
  finishPrograms(
    (renderer.info.programs ?? []).filter((program) => !knownPrograms.has(program)),
    done,
  );
}

/** Milliseconds after which the farm is drawn even if its shaders aren't compiled yet. */
const COMPILE_TIMEOUT = 4000;

/**
 * Compiles the shaders for everything in the camera's view, in parallel and in the background. The first frame would
 * compile them one after the other, and the page wouldn't react to any button meanwhile.
 */
export async function compileFarmShaders(): Promise<void> {
  const { renderer } = stage;
  if (!renderer) return;
  const drawn = new Object3D();
  drawn.traverseVisible = () => {};
  drawn.traverse = (see) => scene.traverseVisible((one) => one.layers.mask && see(one));
  const none = null as never; // a scene has no geometry of its own
  // sorts the models into the groups that will draw them
  scene.onBeforeRender(renderer, scene, camera, none, none, none);
  // not every browser can tell when shaders are compiled
  const canReport = renderer.extensions.has('KHR_parallel_shader_compile');
  let ready: unknown;
  try {
    ready = canReport
      ? renderer.compileAsync(drawn, camera, scene)
      : renderer.compile(drawn, camera, scene);
  } finally {
    scene.onAfterRender(renderer, scene, camera, none, none, none);
  }
  await Promise.race([ready, new Promise((done) => setTimeout(done, COMPILE_TIMEOUT))]);
}

/** Seconds between two shader programs: where the browser compiles them in the background, and where it can't. */
const PROGRAM_INTERVAL = { beside: 0.05, alone: 0.3 };

/** A method of shader programs that is missing in the types of three.js. */
type Programs = (NonNullable<WebGLRenderer['info']['programs']>[number] & {
  isReady?(): boolean;
})[];

/**
 * Completes shader programs one at a time. Many browsers put off compiling until a program is first used; for a single
 * one, that delay goes unnoticed.
 */
function finishPrograms(programs: Programs, done?: () => void): void {
  const [next, ...rest] = programs;
  if (!next) {
    done?.();
    return;
  }
  const isParallel = stage.renderer?.extensions.has('KHR_parallel_shader_compile');
  runLater(isParallel ? PROGRAM_INTERVAL.beside : PROGRAM_INTERVAL.alone, () => {
    if (isParallel && next.usedTimes > 0 && next.isReady?.() === false) {
      finishPrograms(programs, done);
      return;
    }
    next.getUniforms();
    finishPrograms(rest, done);
  });
}
