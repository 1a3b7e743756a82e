import { BufferGeometry, Float32BufferAttribute } from 'three';
import { gBox, gCone, gCyl, gIco, sharedGeometry } from '../../../engine/core/shapes';
import { ilhaHalo } from '../../scenery/halos';
import { ilhaMat, ilhaPut, type ScenePiece } from '../../scenery/pieces';
import {
  beam,
  box,
  fresh,
  HUT,
  pole,
  rotten,
  type Stage,
  stage,
  straw,
  type Works,
  worn,
} from './stage';

// Grandfather's hut in its own coordinates: the door faces +z, the floor is 0.72 m above the ground.

/** Half the width of the hut, in metres. */
const HALF_WIDTH = 1.9;
/** Half the depth of the hut, in metres. */
const HALF_DEPTH = 1.5;
/** Height of the floor, in metres. */
const FLOOR_HEIGHT = 0.72;
/** Height at which the walls end, in metres. */
const WALL_TOP = 2.58;

/** Stage 0: the roof and two corner posts, which the storm has blown down. */
export const buildFallenRoof = (works: Works) =>
  stage(works, 0, 1, ({ P, leaves, r }) => {
    beam(
      P,
      HUT,
      rotten(r),
      [HALF_WIDTH, FLOOR_HEIGHT, -HALF_DEPTH],
      [HALF_WIDTH + 0.05, 1.75, -HALF_DEPTH],
      0.15,
    );
    beam(
      P,
      HUT,
      rotten(r),
      [HALF_WIDTH + 0.05, 1.72, -HALF_DEPTH],
      [HALF_WIDTH + 0.85, 1.15, -HALF_DEPTH + 0.2],
      0.14,
    );
    beam(
      P,
      HUT,
      rotten(r),
      [HALF_WIDTH, FLOOR_HEIGHT, HALF_DEPTH],
      [HALF_WIDTH + 0.16, 1.2, HALF_DEPTH + 0.08],
      0.15,
    );
    beam(P, HUT, rotten(r), [2.6, 0.1, 2.1], [4.1, 0.12, 1], 0.15);
    beam(P, HUT, rotten(r), [-2.1, 2.05, 0.5], [2.5, 0.5, -0.3], 0.15);
    for (let k = 0; k < 5; k++) {
      const x = -1.7 + 0.85 * k;
      const lean = 0.5 * (r() - 0.5);
      beam(P, HUT, rotten(r), [x, 1.7 - 0.25 * k, 0.1], [x + lean, 0.25, 2.1 + 0.5 * r()], 0.08);
    }
    for (const [x, y, z, s] of [
      [-1, 0.95, 0.2, 0.75],
      [0.3, 0.85, -0.5, 0.9],
      [1.1, 0.8, 0.6, 0.7],
      [2.8, 0.12, 0.2, 0.8],
      [-0.6, 0.12, 2.5, 0.7],
      [-2.9, 0.1, -0.6, 0.6],
    ] as const) {
      const heap = ilhaMat(x, y, z, s, 0.32 * s, 0.8 * s, 0, 6 * r());
      ilhaPut(P, gIco(1, 1), 0xa88c52, heap, HUT);
      for (let k = 0; k < 5; k++) addStraw(leaves, x + 0.7 * (r() - 0.5), y + 0.25 * s, z, r);
    }
    for (let k = 0; k < 18; k++) {
      const angle = 6.3 * r();
      const distance = 2.3 + 1.6 * r();
      addStraw(leaves, distance * Math.cos(angle), 0.08, distance * Math.sin(angle), r);
    }
  });

function addStraw(list: ScenePiece[], x: number, y: number, z: number, r: Stage['r']) {
  box(list, HUT, 0xc2a25c, [x, y, z], [0.55, 0.03, 0.05], [0.3 * r(), 6.3 * r(), 0.3 * r()]);
}

/** Stages 0 and 1: what is left of the walls. */
export const buildFallenWalls = (works: Works) =>
  stage(works, 0, 2, ({ P, r }) => {
    for (let k = 0; k < 4; k++) {
      const y = 0.85 + 0.27 * k;
      const back = 3.7 - 0.95 * k;
      box(
        P,
        HUT,
        worn(r),
        [-HALF_WIDTH + back / 2, y, -HALF_DEPTH],
        [back, 0.24, 0.08],
        [0, 0, 0.02 * (r() - 0.5)],
      );
      if (k < 3) {
        const side = 2.9 - 0.9 * k;
        box(P, HUT, worn(r), [-HALF_WIDTH, y, -HALF_DEPTH + side / 2], [0.08, 0.24, side]);
      }
    }
    box(P, HUT, worn(r), [0.4, 1.55, -HALF_DEPTH + 0.06], [1.7, 0.22, 0.07], [0, 0, -0.5]);
    for (let k = 0; k < 3; k++) {
      beam(
        P,
        HUT,
        worn(r),
        [2.7 + 0.2 * k, 0.05, -0.7 + 0.5 * k],
        [1.95, 1.5, -0.6 + 0.5 * k],
        0.1,
      );
    }
    // the old door in front of the hut, and broken floorboards
    box(P, HUT, 0x5f7f7a, [0.9, 0.1, 2.7], [0.9, 0.07, 1.6], [0, 0.35, 0]);
    for (const z of [2.3, 3.1]) {
      box(P, HUT, 0x4a4038, [0.9 + 0.35 * (z - 2.7), 0.15, z], [0.86, 0.04, 0.1], [0, 0.35, 0]);
    }
    box(P, HUT, rotten(r), [-0.24, 0.6, -0.7], [0.44, 0.07, 1.3], [0.25, 0, 0.1]);
    box(P, HUT, rotten(r), [0.72, 0.45, 0.6], [0.44, 0.07, 1.8], [-0.22, 0, 0]);
    box(P, HUT, rotten(r), [0.6, 0.28, 1.95], [1.1, 0.08, 0.3], [0, 0, 0.25]);
    box(P, HUT, worn(r), [-1.2, 0.98, -0.9], [0.5, 0.42, 0.42], [0, 0.4, 0]);
    ilhaPut(P, gCyl(0.2, 0.14, 0.3, 9), 0xa8603c, ilhaMat(-0.5, 0.92, -1.1, 1), HUT);
    for (let k = 0; k < 9; k++) {
      const at = ilhaMat(
        1.5 + r(),
        0.1,
        -1.2 + 2.4 * r(),
        0.12 + 0.12 * r(),
        0.1,
        0.14,
        0,
        6 * r(),
      );
      ilhaPut(P, gIco(1, 0), worn(r), at, HUT);
    }
    for (const [x, z] of [
      [-0.24, 0.5],
      [0.72, -0.8],
      [1.8, 0.2],
      [-1.9, 1.7],
      [0.2, 1.8],
      [-0.3, -1.2],
    ] as const) {
      for (let k = 0; k < 4; k++) {
        const lean = ilhaMat(
          x + 0.2 * r(),
          0.8,
          z + 0.2 * r(),
          0.05,
          0.45,
          0.05,
          0.5 * (r() - 0.5),
          0,
          0.5 * (r() - 0.5),
        );
        ilhaPut(P, gCone(1, 2, 4), k % 2 ? 0x5a9a3e : 0x6fae4a, lean, HUT);
      }
    }
  });

/** Slope of the roof, in radians. */
const ROOF_SLOPE = 0.466;
/** Height of the roof's ridge, in metres. */
const RIDGE_HEIGHT = 3.36;

export const buildNewRoof = (works: Works) =>
  stage(works, 1, 99, ({ P, leaves, r }) => {
    for (const z of [-HALF_DEPTH, HALF_DEPTH]) {
      beam(P, HUT, fresh(r), [HALF_WIDTH, FLOOR_HEIGHT, z], [HALF_WIDTH, WALL_TOP, z], 0.15);
      beam(
        P,
        HUT,
        fresh(r),
        [-HALF_WIDTH - 0.2, WALL_TOP, z],
        [HALF_WIDTH + 0.2, WALL_TOP, z],
        0.13,
      );
      beam(P, HUT, fresh(r), [0, WALL_TOP, z * 0.02], [0, RIDGE_HEIGHT, z * 0.02], 0.12);
    }
    for (const x of [-HALF_WIDTH, HALF_WIDTH]) {
      beam(
        P,
        HUT,
        fresh(r),
        [x, WALL_TOP, -HALF_DEPTH - 0.2],
        [x, WALL_TOP, HALF_DEPTH + 0.2],
        0.13,
      );
      beam(P, HUT, fresh(r), [x, WALL_TOP, 0], [x, RIDGE_HEIGHT, 0], 0.12);
    }
    beam(
      P,
      HUT,
      fresh(r),
      [-HALF_WIDTH - 0.35, RIDGE_HEIGHT, 0],
      [HALF_WIDTH + 0.35, RIDGE_HEIGHT, 0],
      0.14,
    );
    for (const side of [-1, 1]) {
      const at = (t: number) =>
        [RIDGE_HEIGHT - Math.sin(ROOF_SLOPE) * t, side * Math.cos(ROOF_SLOPE) * t] as const;
      for (let k = 0; k < 5; k++) {
        const x = -HALF_WIDTH + (k * HALF_WIDTH) / 2;
        const [y, z] = at(2.15);
        beam(P, HUT, fresh(r), [x, RIDGE_HEIGHT, 0], [x, y, z], 0.08);
      }
      const [my, mz] = at(1.1);
      box(P, HUT, 0xa9823a, [0, my + 0.1, mz], [4.5, 0.07, 2.25], [side * ROOF_SLOPE, 0, 0]);
      for (let k = 0; k < 5; k++) {
        const [y, z] = at(2.1 - 0.43 * k);
        const tone = k % 2 ? 0xe6c676 : 0xcfa44c;
        const rotation = [side * (ROOF_SLOPE + 0.07), 0, 0] as const;
        box(P, HUT, tone, [0, y + 0.19, z], [4.66 - 0.03 * k, 0.1, 0.62], rotation);
      }
      for (let k = 0; k < 24; k++) {
        const [y, z] = at(2.42);
        const tip = [-2.3 + 0.2 * k, y + 0.1 - 0.05 * r(), z] as const;
        box(
          leaves,
          HUT,
          straw(r),
          tip,
          [0.15, 0.05, 0.3 + 0.12 * r()],
          [side * (ROOF_SLOPE + 0.45), 0, 0],
        );
      }
    }
    pole(P, HUT, 0xb98f3e, [-2.4, RIDGE_HEIGHT + 0.2, 0], [2.4, RIDGE_HEIGHT + 0.2, 0], 0.17);
    for (const x of [-1.8, -0.6, 0.6, 1.8]) {
      pole(
        P,
        HUT,
        0x8a6a3a,
        [x - 0.04, RIDGE_HEIGHT + 0.2, 0],
        [x + 0.04, RIDGE_HEIGHT + 0.2, 0],
        0.185,
      );
    }
  });

/** Adds a row of planks along a wall, from `from` to `to`. `cuts` are the gaps for door and window. */
function addPlankRow(
  { P, r }: Stage,
  k: number,
  wall: (along: number) => readonly [x: number, z: number],
  turned: boolean,
  from: number,
  to: number,
  cuts: readonly (readonly [number, number])[] = [],
) {
  const y = 0.82 + 0.26 * k + 0.1;
  let at = from;
  for (const [a, b] of [...cuts, [to, to] as const]) {
    const length = a - at;
    if (length >= 0.04) {
      const [x, z] = wall(at + length / 2);
      box(P, HUT, fresh(r), [x, y, z], turned ? [0.08, 0.25, length] : [length, 0.25, 0.08]);
    }
    at = b;
  }
}

/** x of the door's left and right edge. */
const DOOR_EDGES = [0.25, 1.15] as const;
/** x of the window's left and right edge. */
const WINDOW_EDGES = [-1.25, -0.35] as const;

/** Returns the triangular wall under the end of the roof: one metre wide and high, its lower edge at height 0. */
const gable = () =>
  sharedGeometry('gable', () => {
    const shape = new BufferGeometry();
    const a = -0.04;
    const b = 0.04;
    const front = [b, 0, -0.5, b, 1, 0, b, 0, 0.5];
    const back = [a, 0, 0.5, a, 1, 0, a, 0, -0.5];
    shape.setAttribute('position', new Float32BufferAttribute([...front, ...back], 3));
    shape.computeVertexNormals();
    return shape;
  });

export const buildWallsAndDoor = (works: Works) =>
  stage(works, 2, 99, (made) => {
    const { P, G, group, a, r } = made;
    for (let k = 0; k < 7; k++) {
      addPlankRow(made, k, (s) => [s, -HALF_DEPTH], false, -HALF_WIDTH, HALF_WIDTH);
      for (const x of [-HALF_WIDTH, HALF_WIDTH])
        addPlankRow(made, k, (s) => [x, s], true, -HALF_DEPTH, HALF_DEPTH);
      const cuts = [...(k === 3 || k === 4 ? [WINDOW_EDGES] : []), ...(k < 6 ? [DOOR_EDGES] : [])];
      addPlankRow(made, k, (s) => [s, HALF_DEPTH], false, -HALF_WIDTH, HALF_WIDTH, cuts);
    }
    for (const x of [-HALF_WIDTH, HALF_WIDTH]) {
      ilhaPut(P, gable(), fresh(r), ilhaMat(x, WALL_TOP + 0.02, 0, 1, 0.78, 3.1), HUT);
    }
    for (const x of [-0.24, 0.72]) box(P, HUT, fresh(r), [x, 0.74, 0], [0.46, 0.07, 3.1]);

    // the door stands half open
    for (const x of DOOR_EDGES)
      box(P, HUT, 0x7a5230, [x, 1.53, HALF_DEPTH + 0.03], [0.09, 1.6, 0.14]);
    box(P, HUT, 0x7a5230, [0.7, 2.36, HALF_DEPTH + 0.03], [1, 0.1, 0.14]);
    box(P, HUT, 0x2a1f18, [0.7, 1.54, HALF_DEPTH - 0.1], [0.9, 1.58, 0.04]);
    const cos = Math.cos(1.05);
    const sin = Math.sin(1.05);
    box(
      P,
      HUT,
      0x4f8f9a,
      [1.13 - 0.42 * cos, 1.53, HALF_DEPTH + 0.06 + 0.42 * sin],
      [0.84, 1.5, 0.06],
      [0, 1.05, 0],
    );
    box(
      P,
      HUT,
      0xe2b13c,
      [1.13 - 0.74 * cos, 1.5, HALF_DEPTH + 0.12 + 0.74 * sin],
      [0.07, 0.07, 0.07],
    );

    // the window, its shutters and its flowers
    box(P, HUT, 0x35506a, [-0.8, 1.86, HALF_DEPTH], [0.9, 0.5, 0.05]);
    for (const x of [-1.27, -0.8, -0.33])
      box(P, HUT, 0xf3e6c8, [x, 1.86, HALF_DEPTH + 0.05], [0.05, 0.58, 0.06]);
    for (const y of [1.58, 1.86, 2.14])
      box(P, HUT, 0xf3e6c8, [-0.8, y, HALF_DEPTH + 0.05], [0.98, 0.05, 0.06]);
    for (const [x, angle] of [
      [-1.5, 0.35],
      [-0.1, -0.35],
    ] as const) {
      box(P, HUT, 0x4f8f9a, [x, 1.86, HALF_DEPTH + 0.12], [0.42, 0.6, 0.05], [0, angle, 0]);
      for (const y of [1.7, 1.86, 2.02]) {
        box(P, HUT, 0x3f7680, [x, y, HALF_DEPTH + 0.15], [0.34, 0.04, 0.05], [0, angle, 0]);
      }
    }
    box(P, HUT, 0x8a5a34, [-0.8, 1.44, HALF_DEPTH + 0.2], [0.96, 0.18, 0.24]);
    for (let k = 0; k < 7; k++) {
      const x = -1.2 + 0.133 * k;
      const y = 1.62 + 0.05 * r();
      const z = HALF_DEPTH + 0.18 + 0.06 * r();
      ilhaPut(P, gIco(0.07, 0), 0x4c9a44, ilhaMat(x, y - 0.06, z), HUT);
      const petals = [0xff7a9a, 0xffd24a, 0xffffff][k % 3] as number;
      ilhaPut(P, gIco(0.055, 0), petals, ilhaMat(x, y + 0.03, z), HUT);
    }

    for (const [k, y] of [0.5, 0.24].entries()) {
      box(P, HUT, fresh(r), [0.7, y, HALF_DEPTH + 0.35 + 0.32 * k], [1.15, 0.09, 0.34]);
    }
    ilhaPut(P, gCyl(0.2, 0.14, 0.3, 10), 0xb8643c, ilhaMat(-0.05, 0.16, HALF_DEPTH + 0.7), HUT);
    ilhaPut(P, gIco(0.24, 1), 0x4c9a44, ilhaMat(-0.05, 0.48, HALF_DEPTH + 0.7, 1, 1.15, 1), HUT);

    // the lamp beside the door
    const lamp = [1.42, 2.02, HALF_DEPTH + 0.26] as const;
    beam(P, HUT, 0x2b2724, [1.42, 2.22, HALF_DEPTH], [1.42, 2.22, HALF_DEPTH + 0.3], 0.04);
    ilhaPut(P, gCone(0.12, 0.1, 8), 0x2b2724, ilhaMat(lamp[0], 2.16, lamp[2]), HUT);
    ilhaPut(G, gCyl(0.09, 0.08, 0.2, 8), 0xffe2a0, ilhaMat(...lamp), HUT);
    ilhaPut(P, gBox(0.16, 0.03, 0.16), 0x2b2724, ilhaMat(lamp[0], 1.9, lamp[2]), HUT);
    const at = ilhaMat(...lamp).premultiply(HUT).elements;
    ilhaHalo(group, a, at[12], at[13], at[14], 2.4, undefined, 2);
  });
