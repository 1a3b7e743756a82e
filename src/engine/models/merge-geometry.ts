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
import { simplifyGeometry } from './simplify';

/** One piece of a merged geometry; `transform` converts its coordinates to those of the merged geometry. */
export interface MergeItem {
  geometry: BufferGeometry;
  material: Material;
  transform: Matrix4;
}

/** Distance in metres by which a decal is lifted off the surface below it. */
const DECAL_LIFT = 0.007;

const normalMatrix = new Matrix3();
const point = new Vector3();

type VertexAttribute = BufferGeometry['attributes'][string];

function isTiny(geometry: BufferGeometry, scale: number): boolean {
  if (!geometry.boundingSphere) geometry.computeBoundingSphere();
  return (geometry.boundingSphere?.radius ?? 1) * scale < 0.06;
}

/**
 * Prepares a piece's geometry for merging: reduces its triangles, unless its facets must stay, and computes missing
 * normals.
 */
function preparedGeometry({
  geometry: fullGeometry,
  material,
  transform,
}: MergeItem): BufferGeometry {
  const isFaceted = material instanceof MeshStandardMaterial && material.flatShading;
  // flat-shaded pieces keep their facets, which are part of their look, unless they are as tiny as a nail
  const scale = transform.getMaxScaleOnAxis();
  const geometry =
    isFaceted && !isTiny(fullGeometry, scale)
      ? fullGeometry
      : simplifyGeometry(fullGeometry, scale);
  if (!isFaceted && geometry.attributes.normal) return geometry;
  const copy = isFaceted && geometry.index ? geometry.toNonIndexed() : geometry.clone();
  copy.computeVertexNormals();
  return copy;
}

/**
 * Merges all pieces into one geometry. Each vertex stores the settings of its piece's material: the colour in `color`,
 * roughness and metalness in `blMat`, emissive light in `blEmi`. Negative numbers in `blMat` tell the shader more:
 * - negative roughness: the model never becomes see-through where it hides the player (`canBecomeSeeThrough` is false);
 * - negative metalness: -1 means that the piece belongs to a plant such as a hedge, so that frost covers it in winter.
 *   For a crop, its `motionCode` of 4 or 8 is subtracted from the metalness, so that it sways (see sway.ts).
 */
export function blJunta(
  items: readonly MergeItem[],
  canBecomeSeeThrough = true,
  motionCode = 0,
): BufferGeometry {
  const geometries = items.map(preparedGeometry);
  const vertexCountOf = (geometry: BufferGeometry) => geometry.attributes.position?.count ?? 0;
  const vertexCount = geometries.reduce((sum, geometry) => sum + vertexCountOf(geometry), 0);
  const indexCount = geometries.reduce(
    (sum, geometry) => sum + (geometry.index?.count ?? vertexCountOf(geometry)),
    0,
  );
  const createAttribute = (size: number) =>
    new BufferAttribute(new Float32Array(vertexCount * size), size);
  const position = createAttribute(3);
  const normal = createAttribute(3);
  const color = createAttribute(3);
  const blMat = createAttribute(2);
  const blEmi = createAttribute(3);
  const hasTexture = items.some(({ material }) => 'map' in material && material.map);
  const uv = hasTexture ? createAttribute(2) : null;
  const index = vertexCount > 65535 ? new Uint32Array(indexCount) : new Uint16Array(indexCount);

  let firstVertex = 0;
  let nextIndex = 0;
  for (const [itemIndex, { material, transform }] of items.entries()) {
    const geometry = geometries[itemIndex] as BufferGeometry;
    const source = geometry.attributes;
    if (!source.position || !source.normal) continue;
    const { count } = source.position;
    transformNormals(
      attributeValues(source.normal),
      normal.array,
      firstVertex * 3,
      normalMatrix.getNormalMatrix(transform).elements,
    );
    transformPoints(
      attributeValues(source.position),
      position.array,
      firstVertex * 3,
      transform.elements,
    );
    if (material.polygonOffset) {
      const end = (firstVertex + count) * 3;
      for (let i = firstVertex * 3; i < end; i++) {
        position.array[i] =
          (position.array[i] as number) + DECAL_LIFT * (normal.array[i] as number);
      }
    }
    if (uv && source.uv)
      (uv.array as Float32Array).set(attributeValues(source.uv), firstVertex * 2);
    writeColours(material, firstVertex, count, source.color);
    nextIndex = addFaces(geometry, transform.determinant() < 0);
    firstVertex += count;
  }

  function writeColours(
    material: Material,
    firstIndex: number,
    count: number,
    geometryColors?: VertexAttribute,
  ) {
    if (!(material instanceof MeshStandardMaterial)) return;
    const {
      color: baseColor,
      emissive: emissiveColor,
      emissiveIntensity: intensity,
      roughness,
      metalness,
    } = material;
    const vertexColors =
      geometryColors && material.vertexColors ? attributeValues(geometryColors) : null;
    const storedMetalness = (material.userData.isPlant ? -1 : metalness) - motionCode;
    for (let i = 0; i < count; i++) {
      const offset = (firstIndex + i) * 3;
      color.array[offset] = baseColor.r * (vertexColors?.[i * 3] ?? 1);
      color.array[offset + 1] = baseColor.g * (vertexColors?.[i * 3 + 1] ?? 1);
      color.array[offset + 2] = baseColor.b * (vertexColors?.[i * 3 + 2] ?? 1);
      blEmi.array[offset] = emissiveColor.r * intensity;
      blEmi.array[offset + 1] = emissiveColor.g * intensity;
      blEmi.array[offset + 2] = emissiveColor.b * intensity;
      blMat.array[(firstIndex + i) * 2] = canBecomeSeeThrough ? roughness : -roughness;
      blMat.array[(firstIndex + i) * 2 + 1] = storedMetalness;
    }
  }

  function addFaces(geometry: BufferGeometry, isMirrored: boolean): number {
    const geometryIndex = geometry.index;
    const count = geometryIndex?.count ?? vertexCountOf(geometry);
    for (let i = 0; i < count; i++) {
      // mirroring turns triangles inside out; swapping two of their corners turns them back
      const corner = isMirrored && i % 3 ? i + (i % 3 === 1 ? 1 : -1) : i;
      index[nextIndex + i] = firstVertex + (geometryIndex ? geometryIndex.getX(corner) : corner);
    }
    return nextIndex + count;
  }

  const merged = new BufferGeometry().setIndex(new BufferAttribute(index, 1));
  Object.assign(merged.attributes, { position, normal, color, blMat, blEmi }, uv && { uv });
  blLimites(merged, position);
  return merged;
}

/** Returns all numbers of a vertex attribute in one array. */
function attributeValues(attribute: VertexAttribute): Float32Array {
  if (attribute instanceof BufferAttribute && attribute.array instanceof Float32Array)
    return attribute.array;
  const values = new Float32Array(attribute.count * attribute.itemSize);
  for (let i = 0; i < values.length; i++) {
    values[i] = attribute.getComponent(Math.floor(i / attribute.itemSize), i % attribute.itemSize);
  }
  return values;
}

type Numbers = ArrayLike<number>;
type WritableNumbers = { [n: number]: number };

/** Transforms points by a matrix and writes them to `targetValues`, from the index `start` on. */
function transformPoints(
  sourceValues: Numbers,
  targetValues: WritableNumbers,
  start: number,
  transform: Matrix4Tuple,
): void {
  const [m11, m21, m31, , m12, m22, m32, , m13, m23, m33, , moveX, moveY, moveZ] = transform;
  for (let offset = 0; offset < sourceValues.length; offset += 3) {
    const x = sourceValues[offset] as number;
    const y = sourceValues[offset + 1] as number;
    const z = sourceValues[offset + 2] as number;
    targetValues[start + offset] = m11 * x + m12 * y + m13 * z + moveX;
    targetValues[start + offset + 1] = m21 * x + m22 * y + m23 * z + moveY;
    targetValues[start + offset + 2] = m31 * x + m32 * y + m33 * z + moveZ;
  }
}

/** Transforms normals by a matrix and writes them to `targetValues` with length 1, from the index `start` on. */
function transformNormals(
  sourceValues: Numbers,
  targetValues: WritableNumbers,
  start: number,
  matrix: Matrix3Tuple,
): void {
  const [m11, m21, m31, m12, m22, m32, m13, m23, m33] = matrix;
  for (let offset = 0; offset < sourceValues.length; offset += 3) {
    const x = sourceValues[offset] as number;
    const y = sourceValues[offset + 1] as number;
    const z = sourceValues[offset + 2] as number;
    const normalX = m11 * x + m12 * y + m13 * z;
    const normalY = m21 * x + m22 * y + m23 * z;
    const normalZ = m31 * x + m32 * y + m33 * z;
    const length = Math.sqrt(normalX * normalX + normalY * normalY + normalZ * normalZ) || 1;
    targetValues[start + offset] = normalX / length;
    targetValues[start + offset + 1] = normalY / length;
    targetValues[start + offset + 2] = normalZ / length;
  }
}

/** Sets the bounding box and the bounding sphere of a geometry. */
function blLimites(geometry: BufferGeometry, position: BufferAttribute): void {
  geometry.computeBoundingBox();
  const sphere = new Sphere();
  geometry.boundingBox?.getCenter(sphere.center);
  let maxSquaredDistance = 0;
  for (let i = 0; i < position.count; i++) {
    maxSquaredDistance = Math.max(
      maxSquaredDistance,
      point.fromBufferAttribute(position, i).distanceToSquared(sphere.center),
    );
  }
  sphere.radius = Math.sqrt(maxSquaredDistance);
  geometry.boundingSphere = sphere;
}

// --- equal geometries are shared ---

/** Every merged geometry that is in use, by its hash. */
const geometriesByHash = new Map<string, WeakRef<BufferGeometry>[]>();

const geometryArrays = (geometry: BufferGeometry) =>
  [...Object.values(geometry.attributes), geometry.index].map(
    (attribute) => attribute?.array as Float32Array,
  );

/** Returns a hash that equal geometries have in common. */
function blHash(geometry: BufferGeometry): string {
  let hash = 2166136261;
  for (const values of geometryArrays(geometry)) {
    // floats are hashed by their bits
    const integers = values instanceof Float32Array ? new Uint32Array(values.buffer) : values;
    for (let i = 0; i < integers.length; i++)
      hash = Math.imul(hash ^ (integers[i] as number), 16777619);
  }
  const { position } = geometry.attributes;
  return `${(hash >>> 0).toString(36)}.${position?.count}.${geometry.index?.count}`;
}

function hasSameNumbers(numbers: Float32Array, otherNumbers?: Float32Array): boolean {
  if (numbers.length !== otherNumbers?.length) return false;
  for (let i = 0; i < numbers.length; i++) if (numbers[i] !== otherNumbers[i]) return false;
  return true;
}

function blIguais(geometry: BufferGeometry, otherGeometry: BufferGeometry): boolean {
  const otherArrays = geometryArrays(otherGeometry);
  return geometryArrays(geometry).every((list, n) => hasSameNumbers(list, otherArrays[n]));
}

/**
 * Looks for an earlier geometry that is equal to the given one, and returns it; without one, returns the given one.
 * Meshes that share a geometry also share a draw call. With `isPermanent`, the geometry is never removed from memory.
 */
export function blCanon(geometry: BufferGeometry, isPermanent = false): BufferGeometry {
  const hash = blHash(geometry);
  const candidates = (geometriesByHash.get(hash) ?? []).filter((other) => other.deref());
  let index = candidates.findIndex((other) => blIguais(other.deref() ?? geometry, geometry));
  if (index < 0) index = candidates.push(new WeakRef(geometry)) - 1;
  geometriesByHash.set(hash, candidates);
  const shared = candidates[index]?.deref() ?? geometry;
  if (isPermanent) GEO.set(`blg:${hash}:${index + 1}`, shared);
  return shared;
}
