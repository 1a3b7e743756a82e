import {
  AdditiveBlending,
  BufferAttribute,
  BufferGeometry,
  DoubleSide,
  Mesh,
  MeshBasicMaterial,
} from 'three';
import { PANE_SIZE, WINDOW_Y } from './plan';

/** Steepness of the sunlight: metres down for each metre into the room. */
const LIGHT_SLOPE = 0.62;
/** Height in metres of the bright patches on the floor, just above every rug. */
const PATCH_Y = 0.058;
/** Half the thickness of a window's bars, and the width of the light's soft edge, in metres. */
const HALF_BAR = 0.05;
const SOFT_EDGE = 0.08;

type Point = readonly [x: number, y: number, z: number];

/**
 * Builds the sunlight that falls through the windows: bright patches on the floor, and faint beams in the air.
 * `lean(k)` slants it sideways by k metres for each metre into the room, to follow the time of day.
 */
export function buildSunlight(windows: readonly { x: number; z: number }[]) {
  const points: number[] = [];
  const colors: number[] = [];
  const addVertex = ([x, y, z]: Point, light: number) => {
    points.push(x, y, z);
    colors.push(light, light, light);
  };
  /** Adds a patch from (u0, v0) to (u1, v1), dark at its sides; `light` is its brightness at four steps along v. */
  const addPatch = (
    place: (u: number, v: number) => Point,
    [u0, u1, v0, v1]: readonly [number, number, number, number],
    light: readonly [number, number, number, number],
  ) => {
    const us = [u0, u0 + SOFT_EDGE, u1 - SOFT_EDGE, u1];
    const vs = [v0, v0 + SOFT_EDGE, v1 - SOFT_EDGE, v1];
    const brightness = (i: number, j: number) => (i % 3 ? (light[j] ?? 0) : 0);
    const put = (i: number, j: number) =>
      addVertex(place(us[i] ?? 0, vs[j] ?? 0), brightness(i, j));
    for (let i = 0; i < 3; i++) {
      for (let j = 0; j < 3; j++) {
        for (const [a, b] of [
          [0, 0],
          [0, 1],
          [1, 0],
          [1, 0],
          [0, 1],
          [1, 1],
        ] as const) {
          put(i + a, j + b);
        }
      }
    }
  };

  for (const { x, z } of windows) {
    const [w, h] = PANE_SIZE;
    const onFloor = (u: number, v: number): Point => [x + u, PATCH_Y, z + v / LIGHT_SLOPE];
    const bottom = WINDOW_Y - h / 2;
    const top = WINDOW_Y + h / 2;
    const bar = WINDOW_Y + 0.08;
    for (const [u0, u1] of [
      [-w / 2, -HALF_BAR + SOFT_EDGE / 2],
      [HALF_BAR - SOFT_EDGE / 2, w / 2],
    ] as const) {
      addPatch(onFloor, [u0, u1, bottom, bar - HALF_BAR + SOFT_EDGE / 2], [0, 1, 1, 0]);
      addPatch(onFloor, [u0, u1, bar + HALF_BAR - SOFT_EDGE / 2, top], [0, 1, 1, 0]);
    }
    for (const y of [bottom + 0.15, WINDOW_Y, top - 0.15]) {
      // v leads from the glass down to the floor
      const inAir = (u: number, v: number): Point => [
        x + u,
        y * (1 - v),
        z + (v * y) / LIGHT_SLOPE,
      ];
      addPatch(inAir, [-w / 2, w / 2, 0.05, 0.95], [0.24, 0.22, 0.03, 0]);
    }
  }
  const shape = new BufferGeometry();
  shape.setAttribute('position', new BufferAttribute(new Float32Array(points), 3));
  shape.setAttribute('color', new BufferAttribute(new Float32Array(colors), 3));
  const paint = new MeshBasicMaterial({
    vertexColors: true,
    transparent: true,
    blending: AdditiveBlending,
    depthWrite: false,
    side: DoubleSide,
  });
  const mesh = new Mesh(shape, paint);
  mesh.matrixAutoUpdate = false;
  const wall = windows[0]?.z ?? 0;
  const lean = (k: number) => {
    mesh.matrix.elements[8] = k;
    mesh.matrix.elements[12] = -k * wall;
    mesh.matrixWorldNeedsUpdate = true;
  };
  return { mesh, paint, lean };
}
