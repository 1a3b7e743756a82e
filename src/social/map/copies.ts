import {
  Box3,
  type BufferGeometry,
  Color,
  type Frustum,
  Group,
  InstancedBufferAttribute,
  InstancedMesh,
  type Material,
  type Matrix4,
} from 'three';
import type { Pos } from '../../engine/core/points';
import { farShape } from './shape';

// Draws what the map has many of, such as trees and houses, as instanced meshes: one draw call for each shape. The map
// is divided into squares, and only the instances in visible squares are drawn.

/** Side of a square, in metres. */
const SQUARE_SIZE = 24;
/** How far an instance may extend beyond its square, in metres. */
const MAX_OVERHANG = 8;
/** Maximum height of an instance, in metres. */
const MAX_HEIGHT = 14;

interface CopiedShape {
  shape: BufferGeometry;
  mesh: InstancedMesh;
  /** matrices and tints of all instances, ordered by square, and the index at which each square begins */
  places: Float32Array;
  tints: Float32Array;
  starts: number[];
}

interface Copy {
  place: Matrix4;
  tint: number;
}

export interface Copies {
  group: Group;
  /** instances that aren't in a mesh yet: by shape, then by square */
  waiting: Map<BufferGeometry, Map<string, Copy[]>>;
  squares: { box: Box3; seen: boolean }[];
  crowds: CopiedShape[];
}

export const makeCopies = (): Copies => ({
  group: new Group(),
  waiting: new Map(),
  squares: [],
  crowds: [],
});

const squareKey = ({ x, z }: Pos) =>
  `${Math.floor(x / SQUARE_SIZE)},${Math.floor(z / SQUARE_SIZE)}`;

/** Adds an instance of a shape; the tint is multiplied by the shape's own colours. */
export function addCopy(
  { waiting }: Copies,
  shape: BufferGeometry,
  place: Matrix4,
  tint = 0xffffff,
): void {
  const square = squareKey({ x: place.elements[12], z: place.elements[14] });
  const all = waiting.get(shape) ?? new Map<string, Copy[]>();
  waiting.set(shape, all);
  const there = all.get(square) ?? [];
  all.set(square, there);
  there.push({ place, tint });
}

const tintColour = new Color();

/** Creates the meshes for all instances that were added. */
export function buildCopies(
  copies: Copies,
  material: Material,
  inShadow: (shape: BufferGeometry) => boolean,
) {
  const { waiting, squares, crowds, group } = copies;
  const names = [...new Set([...waiting.values()].flatMap((all) => [...all.keys()]))];
  for (const name of names) {
    const [x = 0, z = 0] = name.split(',').map((n) => Number(n) * SQUARE_SIZE);
    const box = new Box3();
    box.min.set(x - MAX_OVERHANG, -1, z - MAX_OVERHANG);
    box.max.set(x + SQUARE_SIZE + MAX_OVERHANG, MAX_HEIGHT, z + SQUARE_SIZE + MAX_OVERHANG);
    squares.push({ box, seen: false });
  }
  for (const [shape, all] of waiting) {
    const lists = names.map((name) => all.get(name) ?? []);
    const list = lists.flat();
    const crowd: CopiedShape = {
      shape,
      mesh: new InstancedMesh(shape, material, list.length),
      places: new Float32Array(list.length * 16),
      tints: new Float32Array(list.length * 3),
      starts: [0],
    };
    list.forEach(({ place, tint }, i) => {
      place.toArray(crowd.places, i * 16);
      tintColour.setHex(tint).toArray(crowd.tints, i * 3);
    });
    for (const { length } of lists) crowd.starts.push((crowd.starts.at(-1) ?? 0) + length);
    const { mesh } = crowd;
    mesh.instanceColor = new InstancedBufferAttribute(new Float32Array(list.length * 3), 3);
    mesh.frustumCulled = false;
    mesh.castShadow = true;
    mesh.receiveShadow = inShadow(shape);
    group.add(mesh);
    crowds.push(crowd);
  }
  waiting.clear();
}

/**
 * Selects the instances to draw: those in visible squares, and those in the box `more`, which throw shadows into view.
 */
export function showCopies({ squares, crowds }: Copies, sight: Frustum, more: Box3 | null): void {
  let changed = false;
  for (const square of squares) {
    const seen = sight.intersectsBox(square.box) || !!more?.intersectsBox(square.box);
    changed ||= seen !== square.seen;
    square.seen = seen;
  }
  if (!changed) return;
  for (const { mesh, places, tints, starts } of crowds) {
    const drawn = [mesh.instanceMatrix, mesh.instanceColor] as InstancedBufferAttribute[];
    let n = 0;
    squares.forEach(({ seen }, i) => {
      const from = starts[i] ?? 0;
      const to = starts[i + 1] ?? 0;
      if (!seen || from === to) return;
      drawn[0]?.array.set(places.subarray(from * 16, to * 16), n * 16);
      drawn[1]?.array.set(tints.subarray(from * 3, to * 3), n * 3);
      n += to - from;
    });
    mesh.count = n;
    mesh.visible = n > 0;
    for (const part of drawn) {
      part.clearUpdateRanges();
      part.addUpdateRange(0, n * part.itemSize);
      part.needsUpdate = true;
    }
  }
}

/** Switches to simpler shapes for the far view, or back. */
export function useFarShapes(copies: Copies, far: boolean): void {
  for (const { mesh, shape } of copies.crowds) mesh.geometry = far ? farShape(shape) : shape;
}

/** Frees the meshes. The shapes are kept for the next map. */
export function disposeCopies({ crowds }: Copies): void {
  for (const { mesh, shape } of crowds) {
    for (const one of [shape, farShape(shape)]) one.dispose(); // frees only their GPU memory
    mesh.dispose();
  }
}
