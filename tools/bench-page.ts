// In the page that `npm run bench` opens: notes what each picture costs.
import { type BufferGeometry, Group, type Material, Mesh } from 'three';
import { mergeGeometries } from 'three/examples/jsm/utils/BufferGeometryUtils.js';
import { game } from '../src/engine/core/game';
import { camera, frame, scene, stage } from '../src/engine/core/stage';
import { blKind } from '../src/engine/models/vertex-material';
import { ballOf, inSight } from '../src/engine/world/sight';

/** The same picture with nothing behind it: the models as a few still meshes, and no game. */
function bareScene() {
  const piles = new Map<string, { first: Mesh; material: Material; shapes: BufferGeometry[] }>();
  const merged: Mesh[] = [];
  scene.traverseVisible((node) => {
    if (!(node instanceof Mesh)) return;
    if (node.name === 'bl') merged.push(node);
    if (node.name === 'bl-grupo') node.visible = false;
  });
  for (const mesh of merged) {
    const { castShadow, receiveShadow, geometry, matrixWorld } = mesh;
    if (!inSight(ballOf(geometry, matrixWorld), castShadow)) continue;
    const material = blKind(mesh.material as Material).alone;
    const key = [material.uuid, castShadow, receiveShadow].join();
    const pile = piles.get(key) ?? { first: mesh, material, shapes: [] };
    pile.shapes.push(geometry.clone().applyMatrix4(matrixWorld));
    piles.set(key, pile);
  }
  const still = new Group();
  for (const { first, material, shapes } of piles.values()) {
    const mesh = new Mesh(mergeGeometries(shapes), material);
    mesh.castShadow = first.castShadow;
    mesh.receiveShadow = first.receiveShadow;
    still.add(mesh);
  }
  for (const mesh of merged) mesh.removeFromParent();
  scene.add(still);
  scene.matrixWorldAutoUpdate = true;
  scene.onBeforeRender = scene.onAfterRender = () => {};
  frame.replace(() => {
    const start = performance.now();
    requestAnimationFrame(frame);
    stage.renderer?.render(scene, camera);
    note(start);
  });
}

type Figures = Record<string, number>;
const frames: Figures[] = [];
let before = 0;
let first = 0;

frame.wrap((inner) => (now) => {
  const start = performance.now();
  inner(now);
  note(start);
});

function note(start: number) {
  const end = performance.now();
  first ||= end;
  const { render, memory } = stage.renderer?.info ?? {};
  frames.push({
    'script and drawing (ms)': end - start,
    'whole frame (ms)': start - before,
    'draw calls': render?.calls ?? 0,
    triangles: render?.triangles ?? 0,
    geometries: memory?.geometries ?? 0,
  });
  before = start;
}

Object.assign(window, {
  bench: {
    bareScene,
    /** seconds into the day */
    setTime: (t: number) => {
      game.t = t;
    },
    frames,
    first: () => first,
  },
});
