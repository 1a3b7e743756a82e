import { LinearSRGBColorSpace, WebGLRenderer } from 'three';

// Devices keep few drawing contexts and drop the oldest first, which is the game's: beside it there
// is never more than this one, for icons, portraits and whatever turns in a window.

let side: WebGLRenderer | null = null;
let users = 0;

/** Lends the renderer; null where there can be no second one. Each loan ends with `returnRenderer`. */
export function borrowRenderer(): WebGLRenderer | null {
  if (side?.getContext().isContextLost()) drop();
  try {
    side ??= new WebGLRenderer({ alpha: true, antialias: true, preserveDrawingBuffer: true });
  } catch {
    return null;
  }
  users++;
  side.debug.checkShaderErrors = import.meta.env.DEV;
  side.outputColorSpace = LinearSRGBColorSpace;
  side.setPixelRatio(1);
  side.setClearColor(0x000000, 0);
  return side;
}

/** Gives its picture a size in pixels; a new one costs the device a new surface. */
export function sizeRenderer(w: number, h: number): void {
  if (side && (side.domElement.width !== w || side.domElement.height !== h))
    side.setSize(w, h, false);
}

/** Ends one loan; after the last one the context is given back to the device. */
export function returnRenderer(): void {
  users = Math.max(0, users - 1);
  if (!users) drop();
}

function drop() {
  side?.dispose();
  side?.forceContextLoss();
  side = null;
}
