import { DirectionalLight, HemisphereLight, PerspectiveCamera, Scene } from 'three';
import { lightIntensity } from '../../engine/core/colours';
import {
  borrowRenderer,
  resizeBorrowedRenderer,
  returnRenderer,
} from '../../engine/core/side-renderer';
import { buildFarmer } from '../../engine/models/farmer';
import type { Look } from '../../engine/models/look';

/** Cached portraits as data URLs, keyed by their look as JSON, oldest first. */
export const portraitMem = new Map<string, string>();
/** Maximum number of cached portraits. */
const MAX_PORTRAITS = 60;
/** Width and height of a portrait, in pixels. */
const PORTRAIT_SIZE = 192;

/** Returns the portrait of a look as a data URL, or null if it can't be drawn. */
export function portraitURL(look?: Partial<Look>): string | null {
  const key = JSON.stringify(look ?? {});
  const cached = portraitMem.get(key);
  if (cached) return cached;
  const dataUrl = drawPortrait(look);
  if (!dataUrl) return null;
  for (const oldest of portraitMem.keys()) {
    if (portraitMem.size < MAX_PORTRAITS) break;
    portraitMem.delete(oldest);
  }
  portraitMem.set(key, dataUrl);
  return dataUrl;
}

/** Draws a portrait without using the cache. Returns its data URL, or null if it can't be drawn. */
export function drawPortrait(look?: Partial<Look>, type = 'image/png'): string | null {
  const renderer = borrowRenderer();
  if (!renderer) return null;
  try {
    resizeBorrowedRenderer(PORTRAIT_SIZE, PORTRAIT_SIZE);
    const scene = new Scene();
    const mainLight = new DirectionalLight(0xffffff, lightIntensity(0.5));
    mainLight.position.set(2, 3, 4);
    const { root: farmer } = buildFarmer(look, { tools: false });
    farmer.rotation.y = 0.18;
    scene.add(new HemisphereLight(0xfff4e0, 0x6a5a4a, lightIntensity(0.74)), mainLight, farmer);
    const camera = new PerspectiveCamera(30, 1, 0.1, 20);
    camera.position.set(0.25, 1.96, 2.25);
    camera.lookAt(0, 1.78, 0);
    renderer.render(scene, camera);
    return renderer.domElement.toDataURL(type, 0.9);
  } catch (error) {
    console.error('O retrato não foi desenhado', error);
    return null;
  } finally {
    returnRenderer();
  }
}
