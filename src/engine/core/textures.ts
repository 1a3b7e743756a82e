import { CanvasTexture } from 'three';

/** Creates a texture with that size in pixels, drawn by `paint`. The caller has to dispose of it. */
export function paintTexture(
  width: number,
  height: number,
  paint: (context: CanvasRenderingContext2D) => void,
): CanvasTexture {
  const canvas = document.createElement('canvas');
  canvas.width = width;
  canvas.height = height;
  const context = canvas.getContext('2d');
  if (context) paint(context);
  const texture = new CanvasTexture(canvas);
  texture.anisotropy = 4;
  return texture;
}
