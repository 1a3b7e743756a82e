const INK = '#3d2210';

/** A photograph to be finished. */
export interface Finish {
  photo: ImageBitmap;
  /** pixels along each side of the picture */
  S: number;
  /** brings what is on the photograph to the size of the picture */
  crop: boolean;
  outline: boolean;
}

/** Makes a photograph an image address. */
export async function finish({ photo, S, crop, outline }: Finish): Promise<string> {
  const picture = (crop && iconAcaba(photo, S, outline)) || reduced(photo, S);
  photo.close();
  const file = await picture.convertToBlob();
  const reader = new FileReader();
  reader.readAsDataURL(file);
  await new Promise((read) => reader.addEventListener('loadend', read));
  return String(reader.result);
}

/** Drawing surfaces in ordinary memory, where reading pixels back is cheap. */
const surfaces = new Map<string, OffscreenCanvasRenderingContext2D>();
function surface(name: string, S: number): OffscreenCanvasRenderingContext2D {
  let pen = surfaces.get(name);
  if (!pen) {
    const made = new OffscreenCanvas(S, S).getContext('2d', { willReadFrequently: true });
    if (!made) throw new Error('no 2D drawing surface for the icons');
    pen = made;
    surfaces.set(name, pen);
  }
  if (pen.canvas.width !== S) pen.canvas.width = pen.canvas.height = S;
  pen.globalCompositeOperation = 'source-over';
  pen.clearRect(0, 0, S, S);
  return pen;
}

function reduced(photo: ImageBitmap, S: number): OffscreenCanvas {
  const out = surface('out', S);
  out.imageSmoothingQuality = 'high';
  out.drawImage(photo, 0, 0, S, S);
  return out.canvas;
}

/** The part of the picture that holds anything, or null. */
function contents(pen: OffscreenCanvasRenderingContext2D, S: number) {
  const { data } = pen.getImageData(0, 0, S, S);
  let x0 = S;
  let y0 = S;
  let x1 = -1;
  let y1 = -1;
  for (let y = 0; y < S; y++) {
    for (let x = 0; x < S; x++) {
      if ((data[(y * S + x) * 4 + 3] ?? 0) <= 20) continue;
      x0 = Math.min(x0, x);
      x1 = Math.max(x1, x);
      y0 = Math.min(y0, y);
      y1 = y;
    }
  }
  return x1 < 0 ? null : { x: x0, y: y0, w: x1 - x0 + 1, h: y1 - y0 + 1 };
}

/**
 * Crops a photograph to what is on it, brings that to S × S pixels and puts a dark outline
 * around it. Nothing when there is nothing to see.
 */
function iconAcaba(photo: ImageBitmap, S: number, outline: boolean): OffscreenCanvas | undefined {
  const whole = surface('photo', photo.width);
  whole.drawImage(photo, 0, 0);
  const part = contents(whole, photo.width);
  if (!part) return undefined;

  const line = outline ? Math.round(0.036 * S) : 0;
  const room = S - 2 * (line + 2);
  const k = Math.min(room / part.w, room / part.h, (1.6 * S) / photo.width);
  const item = surface('item', S);
  item.imageSmoothingQuality = 'high';
  const w = part.w * k;
  const h = part.h * k;
  item.drawImage(whole.canvas, part.x, part.y, part.w, part.h, (S - w) / 2, (S - h) / 2, w, h);
  if (!outline) return item.canvas;

  const out = surface('out', S);
  for (let i = 0; i < 14; i++) {
    const a = (i * 6.2832) / 14;
    out.drawImage(item.canvas, line * Math.cos(a), line * Math.sin(a));
  }
  out.globalCompositeOperation = 'source-in';
  out.fillStyle = INK;
  out.fillRect(0, 0, S, S);
  out.globalCompositeOperation = 'source-over';
  out.drawImage(item.canvas, 0, 0);
  return out.canvas;
}
