const OUTLINE_COLOR = '#3d2210';

/** A rendered icon that still has to be cropped and outlined. */
export interface Finish {
  /** its pixels as WebGL returns them: the bottom row first, colours multiplied by their opacity */
  dots: Uint8Array;
  /** width and height in pixels, as rendered */
  size: number;
  /** width and height of the finished icon */
  S: number;
  /** scales the visible part to the size of the icon */
  crop: boolean;
  outline: boolean;
}

/** Returns the image address of the finished icon. */
export function finish({ dots, size, S, crop, outline }: Finish): string {
  const photo = getCanvas('photo', size);
  const image = photo.createImageData(size, size);
  const part = copyPixels(dots, image);
  photo.putImageData(image, 0, 0);
  const picture =
    crop && part ? iconAcaba(photo.canvas, part, S, outline) : scaleDown(photo.canvas, S);
  return picture.toDataURL();
}

interface VisiblePart {
  x: number;
  y: number;
  w: number;
  h: number;
}

/** Copies the rendered pixels into an image. Returns the part that isn't empty, if there is one. */
function copyPixels(from: Uint8Array, { data, width, height }: ImageData): VisiblePart | undefined {
  let x0 = width;
  let y0 = height;
  let x1 = -1;
  let y1 = -1;
  for (let y = 0; y < height; y++) {
    let i = 4 * width * (height - 1 - y);
    let o = 4 * width * y;
    for (let x = 0; x < width; x++, i += 4, o += 4) {
      const alpha = from[i + 3] ?? 0;
      if (!alpha) continue;
      const k = 255 / alpha;
      data[o] = k * (from[i] ?? 0);
      data[o + 1] = k * (from[i + 1] ?? 0);
      data[o + 2] = k * (from[i + 2] ?? 0);
      data[o + 3] = alpha;
      if (alpha <= 20) continue;
      if (x < x0) x0 = x;
      if (x > x1) x1 = x;
      if (y < y0) y0 = y;
      y1 = y;
    }
  }
  return x1 < 0 ? undefined : { x: x0, y: y0, w: x1 - x0 + 1, h: y1 - y0 + 1 };
}

/** Canvases in main memory, where reading pixels back is cheap. */
const surfaces = new Map<string, CanvasRenderingContext2D>();
function getCanvas(name: string, S: number): CanvasRenderingContext2D {
  let pen = surfaces.get(name);
  if (!pen) {
    const made = document.createElement('canvas').getContext('2d', { willReadFrequently: true });
    if (!made) throw new Error('no 2D drawing surface for the icons');
    pen = made;
    surfaces.set(name, pen);
  }
  if (pen.canvas.width !== S) pen.canvas.width = pen.canvas.height = S;
  pen.globalCompositeOperation = 'source-over';
  pen.clearRect(0, 0, S, S);
  return pen;
}

function scaleDown(photo: HTMLCanvasElement, S: number): HTMLCanvasElement {
  const item = getCanvas('item', S);
  item.imageSmoothingQuality = 'high';
  item.drawImage(photo, 0, 0, S, S);
  return item.canvas;
}

/** Crops an icon to its visible part, scales that to S × S pixels and draws a dark outline around it. */
function iconAcaba(photo: HTMLCanvasElement, part: VisiblePart, S: number, outline: boolean) {
  const line = outline ? Math.round(0.036 * S) : 0;
  const room = S - 2 * (line + 2);
  const k = Math.min(room / part.w, room / part.h, (1.6 * S) / photo.width);
  const item = getCanvas('item', S);
  item.imageSmoothingQuality = 'high';
  const w = part.w * k;
  const h = part.h * k;
  item.drawImage(photo, part.x, part.y, part.w, part.h, (S - w) / 2, (S - h) / 2, w, h);
  if (!outline) return item.canvas;

  const out = getCanvas('out', S);
  for (let i = 0; i < 14; i++) {
    const a = (i * 6.2832) / 14;
    out.drawImage(item.canvas, line * Math.cos(a), line * Math.sin(a));
  }
  out.globalCompositeOperation = 'source-in';
  out.fillStyle = OUTLINE_COLOR;
  out.fillRect(0, 0, S, S);
  out.globalCompositeOperation = 'source-over';
  out.drawImage(item.canvas, 0, 0);
  return out.canvas;
}
