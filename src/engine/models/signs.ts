import '../core/colours';
import {
  CanvasTexture,
  MeshStandardMaterial,
  type MeshStandardMaterialParameters,
  type Texture,
} from 'three';

/** A painted wooden sign, w × h pixels. */
export function signTexture(text: string, w: number, h: number, bg: string, fg: string) {
  const canvas = document.createElement('canvas');
  canvas.width = w;
  canvas.height = h;
  const font = `800 ${Math.round(0.56 * h)}px Fredoka, "Baloo 2", "Trebuchet MS", sans-serif`;
  const texture = new CanvasTexture(canvas);
  texture.anisotropy = 4;

  const c = canvas.getContext('2d');
  if (!c) return texture;
  c.fillStyle = bg;
  c.fillRect(0, 0, w, h);
  const paint = () => {
    c.fillStyle = bg;
    c.fillRect(0, 0, w, h);
    c.strokeStyle = 'rgba(0, 0, 0, .25)';
    c.lineWidth = 6;
    c.strokeRect(3, 3, w - 6, h - 6);
    c.fillStyle = fg;
    c.font = font;
    c.textAlign = 'center';
    c.textBaseline = 'middle';
    c.fillText(text, w / 2, h / 2 + 2);
    texture.needsUpdate = true;
  };
  // the words come with the page's fonts, which the first picture doesn't wait for
  document.fonts.load(font, text).then(paint, paint);
  return texture;
}

/** A new material that shows a texture. */
export const texMat = (map: Texture, extra?: MeshStandardMaterialParameters) =>
  new MeshStandardMaterial({ map, roughness: 0.8, ...extra });
