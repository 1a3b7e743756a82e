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

interface InstancedShape {
  shape: BufferGeometry;
  mesh: InstancedMesh;
  /** matrices of all instances, ordered by square */
  matrices: Float32Array;
  /** tints of all instances, in the same order */
  tints: Float32Array;
  /** for each square, the index of its first instance */
  squareStarts: number[];
}

interface Instance {
  matrix: Matrix4;
  tint: number;
}

export interface MapInstances {
  group: Group;
  /** instances that aren't in a mesh yet: by shape, then by square */
  pendingInstances: Map<BufferGeometry, Map<string, Instance[]>>;
  /** squares of the map that contain instances */
  squares: { box: Box3; isVisible: boolean }[];
  instancedShapes: InstancedShape[];
}

export const createInstances = (): MapInstances => ({
  group: new Group(),
  pendingInstances: new Map(),
  squares: [],
  instancedShapes: [],
});

const squareKey = ({ x, z }: Pos) =>
  `${Math.floor(x / SQUARE_SIZE)},${Math.floor(z / SQUARE_SIZE)}`;

/** Adds an instance of a shape; the tint is multiplied by the shape's own colours. */
export function addInstance(
  { pendingInstances }: MapInstances,
  shape: BufferGeometry,
  matrix: Matrix4,
  tint = 0xffffff,
): void {
  const square = squareKey({ x: matrix.elements[12], z: matrix.elements[14] });
  const instancesBySquare = pendingInstances.get(shape) ?? new Map<string, Instance[]>();
  pendingInstances.set(shape, instancesBySquare);
  const instancesInSquare = instancesBySquare.get(square) ?? [];
  instancesBySquare.set(square, instancesInSquare);
  instancesInSquare.push({ matrix, tint });
}

const tintColour = new Color();

/** Creates the meshes for all instances that were added. */
export function buildInstanceMeshes(
  instances: MapInstances,
  material: Material,
  receivesShadow: (shape: BufferGeometry) => boolean,
) {
  const { pendingInstances, squares, instancedShapes, group } = instances;
  const squareKeys = [
    ...new Set(
      [...pendingInstances.values()].flatMap((instancesBySquare) => [...instancesBySquare.keys()]),
    ),
  ];
  for (const key of squareKeys) {
    const [x = 0, z = 0] = key.split(',').map((n) => Number(n) * SQUARE_SIZE);
    const box = new Box3();
    box.min.set(x - MAX_OVERHANG, -1, z - MAX_OVERHANG);
    box.max.set(x + SQUARE_SIZE + MAX_OVERHANG, MAX_HEIGHT, z + SQUARE_SIZE + MAX_OVERHANG);
    squares.push({ box, isVisible: false });
  }
  for (const [shape, instancesBySquare] of pendingInstances) {
    const instancesPerSquare = squareKeys.map((key) => instancesBySquare.get(key) ?? []);
    const allInstances = instancesPerSquare.flat();
    const instancedShape: InstancedShape = {
      shape,
      mesh: new InstancedMesh(shape, material, allInstances.length),
      matrices: new Float32Array(allInstances.length * 16),
      tints: new Float32Array(allInstances.length * 3),
      squareStarts: [0],
    };
    allInstances.forEach(({ matrix, tint }, i) => {
      matrix.toArray(instancedShape.matrices, i * 16);
      tintColour.setHex(tint).toArray(instancedShape.tints, i * 3);
    });
    for (const { length } of instancesPerSquare)
      instancedShape.squareStarts.push((instancedShape.squareStarts.at(-1) ?? 0) + length);
    const { mesh } = instancedShape;
    mesh.instanceColor = new InstancedBufferAttribute(new Float32Array(allInstances.length * 3), 3);
    mesh.frustumCulled = false;
    mesh.castShadow = true;
    mesh.receiveShadow = receivesShadow(shape);
    group.add(mesh);
    instancedShapes.push(instancedShape);
  }
  pendingInstances.clear();
}

/**
 * Selects the instances to draw: those in visible squares, and those in `shadowBox`, which throw shadows into view.
 */
export function showVisibleInstances(
  { squares, instancedShapes }: MapInstances,
  frustum: Frustum,
  shadowBox: Box3 | null,
): void {
  let hasChanged = false;
  for (const square of squares) {
    const isVisible = frustum.intersectsBox(square.box) || !!shadowBox?.intersectsBox(square.box);
    hasChanged ||= isVisible !== square.isVisible;
    square.isVisible = isVisible;
  }
  if (!hasChanged) return;
  for (const { mesh, matrices, tints, squareStarts } of instancedShapes) {
    const attributes = [mesh.instanceMatrix, mesh.instanceColor] as InstancedBufferAttribute[];
    let count = 0;
    squares.forEach(({ isVisible }, i) => {
      const start = squareStarts[i] ?? 0;
      const end = squareStarts[i + 1] ?? 0;
      if (!isVisible || start === end) return;
      attributes[0]?.array.set(matrices.subarray(start * 16, end * 16), count * 16);
      attributes[1]?.array.set(tints.subarray(start * 3, end * 3), count * 3);
      count += end - start;
    });
    mesh.count = count;
    mesh.visible = count > 0;
    for (const attribute of attributes) {
      attribute.clearUpdateRanges();
      attribute.addUpdateRange(0, count * attribute.itemSize);
      attribute.needsUpdate = true;
    }
  }
}

/** Switches to simpler shapes for the far view, or back. */
export function chooseShapes(instances: MapInstances, isFarView: boolean): void {
  for (const { mesh, shape } of instances.instancedShapes)
    mesh.geometry = isFarView ? farShape(shape) : shape;
}

/** Frees the meshes, and the GPU memory of their shapes. The shapes themselves are kept for the next map. */
export function disposeInstances({ instancedShapes }: MapInstances): void {
  for (const { mesh, shape } of instancedShapes) {
    for (const geometry of [shape, farShape(shape)]) geometry.dispose();
    mesh.dispose();
  }
}
