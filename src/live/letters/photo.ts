/** Longest side in pixels and quality of each try, until the picture is short enough. */
const TRIES = [
  [1280, 0.78],
  [1024, 0.7],
  [800, 0.62],
] as const;
/** Letters that its address may have. */
const MOST = 750 * 1024;

export class BadPhoto extends Error {}

/** Makes a chosen picture small enough to send, as the address of a JPEG. */
export async function sugEscolheFoto(file: File): Promise<string> {
  if (!file.type.startsWith('image/')) throw new BadPhoto('Escolha uma imagem (foto ou print).');
  const image = await createImageBitmap(file).catch(() => {
    throw new BadPhoto('Não consegui abrir essa imagem. Tente outra.');
  });
  const { width, height } = image;
  for (const [side, quality] of TRIES) {
    const scale = Math.min(1, side / Math.max(width, height));
    const canvas = document.createElement('canvas');
    canvas.width = Math.max(1, Math.round(width * scale));
    canvas.height = Math.max(1, Math.round(height * scale));
    const draw = canvas.getContext('2d');
    if (!draw) break;
    draw.fillStyle = '#fff'; // a JPEG knows no transparency
    draw.fillRect(0, 0, canvas.width, canvas.height);
    draw.drawImage(image, 0, 0, canvas.width, canvas.height);
    const made = canvas.toDataURL('image/jpeg', quality);
    if (made.length < MOST) return made;
  }
  throw new BadPhoto('Essa imagem é grande demais. Tente outra.');
}
