import { CanvasTexture } from 'three';

/** Creates a texture of w × h pixels that `paint` draws. The caller has to dispose of it. */
export function paintTexture(
  w: number,
  h: number,
  paint: (pen: CanvasRenderingContext2D) => void,
): CanvasTexture {
  const canvas = document.createElement('canvas');
  canvas.width = w;
  canvas.height = h;
  const pen = canvas.getContext('2d');
  if (pen) paint(pen);
  const texture = new CanvasTexture(canvas);
  texture.anisotropy = 4;
  return texture;
}
