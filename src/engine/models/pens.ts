import { Group, type Material, type Mesh, type MeshStandardMaterial } from 'three';
import { hook } from '../core/hook';
import { add, addGroup } from '../core/meshes';
import type { Pos } from '../core/points';
import { gBox, gIco } from '../core/shapes';
import type { Rect } from '../world/land';
import { blRig } from './merge';
import { mats, sharedMaterials } from './palette';

/** The two ends of a stretch of fence, on the ground. */
type FenceSegment = readonly [startX: number, startZ: number, endX: number, endZ: number];

/** One breakable piece of a pen's fence. Saved games refer to it by its index in `PenModel.pens`. */
export interface PenPieceModel {
  /** its origin is at the middle of the piece, on the ground */
  group: Group;
  /** a material of its own, which gets darker as the piece is damaged */
  mat: MeshStandardMaterial;
  x0: number;
  z0: number;
  x1: number;
  z1: number;
  length: number;
  isAlongX: boolean;
  /** direction away from the pen */
  outwardX: number;
  outwardZ: number;
}

/** A pen; all positions are relative to its middle. */
export interface PenModel {
  group: Group;
  /** the feed in the trough, shown while there is some */
  feedModel: Mesh;
  /** middle of the trough */
  troughPosition: Pos;
  /** the pieces of its fence, if they can break one by one */
  pens?: PenPieceModel[];
  /** depth in metres that a hut takes up at the back of the yard */
  hutDepth?: number;
  /** colliders of the huts */
  solid?: Rect[];
  pond?: Pos & { radius: number };
}

/** Half the width of the entrance in the middle of the front, in metres. */
const HALF_ENTRANCE_WIDTH = 0.9;

/** The fence of a pen: its back, its two sides, and its front to the left and right of the entrance. */
export const yardSegs = (width: number, depth: number): FenceSegment[] => [
  [-width / 2, -depth / 2, width / 2, -depth / 2],
  [-width / 2, -depth / 2, -width / 2, depth / 2],
  [width / 2, -depth / 2, width / 2, depth / 2],
  [-width / 2, depth / 2, -HALF_ENTRANCE_WIDTH, depth / 2],
  [HALF_ENTRANCE_WIDTH, depth / 2, width / 2, depth / 2],
];

const runsAlongX = ([startX, startZ, endX, endZ]: FenceSegment) =>
  Math.abs(endX - startX) >= Math.abs(endZ - startZ);

/** Returns the number of spans between posts for a fence of this length. */
const spanCount = (length: number) => Math.max(1, Math.round(length / 1.2));

function addRails(
  parent: Group,
  mat: Material,
  length: number,
  isAlongX: boolean,
  x: number,
  z: number,
) {
  for (const y of [0.35, 0.65]) {
    const rail = add(parent, gBox(length, 0.07, 0.06), mat, x, y, z);
    if (!isAlongX) rail.rotation.y = Math.PI / 2;
  }
}

/** Adds a fence that can't break, for icons, previews and neighbours. */
export function yardFence(parent: Group, segments: FenceSegment[]): void {
  const { wood } = mats();
  for (const segment of segments) {
    const [startX, startZ, endX, endZ] = segment;
    const length = Math.hypot(endX - startX, endZ - startZ);
    const spans = spanCount(length);
    for (let i = 0; i <= spans; i++) {
      const share = i / spans;
      add(
        parent,
        gBox(0.12, 0.8, 0.12),
        wood,
        startX + (endX - startX) * share,
        0.4,
        startZ + (endZ - startZ) * share,
      );
    }
    addRails(parent, wood, length, runsAlongX(segment), (startX + endX) / 2, (startZ + endZ) / 2);
  }
}

/** Adds a fence whose pieces can break one by one. */
export function yardPieces(parent: Group, segments: FenceSegment[]): PenPieceModel[] {
  return segments.flatMap((segment) => {
    const [startX, startZ, endX, endZ] = segment;
    const totalLength = Math.hypot(endX - startX, endZ - startZ);
    const pieceCount = Math.max(1, Math.ceil(totalLength / 1.5));
    const isAlongX = runsAlongX(segment);
    return Array.from({ length: pieceCount }, (_, pieceIndex) => {
      const x0 = startX + ((endX - startX) * pieceIndex) / pieceCount;
      const z0 = startZ + ((endZ - startZ) * pieceIndex) / pieceCount;
      const x1 = startX + ((endX - startX) * (pieceIndex + 1)) / pieceCount;
      const z1 = startZ + ((endZ - startZ) * (pieceIndex + 1)) / pieceCount;
      const length = totalLength / pieceCount;
      const material = mats().wood.clone();
      const group = addGroup(parent, [(x0 + x1) / 2, 0, (z0 + z1) / 2]);
      const spans = spanCount(length);
      // the post between two pieces belongs to the second one
      const postCount = pieceIndex === pieceCount - 1 ? spans + 1 : spans;
      for (let i = 0; i < postCount; i++) {
        const offset = (i / spans - 0.5) * length;
        add(
          group,
          gBox(0.12, 0.8, 0.12),
          material,
          isAlongX ? offset : 0,
          0.4,
          isAlongX ? 0 : offset,
        );
      }
      addRails(group, material, length, isAlongX, 0, 0);
      const [outwardX, outwardZ] = isAlongX ? [0, Math.sign(startZ)] : [Math.sign(startX), 0];
      return { group, mat: material, x0, z0, x1, z1, length, isAlongX, outwardX, outwardZ };
    });
  });
}

const troughMaterials = sharedMaterials({ inside: [0x4a3220], feed: [0xe6c45a] });

/** Adds a trough on two trestles; returns its feed, which is hidden at first. */
function buildTrough(group: Group, middleX: number, middleZ: number): Mesh {
  const { plank, darkWood } = mats();
  const { inside, feed } = troughMaterials();
  for (const x of [middleX - 0.5, middleX + 0.5]) {
    for (const lean of [-0.35, 0.35]) {
      add(group, gBox(0.07, 0.5, 0.07), plank, x, 0.165, middleZ).rotation.x = lean;
    }
    add(group, gBox(0.06, 0.06, 0.4), darkWood, x, 0.33, middleZ, false);
  }
  add(group, gBox(1.3, 0.07, 0.5), inside, middleX, 0.38, middleZ, false);
  for (const side of [-1, 1]) {
    add(group, gBox(1.34, 0.22, 0.06), plank, middleX, 0.51, middleZ + side * 0.25).rotation.x =
      side * 0.18;
    add(group, gBox(0.06, 0.24, 0.5), darkWood, middleX + side * 0.66, 0.51, middleZ);
    add(group, gBox(1.34, 0.04, 0.07), darkWood, middleX, 0.62, middleZ + side * 0.27, false);
  }
  const food = add(group, gIco(0.42, 1), feed, middleX, 0.5, middleZ, false);
  food.scale.set(1.35, 0.3, 0.5);
  food.visible = false;
  return food;
}

/**
 * Adds what a kind of pen has besides fence and trough, such as a hut, a perch or a pond. Each module extends this hook
 * for its own animals.
 */
export const animalHouseExtra = hook(
  (
    _buildingType: string,
    _group: Group,
    _width: number,
    _depth: number,
    _pen: PenModel,
  ): void => {},
);

/** Returns the pen of an animal building; `width` and `depth` are in metres. */
export const buildAnimalHouse = (
  buildingType: string,
  width: number,
  depth: number,
  isBreakable = false,
): PenModel =>
  blRig(`ab:${buildingType}:${width}x${depth}${isBreakable ? '' : ' whole'}`, () => {
    const group = new Group();
    const segments = yardSegs(width, depth);
    const pens = isBreakable ? yardPieces(group, segments) : undefined;
    if (!pens) yardFence(group, segments);
    const troughPosition = { x: width / 2 - 1.1, z: depth / 2 - 0.8 };
    const pen: PenModel = {
      group,
      feedModel: buildTrough(group, troughPosition.x, troughPosition.z),
      troughPosition,
      pens,
    };
    animalHouseExtra(buildingType, group, width, depth, pen);
    return pen;
  });
