import { LinearSRGBColorSpace, WebGLRenderer } from 'three';

// A second renderer, for icons, portraits and the models in panels. They all share it, because browsers allow only a
// few WebGL contexts and drop the oldest first: the game's own.

let sideRenderer: WebGLRenderer | null = null;
let borrowerCount = 0;

/** Returns the renderer, or null if the device allows no second one. Call `returnRenderer` when done. */
export function borrowRenderer(): WebGLRenderer | null {
  if (sideRenderer?.getContext().isContextLost()) releaseContext();
  try {
    sideRenderer ??= new WebGLRenderer({
      alpha: true,
      antialias: true,
      preserveDrawingBuffer: true,
    });
  } catch {
    return null;
  }
  borrowerCount++;
  sideRenderer.debug.checkShaderErrors = import.meta.env.DEV;
  sideRenderer.outputColorSpace = LinearSRGBColorSpace;
  sideRenderer.setPixelRatio(1);
  sideRenderer.setClearColor(0x000000, 0);
  return sideRenderer;
}

/** Sets the canvas size in pixels, if it has changed: resizing is expensive. */
export function resizeBorrowedRenderer(width: number, height: number): void {
  if (
    sideRenderer &&
    (sideRenderer.domElement.width !== width || sideRenderer.domElement.height !== height)
  )
    sideRenderer.setSize(width, height, false);
}

/** Gives the renderer back. When nobody uses it any more, its WebGL context is released. */
export function returnRenderer(): void {
  borrowerCount = Math.max(0, borrowerCount - 1);
  if (!borrowerCount) releaseContext();
}

function releaseContext() {
  sideRenderer?.dispose();
  sideRenderer?.forceContextLoss();
  sideRenderer = null;
}
