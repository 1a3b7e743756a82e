import {
  BatchedMesh,
  InstancedMesh,
  type Material,
  Mesh,
  Object3D,
  type WebGLRenderer,
} from 'three';
import { later } from '../core/later';
import { camera, scene, stage } from '../core/stage';
import { blKind } from '../models/vertex-material';
import { device } from './strokes';

/** A merged mesh as its group will draw it: with others, or where nothing is won by that with its like. */
function inGroup({ geometry, material }: Mesh): Mesh[] {
  const { batched, instanced } = blKind(material as Material);
  const batch = new BatchedMesh(1, 1, 1, batched);
  batch.geometry = geometry;
  return device.multiDraw ? [batch] : [batch, new InstancedMesh(geometry, instanced, 1)];
}

/**
 * Readies the device to draw the farm with what is still to come: its lights that are off, and models that
 * aren't there yet. It needs a new program of every material for each number of lights, and would halt the
 * game when they go on.
 */
export function readyFor(coming: readonly Object3D[], done?: () => void): void {
  const { renderer } = stage;
  if (!renderer) return;
  const drawn = new Object3D();
  drawn.traverseVisible = () => {};
  const known = new Set<unknown>();
  drawn.traverse = (see) => {
    const look = (one: Object3D) => {
      const { material } = one as Mesh;
      if (!known.has(material)) see(one);
      known.add(material);
    };
    for (const model of coming) {
      model.traverse((one) => {
        look(one);
        if (one instanceof Mesh) inGroup(one).forEach(look);
      });
    }
    scene.traverse(look);
  };
  const before = new Set(renderer.info.programs);
  for (const one of coming) one.visible = true;
  try {
    renderer.compile(drawn, camera, scene);
  } finally {
    for (const one of coming) one.visible = false;
  }
  finish(
    (renderer.info.programs ?? []).filter((program) => !before.has(program)),
    done,
  );
}

/** Milliseconds after which the farm is drawn all the same. */
const PATIENCE = 4000;

/**
 * Lets the device make the programs for what the camera sees, side by side and beside the page.
 * The first picture would ask for one after the other, and nobody could press a button meanwhile.
 */
export async function readyFarm(): Promise<void> {
  const { renderer } = stage;
  if (!renderer) return;
  const drawn = new Object3D();
  drawn.traverseVisible = () => {};
  drawn.traverse = (see) => scene.traverseVisible((one) => one.layers.mask && see(one));
  const none = null as never; // a scene has no shape of its own
  scene.onBeforeRender(renderer, scene, camera, none, none, none); // models stand in the groups in which they will be drawn
  // not every device can tell when they are made
  const tells = renderer.extensions.has('KHR_parallel_shader_compile');
  let ready: unknown;
  try {
    ready = tells
      ? renderer.compileAsync(drawn, camera, scene)
      : renderer.compile(drawn, camera, scene);
  } finally {
    scene.onAfterRender(renderer, scene, camera, none, none, none);
  }
  await Promise.race([ready, new Promise((done) => setTimeout(done, PATIENCE))]);
}

/** Seconds between two programs: where the device makes them beside the game, and where it may not. */
const REST = { beside: 0.05, alone: 0.3 };

/** The library's types leave out that a program tells when the device has made it. */
type Programs = (NonNullable<WebGLRenderer['info']['programs']>[number] & {
  isReady?(): boolean;
})[];

/** Many devices put a program off until it is asked for something: one by one that goes unnoticed. */
function finish(programs: Programs, done?: () => void): void {
  const [next, ...rest] = programs;
  if (!next) {
    done?.();
    return;
  }
  const beside = stage.renderer?.extensions.has('KHR_parallel_shader_compile');
  later(beside ? REST.beside : REST.alone, () => {
    if (beside && next.usedTimes > 0 && next.isReady?.() === false) {
      finish(programs, done);
      return;
    }
    next.getUniforms();
    finish(rest, done);
  });
}
