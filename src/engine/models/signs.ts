import type { CanvasTexture, MeshStandardMaterialParameters, Texture } from 'three';
import { paintTexture } from '../core/textures';
import { smooth } from './palette';

/** Returns a texture that shows a sign with its text; the size is in pixels. */
export function signTexture(
  text: string,
  width: number,
  height: number,
  backgroundColour: string,
  textColour: string,
) {
  const sign: CanvasTexture = paintTexture(width, height, (context) => {
    context.fillStyle = backgroundColour;
    context.fillRect(0, 0, width, height);
    const drawText = () => {
      context.strokeStyle = 'rgba(0, 0, 0, .25)';
      context.lineWidth = 6;
      context.strokeRect(3, 3, width - 6, height - 6);
      context.fillStyle = textColour;
      context.font = font;
      context.textAlign = 'center';
      context.textBaseline = 'middle';
      context.fillText(text, width / 2, height / 2 + 2, 0.93 * width); // long texts are squeezed
      sign.needsUpdate = true;
    };
    const font = `800 ${Math.round(0.56 * height)}px Fredoka, "Baloo 2", "Trebuchet MS", sans-serif`;
    // the text is drawn once the page's font is loaded; until then the sign is blank
    document.fonts.load(font, text).then(drawText, drawText);
  });
  return sign;
}

/** Creates a material that shows a texture. */
export const texMat = (map: Texture, extra?: MeshStandardMaterialParameters) =>
  smooth(0xffffff, { map, roughness: 0.8, ...extra });

/**
 * Creates the material of a sign with its text. It glows a little, because an upright sign is in shade when the sun is
 * high.
 */
export function signMat(
  text: string,
  width: number,
  height: number,
  backgroundColour: string,
  textColour: string,
) {
  const map = signTexture(text, width, height, backgroundColour, textColour);
  return texMat(map, { emissive: 0xffffff, emissiveMap: map, emissiveIntensity: 0.4 });
}
