import { LinearSRGBColorSpace, WebGLRenderer } from 'three';

// A second renderer, for icons, portraits and the models in panels. They all share it, because browsers allow only a
// few WebGL contexts and drop the oldest first: the game's own.

let renderer: WebGLRenderer | null = null;
let borrowerCount = 0;

/** Returns the renderer, or null if the device allows no second one. Call `returnRenderer` when done. */
export function borrowRenderer(): WebGLRenderer | null {
  if (renderer?.getContext().isContextLost()) releaseContext();
  try {
    renderer ??= new WebGLRenderer({ alpha: true, antialias: true, preserveDrawingBuffer: true });
  } catch {
    return null;
  }
  borrowerCount++;
  renderer.debug.checkShaderErrors = import.meta.env.DEV;
  renderer.outputColorSpace = LinearSRGBColorSpace;
  renderer.setPixelRatio(1);
  renderer.setClearColor(0x000000, 0);
  return renderer;
}

/** Sets the canvas size in pixels, if it has changed: resizing is expensive. */
export function sizeRenderer(width: number, height: number): void {
  if (renderer && (renderer.domElement.width !== width || renderer.domElement.height !== height))
    renderer.setSize(width, height, false);
}

/** Gives the renderer back. When nobody uses it any more, its WebGL context is released. */
export function returnRenderer(): void {
  borrowerCount = Math.max(0, borrowerCount - 1);
  if (!borrowerCount) releaseContext();
}

function releaseContext() {
  renderer?.dispose();
  renderer?.forceContextLoss();
  renderer = null;
}
