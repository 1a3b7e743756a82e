import { CatmullRomCurve3, DataTexture, LinearFilter, RGBAFormat, Vector3 } from 'three';
import { clamp } from '../../engine/core/maths';
import type { Pos } from '../../engine/core/points';

/** Channel of the ground texture that stores the trails. */
export const TRAIL_CHANNEL = 0;
/** Channel that stores the brooks. */
export const WATER_CHANNEL = 1;
/** Channel that stores the farms' yards. */
export const YARD_CHANNEL = 2;
/** Channel that stores the trees' shade. */
const SHADE_CHANNEL = 3;

/** Distance between two pixels of the ground texture, in metres. */
const PIXEL_SIZE = 0.6;
/** Maximum distance from the edge of a trail, brook or yard that the texture can store, in metres. */
const MAX_BORDER_DISTANCE = 3;

/** The image of the ground texture, with the map coordinates of its corner. */
export interface GroundImage {
  /** RGBA pixels: how far each point lies inside a trail, a brook and a yard, and how dark the trees' shade is there */
  pixels: Uint8Array;
  width: number;
  height: number;
  x0: number;
  z0: number;
}

export function createGroundImage({
  x0,
  x1,
  z0,
  z1,
}: {
  x0: number;
  x1: number;
  z0: number;
  z1: number;
}): GroundImage {
  const width = Math.ceil((x1 - x0) / PIXEL_SIZE);
  const height = Math.ceil((z1 - z0) / PIXEL_SIZE);
  return { pixels: new Uint8Array(width * height * 4), width, height, x0, z0 };
}

const encodeBorderDistance = (borderDistance: number) =>
  (0.5 + clamp(borderDistance / MAX_BORDER_DISTANCE, -1, 1) / 2) * 255;

/** Draws a circle into a channel. Where circles overlap, a pixel keeps the value of the one it lies deepest inside. */
export function markCircle(
  groundImage: GroundImage,
  channel: number,
  x: number,
  z: number,
  radius: number,
): void {
  const { pixels, width, height, x0, z0 } = groundImage;
  const reach = radius + MAX_BORDER_DISTANCE;
  const centreX = (x - x0) / PIXEL_SIZE - 0.5;
  const centreZ = (z - z0) / PIXEL_SIZE - 0.5;
  const minJ = Math.max(0, Math.ceil(centreZ - reach / PIXEL_SIZE));
  const maxJ = Math.min(height - 1, centreZ + reach / PIXEL_SIZE);
  const minI = Math.max(0, Math.ceil(centreX - reach / PIXEL_SIZE));
  const maxI = Math.min(width - 1, centreX + reach / PIXEL_SIZE);
  for (let j = minJ; j <= maxJ; j++) {
    for (let i = minI; i <= maxI; i++) {
      const index = (j * width + i) * 4 + channel;
      const encodedDistance = encodeBorderDistance(
        radius - PIXEL_SIZE * Math.sqrt((i - centreX) ** 2 + (j - centreZ) ** 2),
      );
      if (encodedDistance > (pixels[index] as number)) pixels[index] = encodedDistance;
    }
  }
}

/** Draws a curved path through these points into a channel. */
export function markPath(
  groundImage: GroundImage,
  channel: number,
  points: readonly Pos[],
  pathWidth: number,
): void {
  const curve = new CatmullRomCurve3(points.map(({ x, z }) => new Vector3(x, 0, z)));
  const stepCount = Math.round(curve.getLength() / PIXEL_SIZE);
  curve.arcLengthDivisions = 3 * stepCount;
  curve.updateArcLengths();
  for (const { x, z } of curve.getSpacedPoints(stepCount))
    markCircle(groundImage, channel, x, z, pathWidth / 2);
}

/** Adds the soft shade of a tree; where trees stand close together, it gets darker. */
export function addShade(
  { pixels, width, height, x0, z0 }: GroundImage,
  x: number,
  z: number,
  radius: number,
): void {
  const centreX = (x - x0) / PIXEL_SIZE - 0.5;
  const centreZ = (z - z0) / PIXEL_SIZE - 0.5;
  const reach = radius / PIXEL_SIZE;
  for (
    let j = Math.max(0, Math.ceil(centreZ - reach));
    j <= Math.min(height - 1, centreZ + reach);
    j++
  ) {
    for (
      let i = Math.max(0, Math.ceil(centreX - reach));
      i <= Math.min(width - 1, centreX + reach);
      i++
    ) {
      const index = (j * width + i) * 4 + SHADE_CHANNEL;
      const shade = 1 - ((i - centreX) ** 2 + (j - centreZ) ** 2) / reach ** 2;
      if (shade > 0) pixels[index] = Math.min(255, (pixels[index] as number) + 110 * shade);
    }
  }
}

/**
 * Returns how far a point lies inside a trail, brook or yard, in metres; negative outside. At most
 * `MAX_BORDER_DISTANCE` either way.
 */
export function borderDistanceAt(
  { pixels, width, height, x0, z0 }: GroundImage,
  channel: number,
  { x, z }: Pos,
): number {
  const i = clamp(Math.round((x - x0) / PIXEL_SIZE - 0.5), 0, width - 1);
  const j = clamp(Math.round((z - z0) / PIXEL_SIZE - 0.5), 0, height - 1);
  return ((pixels[(j * width + i) * 4 + channel] ?? 0) / 255 - 0.5) * 2 * MAX_BORDER_DISTANCE;
}

export function createTexture({ pixels, width, height }: GroundImage): DataTexture {
  const texture = new DataTexture(pixels, width, height, RGBAFormat);
  texture.magFilter = texture.minFilter = LinearFilter;
  texture.needsUpdate = true;
  return texture;
}

/** Scale and offset with which the shader converts map coordinates into texture coordinates. */
export const textureTransform = ({ width, height, x0, z0 }: GroundImage) =>
  [
    1 / (width * PIXEL_SIZE),
    1 / (height * PIXEL_SIZE),
    -x0 / (width * PIXEL_SIZE),
    -z0 / (height * PIXEL_SIZE),
  ] as const;
/** Factor with which the shader converts the texture's colours into metres. */
export const COLOUR_TO_METRES = (2 * MAX_BORDER_DISTANCE).toFixed(1);
