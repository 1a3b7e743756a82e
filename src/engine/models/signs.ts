import type { CanvasTexture, MeshStandardMaterialParameters, Texture } from 'three';
import { paintTexture } from '../core/textures';
import { smooth } from './palette';

/** Returns a texture of w × h pixels that shows a sign with its text. */
export function signTexture(text: string, w: number, h: number, bg: string, fg: string) {
  const sign: CanvasTexture = paintTexture(w, h, (context) => {
    context.fillStyle = bg;
    context.fillRect(0, 0, w, h);
    const write = () => {
      context.strokeStyle = 'rgba(0, 0, 0, .25)';
      context.lineWidth = 6;
      context.strokeRect(3, 3, w - 6, h - 6);
      context.fillStyle = fg;
      context.font = font;
      context.textAlign = 'center';
      context.textBaseline = 'middle';
      context.fillText(text, w / 2, h / 2 + 2, 0.93 * w); // long texts are squeezed
      sign.needsUpdate = true;
    };
    const font = `800 ${Math.round(0.56 * h)}px Fredoka, "Baloo 2", "Trebuchet MS", sans-serif`;
    // the text is drawn once the page's font is loaded; until then the sign is blank
    document.fonts.load(font, text).then(write, write);
  });
  return sign;
}

/** A new material that shows a texture. */
export const texMat = (map: Texture, extra?: MeshStandardMaterialParameters) =>
  smooth(0xffffff, { map, roughness: 0.8, ...extra });

/**
 * Creates the material of a sign with its text. It glows a little, because an upright sign is in shade when the sun is
 * high.
 */
export function signMat(text: string, w: number, h: number, bg: string, fg: string) {
  const map = signTexture(text, w, h, bg, fg);
  return texMat(map, { emissive: 0xffffff, emissiveMap: map, emissiveIntensity: 0.4 });
}
