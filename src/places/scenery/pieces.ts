// Builds the static scenery of open places. Each piece has a geometry, a colour and a position. Pieces are collected in
// lists, and each list becomes one mesh.
//
//   const [solid, glow]: ScenePiece[][] = [[], []];
//   ilhaPut(solid, gBox(1, 1, 1), 0x8a6a48, ilhaMat(0, 0.5, 3));
//   areaContents.group.add(ilhaMesh(solid), ilhaMesh(glow, 'glow'));

import {
  type BufferGeometry,
  Color,
  DoubleSide,
  Euler,
  type Material,
  Matrix4,
  Mesh,
  MeshBasicMaterial,
  type MeshStandardMaterial,
  Quaternion,
  type Sphere,
  Vector3,
} from 'three';
import { stdMat } from '../../engine/core/meshes';
import { once } from '../../engine/core/once';
import { blJunta } from '../../engine/models/merge-geometry';
import { blMaterial } from '../../engine/models/vertex-material';

export interface ScenePiece {
  geometry: BufferGeometry;
  colour: number;
  transform: Matrix4;
}

const scratchRotation = new Euler();

/** Returns the matrix that places a piece. Scales first, then rotates around z, x and y, then moves to (x, y, z). */
export const ilhaMat = (
  x: number,
  y: number,
  z: number,
  scaleX = 1,
  scaleY = scaleX,
  scaleZ = scaleX,
  rotationX = 0,
  rotationY = 0,
  rotationZ = 0,
): Matrix4 =>
  new Matrix4().compose(
    new Vector3(x, y, z),
    new Quaternion().setFromEuler(scratchRotation.set(rotationX, rotationY, rotationZ, 'YXZ')),
    new Vector3(scaleX, scaleY, scaleZ),
  );

/**
 * Adds a piece to a list. If the piece is part of something larger, such as a beam of a hut, `parentTransform` places
 * the hut, and `transform` places the beam in it.
 */
export function ilhaPut(
  pieces: ScenePiece[],
  geometry: BufferGeometry,
  colour: number,
  transform: Matrix4,
  parentTransform?: Matrix4,
): void {
  pieces.push({
    geometry,
    colour,
    transform: parentTransform ? parentTransform.clone().multiply(transform) : transform,
  });
}

const UP_DIRECTION = new Vector3(0, 1, 0);
const scratchVector = new Vector3();

/** Adds a piece that is stretched between two points, such as a rope or a rafter. `geometry` must be 1 m tall. */
export function ilhaBeam(
  pieces: ScenePiece[],
  geometry: BufferGeometry,
  colour: number,
  ...[startX, startY, startZ, endX, endY, endZ, radius, parentTransform]: [
    ...[startX: number, startY: number, startZ: number],
    ...[endX: number, endY: number, endZ: number],
    ...[radius: number, parentTransform?: Matrix4],
  ]
): void {
  const start = new Vector3(startX, startY, startZ);
  const direction = new Vector3(endX, endY, endZ).sub(start);
  const length = direction.length() || 0.001;
  const transform = new Matrix4().compose(
    start.addScaledVector(direction, 0.5),
    new Quaternion().setFromUnitVectors(UP_DIRECTION, direction.normalize()),
    new Vector3(radius, length, radius),
  );
  ilhaPut(pieces, geometry, colour, transform, parentTransform);
}

const scratchColour = new Color();

/** Returns a slightly lighter or darker colour; `random` is the place's random generator. */
export const ilhaTint = (colour: number, random: () => number, amount = 0.06): number =>
  scratchColour
    .setHex(colour)
    .offsetHSL(0, 0, (random() - 0.5) * amount)
    .getHex();

/** Material of lamp glass and flames: unlit, a little brighter at night. */
export const glowMat = once(() => new MeshBasicMaterial({ vertexColors: true, color: 0xcccccc }));

/** Materials by the key that `materialOfColour` makes of their properties. */
const materialsByKey = new Map<string, MeshStandardMaterial>();

/** Returns the material for a colour. With `vertexColors`, it also shows the geometry's own shades, as on treetops. */
function materialOfColour(colour: number, isLeaf: boolean, vertexColors: boolean) {
  const key = `${colour},${isLeaf},${vertexColors}`;
  let material = materialsByKey.get(key);
  if (!material) {
    material = stdMat(colour, { vertexColors, ...(isLeaf ? { side: DoubleSide } : {}) });
    materialsByKey.set(key, material);
  }
  return material;
}

/** Side length in metres of the square blocks into which a large place is divided. */
const BLOCK_SIZE = 12;

/** Merges the pieces of a large place into one mesh for each block, so that only blocks in view are drawn. */
export function mergePiecesByBlock(
  pieces: readonly ScenePiece[],
  meshKind: 'solid' | 'leaf' = 'solid',
) {
  const blocks = new Map<string, ScenePiece[]>();
  for (const piece of pieces) {
    const { geometry, transform } = piece;
    if (!geometry.boundingSphere) geometry.computeBoundingSphere();
    const { center, radius } = geometry.boundingSphere as Sphere;
    const { x, z } = scratchVector.copy(center).applyMatrix4(transform);
    // a piece larger than a block would keep that block in view from everywhere
    const isLarge = radius * transform.getMaxScaleOnAxis() > BLOCK_SIZE;
    const key = isLarge ? 'wide' : `${Math.floor(x / BLOCK_SIZE)},${Math.floor(z / BLOCK_SIZE)}`;
    const block = blocks.get(key);
    if (block) block.push(piece);
    else blocks.set(key, [piece]);
  }
  return [...blocks.values()].map((block) => ilhaMesh(block, meshKind));
}

/** Merges all pieces of a list into one mesh: solid, visible from both sides (`leaf`), or unlit (`glow`). */
export function ilhaMesh(
  pieces: readonly ScenePiece[],
  meshKind: 'solid' | 'leaf' | 'glow' = 'solid',
): Mesh<BufferGeometry, Material> {
  const isLeaf = meshKind === 'leaf';
  const items = pieces.map(({ geometry, colour, transform }) => ({
    geometry,
    transform,
    material: materialOfColour(colour, isLeaf, 'color' in geometry.attributes),
  }));
  const material =
    meshKind === 'glow'
      ? glowMat()
      : (blMaterial(materialOfColour(0xffffff, isLeaf, false)) as Material);
  const mesh = new Mesh<BufferGeometry, Material>(blJunta(items), material);
  // by this name, `drawInGroups` recognises merged meshes and draws many of them in one call
  if (meshKind !== 'glow') mesh.name = 'bl';
  return mesh;
}
