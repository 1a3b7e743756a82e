// Builds the static scenery of open places. Each piece has a geometry, a colour and a position. Pieces are collected in
// lists, and each list becomes one mesh.
//
//   const [solid, glow]: ScenePiece[][] = [[], []];
//   ilhaPut(solid, gBox(1, 1, 1), 0x8a6a48, ilhaMat(0, 0.5, 3));
//   ground.group.add(ilhaMesh(solid), ilhaMesh(glow, 'glow'));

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
import { blJunta } from '../../engine/models/join';
import { blMaterial } from '../../engine/models/vertex-material';

export interface ScenePiece {
  shape: BufferGeometry;
  colour: number;
  place: Matrix4;
}

const rotation = new Euler();

/** Returns the matrix that places a piece: it is scaled first, then tilted by rz and rx, then turned by ry. */
export const ilhaMat = (
  x: number,
  y: number,
  z: number,
  sx = 1,
  sy = sx,
  sz = sx,
  rx = 0,
  ry = 0,
  rz = 0,
): Matrix4 =>
  new Matrix4().compose(
    new Vector3(x, y, z),
    new Quaternion().setFromEuler(rotation.set(rx, ry, rz, 'YXZ')),
    new Vector3(sx, sy, sz),
  );

/** Adds a piece to a list. With `base`, `place` is relative to that matrix, as for a beam in a hut. */
export function ilhaPut(
  list: ScenePiece[],
  shape: BufferGeometry,
  colour: number,
  place: Matrix4,
  base?: Matrix4,
): void {
  list.push({ shape, colour, place: base ? base.clone().multiply(place) : place });
}

const UP = new Vector3(0, 1, 0);
const centre = new Vector3();

/** Adds a geometry that is 1 m tall, stretched between two points: a rope, a trunk, a rafter. */
export function ilhaBeam(
  list: ScenePiece[],
  shape: BufferGeometry,
  colour: number,
  ...[ax, ay, az, bx, by, bz, r, base]: [
    ...[ax: number, ay: number, az: number],
    ...[bx: number, by: number, bz: number],
    ...[r: number, base?: Matrix4],
  ]
): void {
  const from = new Vector3(ax, ay, az);
  const way = new Vector3(bx, by, bz).sub(from);
  const long = way.length() || 0.001;
  const place = new Matrix4().compose(
    from.addScaledVector(way, 0.5),
    new Quaternion().setFromUnitVectors(UP, way.normalize()),
    new Vector3(r, long, r),
  );
  ilhaPut(list, shape, colour, place, base);
}

const tone = new Color();

/** Returns a slightly lighter or darker colour; `r` is the place's random generator. */
export const ilhaTint = (hex: number, r: () => number, amt = 0.06): number =>
  tone
    .setHex(hex)
    .offsetHSL(0, 0, (r() - 0.5) * amt)
    .getHex();

/** Material of lamp glass and flames: unlit, a little brighter at night. */
export const glowMat = once(() => new MeshBasicMaterial({ vertexColors: true, color: 0xcccccc }));

/** Materials by colour and kind. */
const materials = new Map<string, MeshStandardMaterial>();

/** Returns the material of a colour. With `vertexColors`, a geometry's own shades are kept, as in tree crowns. */
function findMaterial(colour: number, leaf: boolean, vertexColors: boolean) {
  const key = `${colour},${leaf},${vertexColors}`;
  let made = materials.get(key);
  if (!made) {
    made = stdMat(colour, { vertexColors, ...(leaf ? { side: DoubleSide } : {}) });
    materials.set(key, made);
  }
  return made;
}

/** Side of a block, in metres. */
const BLOCK_SIZE = 12;

/** Merges the pieces of a large place into one mesh for each block, so that only blocks in view are drawn. */
export function ilhaBlocks(list: readonly ScenePiece[], kind: 'solid' | 'leaf' = 'solid') {
  const blocks = new Map<string, ScenePiece[]>();
  for (const piece of list) {
    const { shape, place } = piece;
    if (!shape.boundingSphere) shape.computeBoundingSphere();
    const { center, radius } = shape.boundingSphere as Sphere;
    const { x, z } = centre.copy(center).applyMatrix4(place);
    // a piece larger than a block would keep that block in view from everywhere
    const wide = radius * place.getMaxScaleOnAxis() > BLOCK_SIZE;
    const key = wide ? 'wide' : `${Math.floor(x / BLOCK_SIZE)},${Math.floor(z / BLOCK_SIZE)}`;
    const block = blocks.get(key);
    if (block) block.push(piece);
    else blocks.set(key, [piece]);
  }
  return [...blocks.values()].map((block) => ilhaMesh(block, kind));
}

/** Merges all pieces of a list into one mesh: solid, visible from both sides (`leaf`), or unlit (`glow`). */
export function ilhaMesh(
  list: readonly ScenePiece[],
  kind: 'solid' | 'leaf' | 'glow' = 'solid',
): Mesh<BufferGeometry, Material> {
  const leaf = kind === 'leaf';
  const items = list.map(({ shape, colour, place }) => ({
    shape,
    place,
    material: findMaterial(colour, leaf, 'color' in shape.attributes),
  }));
  const material =
    kind === 'glow' ? glowMat() : (blMaterial(findMaterial(0xffffff, leaf, false)) as Material);
  const mesh = new Mesh<BufferGeometry, Material>(blJunta(items), material);
  if (kind !== 'glow') mesh.name = 'bl'; // marks a merged mesh, which is drawn together with the models around it
  return mesh;
}
