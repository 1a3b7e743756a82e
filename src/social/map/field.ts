import { CatmullRomCurve3, DataTexture, LinearFilter, RGBAFormat, Vector3 } from 'three';
import { clamp } from '../../engine/core/maths';
import type { Pos } from '../../engine/core/points';

/** Kinds of ground, each a channel of the ground texture. */
export const TRAIL = 0;
export const WATER = 1;
export const YARD = 2;
const SHADE_CHANNEL = 3;

/** Distance between two pixels of the ground texture, in metres. */
const PIXEL_SIZE = 0.6;
/** Maximum distance from a border that the texture can store, in metres. */
const MAX_DEPTH = 3;

export interface GroundField {
  /** RGBA pixels: how far each point lies inside a trail, a brook and a yard, and how dark the trees' shade is there */
  data: Uint8Array;
  w: number;
  h: number;
  x0: number;
  z0: number;
}

export function createField({
  x0,
  x1,
  z0,
  z1,
}: {
  x0: number;
  x1: number;
  z0: number;
  z1: number;
}): GroundField {
  const w = Math.ceil((x1 - x0) / PIXEL_SIZE);
  const h = Math.ceil((z1 - z0) / PIXEL_SIZE);
  return { data: new Uint8Array(w * h * 4), w, h, x0, z0 };
}

const encodeDepth = (metres: number) => (0.5 + clamp(metres / MAX_DEPTH, -1, 1) / 2) * 255;

/** Draws a circle of a kind of ground. Where circles overlap, a pixel keeps the largest distance from the border. */
export function markCircle(
  field: GroundField,
  kind: number,
  x: number,
  z: number,
  r: number,
): void {
  const { data, w, h, x0, z0 } = field;
  const far = r + MAX_DEPTH;
  const cx = (x - x0) / PIXEL_SIZE - 0.5;
  const cz = (z - z0) / PIXEL_SIZE - 0.5;
  const j0 = Math.max(0, Math.ceil(cz - far / PIXEL_SIZE));
  const j1 = Math.min(h - 1, cz + far / PIXEL_SIZE);
  const i0 = Math.max(0, Math.ceil(cx - far / PIXEL_SIZE));
  const i1 = Math.min(w - 1, cx + far / PIXEL_SIZE);
  for (let j = j0; j <= j1; j++) {
    for (let i = i0; i <= i1; i++) {
      const n = (j * w + i) * 4 + kind;
      const into = encodeDepth(r - PIXEL_SIZE * Math.sqrt((i - cx) ** 2 + (j - cz) ** 2));
      if (into > (data[n] as number)) data[n] = into;
    }
  }
}

/** Draws a curved path through these points. */
export function markPath(
  field: GroundField,
  kind: number,
  line: readonly Pos[],
  wide: number,
): void {
  const curve = new CatmullRomCurve3(line.map(({ x, z }) => new Vector3(x, 0, z)));
  const steps = Math.round(curve.getLength() / PIXEL_SIZE);
  curve.arcLengthDivisions = 3 * steps;
  curve.updateArcLengths();
  for (const { x, z } of curve.getSpacedPoints(steps)) markCircle(field, kind, x, z, wide / 2);
}

/** Adds the soft shade of a tree; where trees stand close together, it gets darker. */
export function addShade(
  { data, w, h, x0, z0 }: GroundField,
  x: number,
  z: number,
  r: number,
): void {
  const cx = (x - x0) / PIXEL_SIZE - 0.5;
  const cz = (z - z0) / PIXEL_SIZE - 0.5;
  const far = r / PIXEL_SIZE;
  for (let j = Math.max(0, Math.ceil(cz - far)); j <= Math.min(h - 1, cz + far); j++) {
    for (let i = Math.max(0, Math.ceil(cx - far)); i <= Math.min(w - 1, cx + far); i++) {
      const n = (j * w + i) * 4 + SHADE_CHANNEL;
      const k = 1 - ((i - cx) ** 2 + (j - cz) ** 2) / far ** 2;
      if (k > 0) data[n] = Math.min(255, (data[n] as number) + 110 * k);
    }
  }
}

/** How far a point lies inside a trail, brook or yard, in metres; negative outside. At most `MAX_DEPTH` either way. */
export function depthInside(
  { data, w, h, x0, z0 }: GroundField,
  kind: number,
  { x, z }: Pos,
): number {
  const i = clamp(Math.round((x - x0) / PIXEL_SIZE - 0.5), 0, w - 1);
  const j = clamp(Math.round((z - z0) / PIXEL_SIZE - 0.5), 0, h - 1);
  return ((data[(j * w + i) * 4 + kind] ?? 0) / 255 - 0.5) * 2 * MAX_DEPTH;
}

export function createTexture({ data, w, h }: GroundField): DataTexture {
  const texture = new DataTexture(data, w, h, RGBAFormat);
  texture.magFilter = texture.minFilter = LinearFilter;
  texture.needsUpdate = true;
  return texture;
}

/** Scale and offset with which the shader converts map coordinates into texture coordinates. */
export const textureScale = ({ w, h, x0, z0 }: GroundField) =>
  [
    1 / (w * PIXEL_SIZE),
    1 / (h * PIXEL_SIZE),
    -x0 / (w * PIXEL_SIZE),
    -z0 / (h * PIXEL_SIZE),
  ] as const;
/** Factor with which the shader converts the texture's colours into metres. */
export const COLOUR_TO_METRES = (2 * MAX_DEPTH).toFixed(1);
