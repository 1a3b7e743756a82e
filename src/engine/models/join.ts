import {
  BufferAttribute,
  BufferGeometry,
  type Material,
  Matrix3,
  type Matrix3Tuple,
  type Matrix4,
  type Matrix4Tuple,
  MeshStandardMaterial,
  Sphere,
  Vector3,
} from 'three';
import { GEO } from '../core/shapes';
import { simplifyShape } from './fineness';

/** One piece of a merged geometry; `place` transforms it into the space of the whole. */
export interface MergeItem {
  shape: BufferGeometry;
  material: Material;
  place: Matrix4;
}

/** Distance in metres by which a decal is lifted off the surface below it. */
const DECAL_LIFT = 0.007;

const normalMatrix = new Matrix3();
const point = new Vector3();

type VertexAttribute = BufferGeometry['attributes'][string];

function isTiny(shape: BufferGeometry, size: number): boolean {
  if (!shape.boundingSphere) shape.computeBoundingSphere();
  return (shape.boundingSphere?.radius ?? 1) * size < 0.06;
}

/**
 * Returns the geometry of a piece as it gets merged: simplified, with normals, and with facets if its material has flat
 * shading.
 */
function preparedShape({ shape: whole, material, place }: MergeItem): BufferGeometry {
  const faceted = material instanceof MeshStandardMaterial && material.flatShading;
  // flat-shaded pieces keep their facets, which are part of their look, unless they are as tiny as a nail
  const size = place.getMaxScaleOnAxis();
  const shape = faceted && !isTiny(whole, size) ? whole : simplifyShape(whole, size);
  if (!faceted && shape.attributes.normal) return shape;
  const own = faceted && shape.index ? shape.toNonIndexed() : shape.clone();
  own.computeVertexNormals();
  return own;
}

/**
 * Merges all pieces into one geometry. Its vertices store what the materials had: `color`, roughness and metalness in
 * `blMat`, emissive light in `blEmi`.
 * Special values tell the shader more. A negative metalness marks a plant, which frost covers in winter. A negative
 * roughness (`opens` is false) marks a model that is never cut open where it hides the player. For crops, `life` is
 * subtracted from the metalness, which makes them sway.
 */
export function blJunta(items: readonly MergeItem[], opens = true, life = 0): BufferGeometry {
  const shapes = items.map(preparedShape);
  const vertexCountOf = (shape: BufferGeometry) => shape.attributes.position?.count ?? 0;
  const vertexCount = shapes.reduce((sum, shape) => sum + vertexCountOf(shape), 0);
  const indexCount = shapes.reduce(
    (sum, shape) => sum + (shape.index?.count ?? vertexCountOf(shape)),
    0,
  );
  const attribute = (size: number) =>
    new BufferAttribute(new Float32Array(vertexCount * size), size);
  const position = attribute(3);
  const normal = attribute(3);
  const color = attribute(3);
  const blMat = attribute(2);
  const blEmi = attribute(3);
  const textured = items.some(({ material }) => 'map' in material && material.map);
  const uv = textured ? attribute(2) : null;
  const index = vertexCount > 65535 ? new Uint32Array(indexCount) : new Uint16Array(indexCount);

  let firstVertex = 0;
  let nextIndex = 0;
  for (const [n, { material, place }] of items.entries()) {
    const shape = shapes[n] as BufferGeometry;
    const from = shape.attributes;
    if (!from.position || !from.normal) continue;
    const { count } = from.position;
    transformNormals(
      attributeValues(from.normal),
      normal.array,
      firstVertex * 3,
      normalMatrix.getNormalMatrix(place).elements,
    );
    transformPoints(
      attributeValues(from.position),
      position.array,
      firstVertex * 3,
      place.elements,
    );
    if (material.polygonOffset) {
      const end = (firstVertex + count) * 3;
      for (let i = firstVertex * 3; i < end; i++) {
        position.array[i] =
          (position.array[i] as number) + DECAL_LIFT * (normal.array[i] as number);
      }
    }
    if (uv && from.uv) (uv.array as Float32Array).set(attributeValues(from.uv), firstVertex * 2);
    writeColours(material, firstVertex, count, from.color);
    nextIndex = addFaces(shape, place.determinant() < 0);
    firstVertex += count;
  }

  function writeColours(material: Material, first: number, count: number, own?: VertexAttribute) {
    if (!(material instanceof MeshStandardMaterial)) return;
    const { color: c, emissive: e, emissiveIntensity: k, roughness, metalness } = material;
    const shades = own && material.vertexColors ? attributeValues(own) : null;
    const metal = (material.userData.grows ? -1 : metalness) - life;
    for (let i = 0; i < count; i++) {
      const to = (first + i) * 3;
      color.array[to] = c.r * (shades?.[i * 3] ?? 1);
      color.array[to + 1] = c.g * (shades?.[i * 3 + 1] ?? 1);
      color.array[to + 2] = c.b * (shades?.[i * 3 + 2] ?? 1);
      blEmi.array[to] = e.r * k;
      blEmi.array[to + 1] = e.g * k;
      blEmi.array[to + 2] = e.b * k;
      blMat.array[(first + i) * 2] = opens ? roughness : -roughness;
      blMat.array[(first + i) * 2 + 1] = metal;
    }
  }

  function addFaces(shape: BufferGeometry, mirrored: boolean): number {
    const list = shape.index;
    const count = list?.count ?? vertexCountOf(shape);
    for (let i = 0; i < count; i++) {
      // a mirrored piece needs its corners in reverse order, or its inside would show
      const at = mirrored && i % 3 ? i + (i % 3 === 1 ? 1 : -1) : i;
      index[nextIndex + i] = firstVertex + (list ? list.getX(at) : at);
    }
    return nextIndex + count;
  }

  const whole = new BufferGeometry().setIndex(new BufferAttribute(index, 1));
  Object.assign(whole.attributes, { position, normal, color, blMat, blEmi }, uv && { uv });
  blLimites(whole, position);
  return whole;
}

/** Returns all numbers of a vertex attribute in one array. */
function attributeValues(attribute: VertexAttribute): Float32Array {
  if (attribute instanceof BufferAttribute && attribute.array instanceof Float32Array)
    return attribute.array;
  const list = new Float32Array(attribute.count * attribute.itemSize);
  for (let i = 0; i < list.length; i++) {
    list[i] = attribute.getComponent(Math.floor(i / attribute.itemSize), i % attribute.itemSize);
  }
  return list;
}

type Numbers = ArrayLike<number>;
type Writable = { [n: number]: number };

/** Transforms points by the matrix `place` and writes them to `to`, from the index `at` on. */
function transformPoints(from: Numbers, to: Writable, at: number, place: Matrix4Tuple): void {
  const [a, b, c, , d, e, f, , g, h, i, , x0, y0, z0] = place;
  for (let n = 0; n < from.length; n += 3) {
    const x = from[n] as number;
    const y = from[n + 1] as number;
    const z = from[n + 2] as number;
    to[at + n] = a * x + d * y + g * z + x0;
    to[at + n + 1] = b * x + e * y + h * z + y0;
    to[at + n + 2] = c * x + f * y + i * z + z0;
  }
}

/** Transforms normals by the matrix `by` and writes them to `to` with length 1, from the index `at` on. */
function transformNormals(from: Numbers, to: Writable, at: number, by: Matrix3Tuple): void {
  const [a, b, c, d, e, f, g, h, i] = by;
  for (let n = 0; n < from.length; n += 3) {
    const x = from[n] as number;
    const y = from[n + 1] as number;
    const z = from[n + 2] as number;
    const u = a * x + d * y + g * z;
    const v = b * x + e * y + h * z;
    const w = c * x + f * y + i * z;
    const length = Math.sqrt(u * u + v * v + w * w) || 1;
    to[at + n] = u / length;
    to[at + n + 1] = v / length;
    to[at + n + 2] = w / length;
  }
}

/** Sets the bounding box and the bounding sphere of a geometry. */
function blLimites(shape: BufferGeometry, position: BufferAttribute): void {
  shape.computeBoundingBox();
  const ball = new Sphere();
  shape.boundingBox?.getCenter(ball.center);
  let maxDistance = 0;
  for (let i = 0; i < position.count; i++) {
    maxDistance = Math.max(
      maxDistance,
      point.fromBufferAttribute(position, i).distanceToSquared(ball.center),
    );
  }
  ball.radius = Math.sqrt(maxDistance);
  shape.boundingSphere = ball;
}

// --- equal geometries are shared ---

/** Every merged geometry that is in use, by its hash. */
const geos = new Map<string, WeakRef<BufferGeometry>[]>();

const arraysOf = (shape: BufferGeometry) =>
  [...Object.values(shape.attributes), shape.index].map(
    (attribute) => attribute?.array as Float32Array,
  );

/** Returns a hash that equal geometries have in common. */
function blHash(shape: BufferGeometry): string {
  let h = 2166136261;
  for (const list of arraysOf(shape)) {
    // floats are hashed by their bits
    const words = list instanceof Float32Array ? new Uint32Array(list.buffer) : list;
    for (let i = 0; i < words.length; i++) h = Math.imul(h ^ (words[i] as number), 16777619);
  }
  const { position } = shape.attributes;
  return `${(h >>> 0).toString(36)}.${position?.count}.${shape.index?.count}`;
}

function hasSameNumbers(a: Float32Array, b?: Float32Array): boolean {
  if (a.length !== b?.length) return false;
  for (let i = 0; i < a.length; i++) if (a[i] !== b[i]) return false;
  return true;
}

function blIguais(a: BufferGeometry, b: BufferGeometry): boolean {
  const others = arraysOf(b);
  return arraysOf(a).every((list, n) => hasSameNumbers(list, others[n]));
}

/**
 * Returns an equal geometry that was made before, or else this one: meshes with the same geometry share a draw call.
 * With `keep`, the geometry stays in memory for good.
 */
export function blCanon(shape: BufferGeometry, keep = false): BufferGeometry {
  const hash = blHash(shape);
  const alike = (geos.get(hash) ?? []).filter((other) => other.deref());
  let at = alike.findIndex((other) => blIguais(other.deref() ?? shape, shape));
  if (at < 0) at = alike.push(new WeakRef(shape)) - 1;
  geos.set(hash, alike);
  const first = alike[at]?.deref() ?? shape;
  if (keep) GEO.set(`blg:${hash}:${at + 1}`, first);
  return first;
}
