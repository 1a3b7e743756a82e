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
const LIGHT_PATCH_Y = 0.058;
/** Half the thickness of a window's bars, in metres. */
const HALF_BAR_THICKNESS = 0.05;
/** Width in metres of the strip in which the light fades at the edge of a patch. */
const SOFT_EDGE_WIDTH = 0.08;

type Point = readonly [x: number, y: number, z: number];

/**
 * Builds the sunlight that falls through the windows: bright patches on the floor, and faint beams in the air.
 * `setSlant(slope)` slants it sideways by `slope` metres for each metre into the room, to follow the time of day.
 */
export function buildSunlight(windows: readonly { x: number; z: number }[]) {
  const points: number[] = [];
  const colors: number[] = [];
  const addVertex = ([x, y, z]: Point, light: number) => {
    points.push(x, y, z);
    colors.push(light, light, light);
  };
  /**
   * Adds a bright patch that fades out at its two sides. `u` is a position across the patch, `v` one along it;
   * `toPoint` converts them to a point in the room. `light` is the brightness at four steps along `v`.
   */
  const addPatch = (
    toPoint: (u: number, v: number) => Point,
    [startU, endU, startV, endV]: readonly [number, number, number, number],
    light: readonly [number, number, number, number],
  ) => {
    const positionsU = [startU, startU + SOFT_EDGE_WIDTH, endU - SOFT_EDGE_WIDTH, endU];
    const positionsV = [startV, startV + SOFT_EDGE_WIDTH, endV - SOFT_EDGE_WIDTH, endV];
    const brightness = (i: number, j: number) => (i % 3 ? (light[j] ?? 0) : 0);
    const putVertex = (i: number, j: number) =>
      addVertex(toPoint(positionsU[i] ?? 0, positionsV[j] ?? 0), brightness(i, j));
    for (let i = 0; i < 3; i++) {
      for (let j = 0; j < 3; j++) {
        for (const [columnOffset, rowOffset] of [
          [0, 0],
          [0, 1],
          [1, 0],
          [1, 0],
          [0, 1],
          [1, 1],
        ] as const) {
          putVertex(i + columnOffset, j + rowOffset);
        }
      }
    }
  };

  for (const { x, z } of windows) {
    const [width, height] = PANE_SIZE;
    const toFloorPoint = (u: number, v: number): Point => [
      x + u,
      LIGHT_PATCH_Y,
      z + v / LIGHT_SLOPE,
    ];
    const bottom = WINDOW_Y - height / 2;
    const top = WINDOW_Y + height / 2;
    const barY = WINDOW_Y + 0.08;
    for (const [startU, endU] of [
      [-width / 2, -HALF_BAR_THICKNESS + SOFT_EDGE_WIDTH / 2],
      [HALF_BAR_THICKNESS - SOFT_EDGE_WIDTH / 2, width / 2],
    ] as const) {
      addPatch(
        toFloorPoint,
        [startU, endU, bottom, barY - HALF_BAR_THICKNESS + SOFT_EDGE_WIDTH / 2],
        [0, 1, 1, 0],
      );
      addPatch(
        toFloorPoint,
        [startU, endU, barY + HALF_BAR_THICKNESS - SOFT_EDGE_WIDTH / 2, top],
        [0, 1, 1, 0],
      );
    }
    for (const y of [bottom + 0.15, WINDOW_Y, top - 0.15]) {
      // v leads from the glass down to the floor
      const toBeamPoint = (u: number, v: number): Point => [
        x + u,
        y * (1 - v),
        z + (v * y) / LIGHT_SLOPE,
      ];
      addPatch(toBeamPoint, [-width / 2, width / 2, 0.05, 0.95], [0.24, 0.22, 0.03, 0]);
    }
  }
  const geometry = new BufferGeometry();
  geometry.setAttribute('position', new BufferAttribute(new Float32Array(points), 3));
  geometry.setAttribute('color', new BufferAttribute(new Float32Array(colors), 3));
  const material = new MeshBasicMaterial({
    vertexColors: true,
    transparent: true,
    blending: AdditiveBlending,
    depthWrite: false,
    side: DoubleSide,
  });
  const mesh = new Mesh(geometry, material);
  mesh.matrixAutoUpdate = false;
  const wall = windows[0]?.z ?? 0;
  const setSlant = (slope: number) => {
    mesh.matrix.elements[8] = slope;
    mesh.matrix.elements[12] = -slope * wall;
    mesh.matrixWorldNeedsUpdate = true;
  };
  return { mesh, material, setSlant };
}
