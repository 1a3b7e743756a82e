import { Group } from 'three';
import { add, addGroup } from '../../engine/core/meshes';
import type { Pos } from '../../engine/core/points';
import { gBox, gCone, gCyl, gIco, gTorus } from '../../engine/core/shapes';
import { buildCow } from '../../engine/models/cow';
import { cropMesh } from '../../engine/models/crops';
import { buildFish } from '../../engine/models/fish';
import { buildChicken } from '../../engine/models/hen';
import { hiveModel } from '../../engine/models/hive';
import { merged } from '../../engine/models/merge';
import { mats, palette, smooth } from '../../engine/models/palette';
import { yardFence } from '../../engine/models/pens';
import { barrel } from '../../engine/models/props';
import { buildScarecrow } from '../../engine/models/scarecrow';
import { signMat } from '../../engine/models/signs';
import { buildWorkerHouse } from '../../engine/models/worker-house';
import type { CropKey } from '../../engine/world/crop-kinds';
import { obstacles } from '../../engine/world/solid';

/** What a homestead is made from. */
interface Home {
  x: number;
  z: number;
  place: string;
  roof?: number;
  kind?: 'horta' | 'leite' | 'pesca';
}

const M = palette({
  soil: [0x6b4a30, { roughness: 1 }],
  ridge: [0x7d583a, { roughness: 1 }],
  hay: [0xe3c163, { roughness: 1 }],
  tie: [0xa9853a],
  net: [0xc9b98d, { roughness: 1 }],
  red: [0xb23a2e],
  redD: [0x7f2a22],
  stave: [0x7a5232],
  hoop: [0x3a3633],
});

/** The fence around it: open in the middle of the front. */
const FENCE: [number, number, number, number][] = [
  [-6, -6.2, 6, -6.2],
  [-6, -6.2, -6, 5],
  [6, -6.2, 6, 5],
  [-6, 5, -1.5, 5],
  [1.5, 5, 6, 5],
];

export const vizBarrel = (group: Group, x: number, z: number) =>
  barrel(group, M().stave, M().hoop, x, z, 0.34, 0.75);

/** A neighbour's house, yard and work; `toWorld` tells where a point of it lies on the farm. */
export function homestead(
  { x, z, place, roof = 1, kind = 'horta' }: Home,
  turn: number,
  toWorld: (lx: number, lz: number) => Pos,
): Group {
  const site = new Group();
  site.position.set(x, 0, z);
  site.rotation.y = turn;
  const { group: house, body } = buildWorkerHouse(roof);
  house.scale.setScalar(1.3);
  house.position.z = -3.4;
  site.add(house);
  const corners = [
    [body.x0, body.z0],
    [body.x1, body.z0],
    [body.x0, body.z1],
    [body.x1, body.z1],
  ].map(([cx = 0, cz = 0]) => toWorld(1.3 * cx, 1.3 * cz - 3.4));
  const xs = corners.map((p) => p.x);
  const zs = corners.map((p) => p.z);
  obstacles.push({
    rect: true,
    x0: Math.min(...xs),
    x1: Math.max(...xs),
    z0: Math.min(...zs),
    z1: Math.max(...zs),
  });
  for (const [ax, az, bx, bz] of FENCE) {
    const n = Math.max(1, Math.round(Math.hypot(bx - ax, bz - az) / 1.2));
    for (let k = 0; k <= n; k++) {
      const t = k / n;
      obstacles.push({ ...toWorld(ax + (bx - ax) * t, az + (bz - az) * t), r: 0.45 });
    }
  }

  const yard = new Group();
  yardFence(yard, FENCE);
  const post = addGroup(yard, [2.6, 0, 5.6]);
  add(post, gCyl(0.07, 0.08, 1.5, 8), mats().woodD, 0, 0.75, 0);
  // as thick as the post, which would else stand before the words on one side; framed, as they go all around
  add(post, gBox(1.9, 0.42, 0.17), signMat(place, 320, 70, '#c99a5e', '#4a2a14'), 0, 1.4, 0);
  for (const s of [-1, 1]) {
    add(post, gBox(2.02, 0.06, 0.22), mats().woodD, 0, 1.4 + 0.22 * s, 0, false);
    add(post, gBox(0.06, 0.42, 0.22), mats().woodD, 0.97 * s, 1.4, 0, false);
  }
  for (const thing of WORK[kind](yard)) site.add(thing);
  vizBarrel(yard, 4.4, kind === 'pesca' ? 2.6 : -4.2);
  site.add(merged(yard));
  return site;
}

const at = <T extends Group>(thing: T, x: number, z: number, turn = 0, size = 1): T => {
  thing.position.set(x, 0, z);
  thing.rotation.y = turn;
  thing.scale.multiplyScalar(size);
  return thing;
};

/** What he does: the plain pieces go into the yard, whole models come back. */
const WORK: Record<NonNullable<Home['kind']>, (yard: Group) => Group[]> = {
  horta: (yard) => {
    const { soil, ridge, hay, tie } = M();
    const plants: Group[] = [];
    for (const [bx, bz, crop] of [
      [-3.6, 1.2, 'cenoura'],
      [-1.8, 1.2, 'milho'],
      [-3.6, 3.2, 'abobora'],
      [-1.8, 3.2, 'cenoura'],
    ] as [number, number, CropKey][]) {
      add(yard, gBox(1.5, 0.12, 1.5), soil, bx, 0.05, bz, false).receiveShadow = true;
      for (const r of [-0.45, 0, 0.45])
        add(yard, gBox(1.4, 0.08, 0.2), ridge, bx, 0.13, bz + r, false);
      for (const dx of [-0.4, 0.4]) {
        for (const dz of [-0.4, 0.4]) {
          const plant = at(cropMesh(crop, 3), bx + dx, bz + dz, dx * 5 + dz, 0.72);
          plant.position.y = 0.12;
          plants.push(plant);
        }
      }
    }
    for (const [hx, hy, hz, turn] of [
      [3, 0.2, -1.5, 0.1],
      [4, 0.2, -1.4, -0.08],
      [3.5, 0.6, -1.45, 0.3],
    ] as const) {
      const bale = addGroup(yard, [hx, hy, hz], [0, turn, 0]);
      add(bale, gBox(0.9, 0.4, 0.5), hay);
      for (const s of [-0.25, 0.25]) add(bale, gBox(0.05, 0.42, 0.52), tie, s, 0, 0, false);
    }
    return [...plants, at(buildScarecrow().group, -2.7, 2.2, 0.4, 0.9)];
  },

  leite: (yard) => {
    const { iron, wood, straw } = mats();
    for (const [cx, cz] of [
      [2.3, -4.6],
      [2.9, -4.4],
    ] as const) {
      add(yard, gCyl(0.22, 0.24, 0.55, 14), iron, cx, 0.28, cz);
      add(yard, gCyl(0.12, 0.2, 0.14, 14), iron, cx, 0.62, cz);
      add(yard, gCyl(0.14, 0.14, 0.08, 14), iron, cx, 0.73, cz, false);
    }
    const trough = addGroup(yard, [-3.9, 0, -1.6]);
    add(trough, gBox(1.4, 0.12, 0.6), wood, 0, 0.3, 0);
    for (const s of [-1, 1]) {
      add(trough, gBox(1.4, 0.3, 0.08), wood, 0, 0.42, 0.28 * s);
      add(trough, gBox(0.1, 0.3, 0.5), wood, 0.6 * s, 0.15, 0);
    }
    add(trough, gBox(1.2, 0.08, 0.45), straw, 0, 0.45, 0, false);
    return [
      at(buildChicken().root, -3.8, 2.4, 0.6),
      at(buildChicken().root, -2.9, 3.4, -1.2),
      at(buildCow().root, 3.4, 2, -0.7),
    ];
  },

  pesca: (yard) => {
    const { wood, woodD } = mats();
    const { red, redD, net } = M();
    // fish drying on a line
    for (const s of [-1, 1]) add(yard, gCyl(0.06, 0.07, 1.5, 8), woodD, -3.6 + 1.3 * s, 0.75, 2.6);
    add(yard, gCyl(0.03, 0.03, 2.7, 6), wood, -3.6, 1.45, 2.6).rotation.z = Math.PI / 2;
    const fish = [0, 1, 2, 3, 4, 5].map((k) => {
      const one = buildFish({ color: k % 2 ? 0x9fb4bd : 0xc7a27a, fin: 0x6b7c70 });
      const hung = new Group();
      hung.add(one);
      one.scale.setScalar(0.42);
      one.rotation.z = Math.PI / 2;
      hung.position.set(-4.6 + 0.4 * k, 1.2, 2.6);
      return hung;
    });
    // a canoe upside down on two stumps
    const canoe = addGroup(yard, [3.6, 0.55, 0.6], [0, 0.35, 0]);
    add(canoe, gIco(1, 2), red).scale.set(0.5, 0.36, 1.75);
    add(canoe, gBox(0.08, 0.1, 3.2), redD, 0, 0.34, 0, false);
    for (const s of [-1, 1]) add(canoe, gCyl(0.2, 0.24, 0.4, 9), woodD, 0, -0.36, 0.9 * s);
    // a heap of net, and one that hangs
    for (const [r, nx, nz] of [
      [0.42, -1.6, 3.7],
      [0.3, -1.15, 3.9],
    ] as const) {
      add(yard, gIco(r, 1), net, nx, 0.12, nz).scale.y = 0.5;
      add(yard, gTorus(r * 0.8, 0.04, 16), smooth(0xe9e2c8), nx, 0.3, nz, false).rotation.x = 1.5;
    }
    for (const s of [-1, 1]) add(yard, gCyl(0.06, 0.07, 1.7, 8), woodD, -4.2 + s, 0.85, -1.4);
    for (let k = 0; k < 7; k++)
      add(yard, gBox(0.025, 1.1, 0.025), net, -4.95 + 0.25 * k, 1, -1.4, false);
    for (let k = 0; k < 5; k++)
      add(yard, gBox(1.9, 0.025, 0.025), net, -4.2, 0.5 + 0.25 * k, -1.4, false);
    for (const [bx, by, bz] of [
      [1.9, 0.25, 3.9],
      [2.1, 0.72, 3.8],
    ] as const) {
      const crate = addGroup(yard, [bx, by, bz], [0, bx, 0]);
      add(crate, gBox(0.6, 0.45, 0.45), wood);
      for (const y of [-0.18, 0.18]) add(crate, gBox(0.64, 0.07, 0.49), woodD, 0, y, 0, false);
    }
    add(yard, gCone(0.09, 0.3, 8), red, 2.1, 1.1, 3.8, false);
    return [
      ...fish,
      at(hiveModel().group, 3.7, -3, 0.2, 1.15),
      at(hiveModel().group, 4.8, -2.8, -0.3, 1.15),
    ];
  },
};
