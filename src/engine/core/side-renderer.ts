import { LinearSRGBColorSpace, WebGLRenderer } from 'three';

// A second renderer, for icons, portraits and the models in panels. They all share it, because browsers allow only a
// few WebGL contexts and drop the oldest first: the game's own.

let side: WebGLRenderer | null = null;
let users = 0;

/** Returns the renderer, or null if the device allows no second one. Call `returnRenderer` when done. */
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

/** Sets the canvas size in pixels, if it has changed: resizing is expensive. */
export function sizeRenderer(w: number, h: number): void {
  if (side && (side.domElement.width !== w || side.domElement.height !== h))
    side.setSize(w, h, false);
}

/** Gives the renderer back. When nobody uses it any more, its WebGL context is released. */
export function returnRenderer(): void {
  users = Math.max(0, users - 1);
  if (!users) drop();
}

function drop() {
  side?.dispose();
  side?.forceContextLoss();
  side = null;
}
