const OUTLINE_COLOR = '#3d2210';

/** A rendered icon that still has to be cropped and outlined. */
export interface RenderedIcon {
  /** its pixels as WebGL returns them: the bottom row first, colours multiplied by their opacity */
  pixels: Uint8Array;
  /** width and height in pixels, as rendered */
  renderSize: number;
  /** width and height of the finished icon */
  iconSize: number;
  /** crop the icon to its visible part, and scale that to the icon's size */
  shouldCrop: boolean;
  shouldOutline: boolean;
}

/** Scales a rendered icon to its final size, crops and outlines it if wanted, and returns it as a data URL. */
export function finishIcon({
  pixels,
  renderSize,
  iconSize,
  shouldCrop,
  shouldOutline,
}: RenderedIcon): string {
  const renderContext = getCanvasContext('photo', renderSize);
  const image = renderContext.createImageData(renderSize, renderSize);
  const visiblePart = copyVisiblePixels(pixels, image);
  renderContext.putImageData(image, 0, 0);
  const finished =
    shouldCrop && visiblePart
      ? iconAcaba(renderContext.canvas, visiblePart, iconSize, shouldOutline)
      : scaleDown(renderContext.canvas, iconSize);
  return finished.toDataURL();
}

interface VisiblePart {
  x: number;
  y: number;
  width: number;
  height: number;
}

/** Copies the rendered pixels into an image. Returns the part that isn't empty, if there is one. */
function copyVisiblePixels(
  source: Uint8Array,
  { data, width, height }: ImageData,
): VisiblePart | undefined {
  let minX = width;
  let minY = height;
  let maxX = -1;
  let maxY = -1;
  for (let y = 0; y < height; y++) {
    let sourceIndex = 4 * width * (height - 1 - y);
    let targetIndex = 4 * width * y;
    for (let x = 0; x < width; x++, sourceIndex += 4, targetIndex += 4) {
      const alpha = source[sourceIndex + 3] ?? 0;
      if (!alpha) continue;
      const alphaFactor = 255 / alpha;
      data[targetIndex] = alphaFactor * (source[sourceIndex] ?? 0);
      data[targetIndex + 1] = alphaFactor * (source[sourceIndex + 1] ?? 0);
      data[targetIndex + 2] = alphaFactor * (source[sourceIndex + 2] ?? 0);
      data[targetIndex + 3] = alpha;
      if (alpha <= 20) continue;
      if (x < minX) minX = x;
      if (x > maxX) maxX = x;
      if (y < minY) minY = y;
      maxY = y;
    }
  }
  return maxX < 0
    ? undefined
    : { x: minX, y: minY, width: maxX - minX + 1, height: maxY - minY + 1 };
}

/** Canvases in main memory, where reading pixels back is cheap. */
const canvasContexts = new Map<string, CanvasRenderingContext2D>();
function getCanvasContext(name: string, size: number): CanvasRenderingContext2D {
  let context = canvasContexts.get(name);
  if (!context) {
    const newContext = document
      .createElement('canvas')
      .getContext('2d', { willReadFrequently: true });
    if (!newContext) throw new Error('no 2D drawing surface for the icons');
    context = newContext;
    canvasContexts.set(name, context);
  }
  if (context.canvas.width !== size) context.canvas.width = context.canvas.height = size;
  context.globalCompositeOperation = 'source-over';
  context.clearRect(0, 0, size, size);
  return context;
}

function scaleDown(rendered: HTMLCanvasElement, iconSize: number): HTMLCanvasElement {
  const iconContext = getCanvasContext('item', iconSize);
  iconContext.imageSmoothingQuality = 'high';
  iconContext.drawImage(rendered, 0, 0, iconSize, iconSize);
  return iconContext.canvas;
}

/** Crops an icon to its visible part, scales that to the icon's size, and draws a dark outline around it. */
function iconAcaba(
  rendered: HTMLCanvasElement,
  visiblePart: VisiblePart,
  iconSize: number,
  shouldOutline: boolean,
) {
  const lineWidth = shouldOutline ? Math.round(0.036 * iconSize) : 0;
  const availableSize = iconSize - 2 * (lineWidth + 2);
  const scale = Math.min(
    availableSize / visiblePart.width,
    availableSize / visiblePart.height,
    (1.6 * iconSize) / rendered.width,
  );
  const iconContext = getCanvasContext('item', iconSize);
  iconContext.imageSmoothingQuality = 'high';
  const width = visiblePart.width * scale;
  const height = visiblePart.height * scale;
  iconContext.drawImage(
    rendered,
    visiblePart.x,
    visiblePart.y,
    visiblePart.width,
    visiblePart.height,
    (iconSize - width) / 2,
    (iconSize - height) / 2,
    width,
    height,
  );
  if (!shouldOutline) return iconContext.canvas;

  const outlineContext = getCanvasContext('out', iconSize);
  for (let i = 0; i < 14; i++) {
    const angle = (i * 6.2832) / 14;
    outlineContext.drawImage(
      iconContext.canvas,
      lineWidth * Math.cos(angle),
      lineWidth * Math.sin(angle),
    );
  }
  outlineContext.globalCompositeOperation = 'source-in';
  outlineContext.fillStyle = OUTLINE_COLOR;
  outlineContext.fillRect(0, 0, iconSize, iconSize);
  outlineContext.globalCompositeOperation = 'source-over';
  outlineContext.drawImage(iconContext.canvas, 0, 0);
  return outlineContext.canvas;
}
