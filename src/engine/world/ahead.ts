import { type Light, type Mesh, Object3D, type WebGLRenderer } from 'three';
import { later } from '../core/later';
import { camera, scene, stage } from '../core/stage';

/**
 * Readies the device to draw the farm with these lights, which are off. It needs a new program of
 * every material for each number of lights, and would halt the game when they go on.
 */
export function readyFor(lights: readonly Light[]): void {
  const { renderer } = stage;
  if (!renderer) return;
  const drawn = new Object3D();
  drawn.traverseVisible = () => {};
  const known = new Set<unknown>();
  drawn.traverse = (see) =>
    scene.traverse((one) => {
      const { material } = one as Mesh;
      if (!known.has(material)) see(one);
      known.add(material);
    });
  const before = new Set(renderer.info.programs);
  for (const light of lights) light.visible = true;
  try {
    renderer.compile(drawn, camera, scene);
  } finally {
    for (const light of lights) light.visible = false;
  }
  finish((renderer.info.programs ?? []).filter((program) => !before.has(program)));
}

/** Seconds between two programs. */
const REST = 0.3;

/** Many devices put a program off until it is asked for something: one by one that goes unnoticed. */
function finish([next, ...rest]: NonNullable<WebGLRenderer['info']['programs']>): void {
  if (!next) return;
  later(REST, () => {
    next.getUniforms();
    finish(rest);
  });
}
