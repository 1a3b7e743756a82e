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
import { farViewGeometry } from './shape';

// Draws what the map has many of, such as trees and houses, as instanced meshes: one draw call for each geometry. The
// map is divided into squares, and only the instances in visible squares are drawn.

/** Side of a square, in metres. */
const SQUARE_SIZE = 24;
/** How far an instance may extend beyond its square, in metres. */
const MAX_OVERHANG = 8;
/** Maximum height of an instance, in metres. */
const MAX_HEIGHT = 14;

interface InstancedGeometry {
  geometry: BufferGeometry;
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

/** All objects of the map that are drawn as instanced meshes. */
export interface InstancedObjects {
  group: Group;
  /** instances that aren't in a mesh yet: by geometry, then by square */
  pendingInstances: Map<BufferGeometry, Map<string, Instance[]>>;
  /** squares of the map that contain instances */
  squares: { box: Box3; isVisible: boolean }[];
  instancedGeometries: InstancedGeometry[];
}

export const createInstancedObjects = (): InstancedObjects => ({
  group: new Group(),
  pendingInstances: new Map(),
  squares: [],
  instancedGeometries: [],
});

const squareKey = ({ x, z }: Pos) =>
  `${Math.floor(x / SQUARE_SIZE)},${Math.floor(z / SQUARE_SIZE)}`;

/** Adds an instance of a geometry. The geometry's own colours are multiplied by `tint`. */
export function addInstance(
  { pendingInstances }: InstancedObjects,
  geometry: BufferGeometry,
  matrix: Matrix4,
  tint = 0xffffff,
): void {
  const square = squareKey({ x: matrix.elements[12], z: matrix.elements[14] });
  const instancesBySquare = pendingInstances.get(geometry) ?? new Map<string, Instance[]>();
  pendingInstances.set(geometry, instancesBySquare);
  const instancesInSquare = instancesBySquare.get(square) ?? [];
  instancesBySquare.set(square, instancesInSquare);
  instancesInSquare.push({ matrix, tint });
}

const tintColour = new Color();

/** Creates the meshes for all instances that were added. */
export function buildInstanceMeshes(
  instancedObjects: InstancedObjects,
  material: Material,
  receivesShadow: (geometry: BufferGeometry) => boolean,
) {
  const { pendingInstances, squares, instancedGeometries, group } = instancedObjects;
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
  for (const [geometry, instancesBySquare] of pendingInstances) {
    const instancesPerSquare = squareKeys.map((key) => instancesBySquare.get(key) ?? []);
    const allInstances = instancesPerSquare.flat();
    const instancedGeometry: InstancedGeometry = {
      geometry,
      mesh: new InstancedMesh(geometry, material, allInstances.length),
      matrices: new Float32Array(allInstances.length * 16),
      tints: new Float32Array(allInstances.length * 3),
      squareStarts: [0],
    };
    allInstances.forEach(({ matrix, tint }, i) => {
      matrix.toArray(instancedGeometry.matrices, i * 16);
      tintColour.setHex(tint).toArray(instancedGeometry.tints, i * 3);
    });
    for (const { length } of instancesPerSquare)
      instancedGeometry.squareStarts.push((instancedGeometry.squareStarts.at(-1) ?? 0) + length);
    const { mesh } = instancedGeometry;
    mesh.instanceColor = new InstancedBufferAttribute(new Float32Array(allInstances.length * 3), 3);
    mesh.frustumCulled = false;
    mesh.castShadow = true;
    mesh.receiveShadow = receivesShadow(geometry);
    group.add(mesh);
    instancedGeometries.push(instancedGeometry);
  }
  pendingInstances.clear();
}

/**
 * Selects the instances to draw: those in visible squares, and those in `shadowBox`, which throw shadows into view.
 */
export function showVisibleInstances(
  { squares, instancedGeometries }: InstancedObjects,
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
  for (const { mesh, matrices, tints, squareStarts } of instancedGeometries) {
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

/** Switches to simpler geometries for the far view, or back. */
export function setGeometriesForView(instancedObjects: InstancedObjects, isFarView: boolean): void {
  for (const { mesh, geometry } of instancedObjects.instancedGeometries)
    mesh.geometry = isFarView ? farViewGeometry(geometry) : geometry;
}

/** Frees the meshes, and the GPU memory of their geometries. The geometries themselves are kept for the next map. */
export function disposeInstancedObjects({ instancedGeometries }: InstancedObjects): void {
  for (const { mesh, geometry: nearGeometry } of instancedGeometries) {
    for (const geometry of [nearGeometry, farViewGeometry(nearGeometry)]) geometry.dispose();
    mesh.dispose();
  }
}
