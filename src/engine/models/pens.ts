import { Group, type Material, type Mesh, type MeshStandardMaterial } from 'three';
import { hook } from '../core/hook';
import { add, addGroup } from '../core/meshes';
import type { Pos } from '../core/points';
import { gBox, gIco } from '../core/shapes';
import type { Rect } from '../world/land';
import { blRig } from './merge';
import { mats, palette } from './palette';

/** The two ends of a stretch of fence, on the ground. */
type Segment = readonly [ax: number, az: number, bx: number, bz: number];

/** One breakable piece of a pen's fence. Saved games refer to it by its index in the list. */
export interface PenPieceModel {
  /** stands at the middle of the piece, on the ground */
  grp: Group;
  /** a material of its own, which gets darker as the piece is damaged */
  mat: MeshStandardMaterial;
  x0: number;
  z0: number;
  x1: number;
  z1: number;
  len: number;
  alongX: boolean;
  /** direction away from the pen */
  nx: number;
  nz: number;
}

/** A pen; all positions are relative to its middle. */
export interface Pen {
  group: Group;
  /** the feed in the trough, shown while there is some */
  food: Mesh;
  /** middle of the trough */
  feeder: Pos;
  /** the pieces of a breakable fence */
  pens?: PenPieceModel[];
  /** depth in metres that a hut takes up at the back of the yard */
  yardBack?: number;
  /** colliders of the huts */
  solid?: Rect[];
  pond?: Pos & { r: number };
}

/** Half the width of the entrance in the middle of the front, in metres. */
const HALF_ENTRANCE = 0.9;

/** The fence of a pen: back, both sides, and the front on either side of the entrance. */
export const yardSegs = (w: number, d: number): Segment[] => [
  [-w / 2, -d / 2, w / 2, -d / 2],
  [-w / 2, -d / 2, -w / 2, d / 2],
  [w / 2, -d / 2, w / 2, d / 2],
  [-w / 2, d / 2, -HALF_ENTRANCE, d / 2],
  [HALF_ENTRANCE, d / 2, w / 2, d / 2],
];

const runsAlongX = ([ax, az, bx, bz]: Segment) => Math.abs(bx - ax) >= Math.abs(bz - az);

/** Number of spans between posts. */
const spanCount = (len: number) => Math.max(1, Math.round(len / 1.2));

function addRails(
  parent: Group,
  mat: Material,
  len: number,
  alongX: boolean,
  x: number,
  z: number,
) {
  for (const y of [0.35, 0.65]) {
    const rail = add(parent, gBox(len, 0.07, 0.06), mat, x, y, z);
    if (!alongX) rail.rotation.y = Math.PI / 2;
  }
}

/** Adds a fence that can't break, for icons, previews and neighbours. */
export function yardFence(parent: Group, segs: Segment[]): void {
  const { wood } = mats();
  for (const seg of segs) {
    const [ax, az, bx, bz] = seg;
    const len = Math.hypot(bx - ax, bz - az);
    const n = spanCount(len);
    for (let k = 0; k <= n; k++) {
      const t = k / n;
      add(parent, gBox(0.12, 0.8, 0.12), wood, ax + (bx - ax) * t, 0.4, az + (bz - az) * t);
    }
    addRails(parent, wood, len, runsAlongX(seg), (ax + bx) / 2, (az + bz) / 2);
  }
}

/** Adds the same fence in pieces that break one by one. */
export function yardPieces(parent: Group, segs: Segment[]): PenPieceModel[] {
  return segs.flatMap((seg) => {
    const [ax, az, bx, bz] = seg;
    const whole = Math.hypot(bx - ax, bz - az);
    const n = Math.max(1, Math.ceil(whole / 1.5));
    const alongX = runsAlongX(seg);
    return Array.from({ length: n }, (_, q) => {
      const x0 = ax + ((bx - ax) * q) / n;
      const z0 = az + ((bz - az) * q) / n;
      const x1 = ax + ((bx - ax) * (q + 1)) / n;
      const z1 = az + ((bz - az) * (q + 1)) / n;
      const len = whole / n;
      const mat = mats().wood.clone();
      const grp = addGroup(parent, [(x0 + x1) / 2, 0, (z0 + z1) / 2]);
      const m = spanCount(len);
      // the post between two pieces belongs to the second one
      const posts = q === n - 1 ? m + 1 : m;
      for (let k = 0; k < posts; k++) {
        const along = (k / m - 0.5) * len;
        add(grp, gBox(0.12, 0.8, 0.12), mat, alongX ? along : 0, 0.4, alongX ? 0 : along);
      }
      addRails(grp, mat, len, alongX, 0, 0);
      const [nx, nz] = alongX ? [0, Math.sign(az)] : [Math.sign(ax), 0];
      return { grp, mat, x0, z0, x1, z1, len, alongX, nx, nz };
    });
  });
}

const troughMats = palette({ inside: [0x4a3220], feed: [0xe6c45a] });

/** Adds a trough on two trestles; returns its feed, which is hidden at first. */
function buildTrough(group: Group, fx: number, fz: number): Mesh {
  const { plank, woodD } = mats();
  const { inside, feed } = troughMats();
  for (const x of [fx - 0.5, fx + 0.5]) {
    for (const lean of [-0.35, 0.35]) {
      add(group, gBox(0.07, 0.5, 0.07), plank, x, 0.165, fz).rotation.x = lean;
    }
    add(group, gBox(0.06, 0.06, 0.4), woodD, x, 0.33, fz, false);
  }
  add(group, gBox(1.3, 0.07, 0.5), inside, fx, 0.38, fz, false);
  for (const side of [-1, 1]) {
    add(group, gBox(1.34, 0.22, 0.06), plank, fx, 0.51, fz + side * 0.25).rotation.x = side * 0.18;
    add(group, gBox(0.06, 0.24, 0.5), woodD, fx + side * 0.66, 0.51, fz);
    add(group, gBox(1.34, 0.04, 0.07), woodD, fx, 0.62, fz + side * 0.27, false);
  }
  const food = add(group, gIco(0.42, 1), feed, fx, 0.5, fz, false);
  food.scale.set(1.35, 0.3, 0.5);
  food.visible = false;
  return food;
}

/**
 * Adds what a kind of pen has besides fence and trough, such as a hut, a perch or a pond. Each module extends this hook
 * for its own animals.
 */
export const animalHouseExtra = hook(
  (_type: string, _group: Group, _w: number, _d: number, _pen: Pen): void => {},
);

/** Returns the pen for a kind of animal, w × d metres large; `pieces` makes its fence breakable. */
export const buildAnimalHouse = (type: string, w: number, d: number, pieces = false): Pen =>
  blRig(`ab:${type}:${w}x${d}${pieces ? '' : ' whole'}`, () => {
    const group = new Group();
    const segs = yardSegs(w, d);
    const pens = pieces ? yardPieces(group, segs) : undefined;
    if (!pens) yardFence(group, segs);
    const feeder = { x: w / 2 - 1.1, z: d / 2 - 0.8 };
    const pen: Pen = { group, food: buildTrough(group, feeder.x, feeder.z), feeder, pens };
    animalHouseExtra(type, group, w, d, pen);
    return pen;
  });
