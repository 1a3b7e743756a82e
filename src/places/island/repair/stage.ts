import { Group, type Matrix4 } from 'three';
import { pick } from '../../../engine/core/random';
import { gBox, gCyl } from '../../../engine/core/shapes';
import { type Ground, toInnerWorld } from '../../inner/areas';
import {
  ilhaBeam,
  ilhaMat,
  ilhaMesh,
  ilhaPut,
  ilhaTint,
  type ScenePiece,
} from '../../scenery/pieces';
import { ILHA_HUT, ILHA_RANCHO, obra } from '../island';

// Helpers to build what the repairs change. Each stage is a group of its own, which is shown or hidden as a whole.

/** The island while it is built. */
export interface Works {
  ground: Ground;
  a: number;
  /** random generator with a fixed seed, so that the island always looks the same */
  r: () => number;
}

/** A stage while it is built. */
export interface Stage extends Works {
  group: Group;
  /** solid pieces */
  P: ScenePiece[];
  /** pieces that are visible from both sides */
  leaves: ScenePiece[];
  /** glowing pieces */
  G: ScenePiece[];
}

/** Builds a group that is visible from stage `n0` of the repairs on, until before stage `n1`. */
export function stage(works: Works, n0: number, n1: number, fill: (made: Stage) => void): void {
  const made: Stage = { ...works, group: new Group(), P: [], leaves: [], G: [] };
  const { group, P, leaves, G } = made;
  fill(made);
  for (const [list, kind] of [
    [P, 'solid'],
    [leaves, 'leaf'],
    [G, 'glow'],
  ] as const) {
    if (list.length) group.add(ilhaMesh(list, kind));
  }
  group.visible = false;
  works.ground.group.add(group);
  obra.g.push({ g: group, n0, n1 });
}

/** Adds an obstacle that exists from stage `n0` on. The point is in the island's coordinates. */
export const addObstacleFrom = ({ a }: Works, n0: number, x: number, z: number, r: number) =>
  obra.obs.push({ n0, o: { ...toInnerWorld(a, x, z), r } });

const frameOf = ({ x, z, turn }: typeof ILHA_HUT) => ilhaMat(x, 0, z, 1, 1, 1, 0, turn);
/** Transform from the hut's coordinates to the island's. */
export const HUT = frameOf(ILHA_HUT);
/** The same for the fishing hut. */
export const RANCHO = frameOf(ILHA_RANCHO);

/** Returns a function that picks one of these colours at random, slightly varied. */
const colourPicker = (...list: number[]) => {
  return (r: () => number) => ilhaTint(pick(list, r), r, 0.05);
};
export const rotten = colourPicker(0x7f6a52, 0x6e5a44, 0x8a7458, 0x5e4c3a);
export const worn = colourPicker(0x8a6a48, 0x7a5a3a, 0x9a7a52, 0x6e4e30);
export const fresh = colourPicker(0xb08050, 0xa47448, 0xbc8c58, 0x9a6a3c);
export const stones = colourPicker(0x9a958a, 0x8a867e, 0xa8a296, 0x7d7a72);
export const straw = colourPicker(0xcfa44c, 0xe6c676);

type Triple = readonly [x: number, y: number, z: number];

/** Adds a box in the coordinates of `base`: its position, size and rotation. */
export const box = (
  list: ScenePiece[],
  base: Matrix4 | undefined,
  colour: number,
  [x, y, z]: Triple,
  [w, h, d]: Triple,
  [rx, ry, rz]: Triple = [0, 0, 0],
) => ilhaPut(list, gBox(1, 1, 1), colour, ilhaMat(x, y, z, w, h, d, rx, ry, rz), base);

/** Adds a square beam between two points. */
export const beam = (
  list: ScenePiece[],
  base: Matrix4 | undefined,
  colour: number,
  from: Triple,
  to: Triple,
  thick = 0.12,
) => ilhaBeam(list, gBox(1, 1, 1), colour, ...from, ...to, thick, base);

/** Adds a round pole or a rope between two points. */
export const pole = (
  list: ScenePiece[],
  base: Matrix4 | undefined,
  colour: number,
  from: Triple,
  to: Triple,
  radius: number,
) => ilhaBeam(list, gCyl(1, 1, 1, 7), colour, ...from, ...to, radius, base);
