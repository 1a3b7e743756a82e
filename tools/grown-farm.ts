// In the page that `npm run bench` opens: a farm as it is after many weeks, and what its pictures cost.
import { type BufferGeometry, Group, type Material, Mesh, type Object3D } from 'three';
import { mergeGeometries } from 'three/examples/jsm/utils/BufferGeometryUtils.js';
import { game } from '../src/engine/core/game';
import { camera, frame, scene, stage } from '../src/engine/core/stage';
import { buildCow } from '../src/engine/models/cow';
import { buildDeer } from '../src/engine/models/deer';
import { buildChicken } from '../src/engine/models/hen';
import { buildKitchen } from '../src/engine/models/kitchen';
import { buildLamp } from '../src/engine/models/lamp';
import { buildAnimalHouse } from '../src/engine/models/pens';
import { buildScarecrow } from '../src/engine/models/scarecrow';
import { blKind } from '../src/engine/models/vertex-material';
import { buildWorker, SHIRTS } from '../src/engine/models/worker';
import { buildWorkerHouse } from '../src/engine/models/worker-house';
import { CROP_KEYS } from '../src/engine/world/crop-kinds';
import { ballOf, inSight } from '../src/engine/world/sight';
import { setTreeVisual, trees } from '../src/engine/world/trees';
import { clearTiles, layBed } from '../src/farm/beds';
import { player } from '../src/farm/player';

const placed: Object3D[] = [];

type Model = Object3D | { root: Object3D } | { group: Object3D };
function put(model: Model, x: number, z: number, turn = 0) {
  const node = 'root' in model ? model.root : 'group' in model ? model.group : model;
  node.position.set(x, 0, z);
  node.rotation.y = turn;
  scene.add(node);
  placed.push(node);
}

/** n things in rows from (x, z) on, `apart` metres from one another. */
function rows(
  n: number,
  wide: number,
  x: number,
  z: number,
  apart: number,
  one: (i: number) => Model,
) {
  for (let i = 0; i < n; i++) {
    put(one(i), x + (i % wide) * apart, z + Math.floor(i / wide) * apart, i);
  }
}

/** 300 beds, 60 animals, 40 buildings and 12 workers, with the player in their middle. */
function growFarm() {
  for (const tree of trees) {
    if (Math.hypot(tree.x, tree.z) > 36) continue;
    tree.fora = true;
    setTreeVisual(tree);
  }
  clearTiles();
  for (let n = 0; n < 300; n++) {
    const [i, j] = [(n % 20) - 10, Math.floor(n / 20)];
    layBed(i, j, { wet: n % 3 > 0, crop: CROP_KEYS[n % 8], g: (n * 37) % 400 });
  }
  const pens = ['galinheiro', 'estabulo'] as const;
  for (let i = 0; i < 24; i++) {
    const [x, z] = [-24 + (i % 8) * 7, -4 - Math.floor(i / 8) * 6.4];
    put(buildAnimalHouse(pens[i % 2] ?? 'estabulo', 5.5, 5, true), x, z);
    for (const [k, animal] of [buildChicken, buildCow].entries())
      put(animal(), x - 1 + 2 * k, z, i);
  }
  rows(12, 6, -8, -1, 3, (i) => buildDeer(i % 2 > 0));
  rows(5, 5, -8, 1, 4, buildScarecrow);
  rows(6, 6, -9, 4, 3.5, buildLamp);
  rows(2, 2, -14, 2, 30, buildKitchen);
  rows(3, 3, -12, -23, 8, (i) => buildWorkerHouse(i + 3));
  rows(12, 6, -7, 1.5, 2.4, (i) => buildWorker(SHIRTS[i % 6] ?? SHIRTS[0]));
  player.pos.set(0.4, 0, 1);
}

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
  for (const node of placed) node.removeFromParent();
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
    growFarm,
    bareScene,
    /** seconds into the day */
    setTime: (t: number) => {
      game.t = t;
    },
    frames,
    first: () => first,
  },
});
