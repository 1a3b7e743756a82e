/** Longest side in pixels and JPEG quality of each attempt to make a photo small enough. */
const SHRINK_ATTEMPTS = [
  [1280, 0.78],
  [1024, 0.7],
  [800, 0.62],
] as const;
/** Maximum length of the data URL, in characters. */
const MAX_PHOTO_URL_LENGTH = 750 * 1024;

/** Thrown if a chosen file can't be used as a photo. Its message is shown to the player. */
export class BadPhotoError extends Error {}

/** Shrinks a chosen photo for the upload, and returns it as the data URL of a JPEG. */
export async function sugEscolheFoto(file: File): Promise<string> {
  if (!file.type.startsWith('image/'))
    throw new BadPhotoError('Escolha uma imagem (foto ou print).');
  const image = await createImageBitmap(file).catch(() => {
    throw new BadPhotoError('Não consegui abrir essa imagem. Tente outra.');
  });
  const { width, height } = image;
  for (const [maxSide, quality] of SHRINK_ATTEMPTS) {
    const scale = Math.min(1, maxSide / Math.max(width, height));
    const canvas = document.createElement('canvas');
    canvas.width = Math.max(1, Math.round(width * scale));
    canvas.height = Math.max(1, Math.round(height * scale));
    const context = canvas.getContext('2d');
    if (!context) break;
    context.fillStyle = '#fff'; // JPEG has no transparency
    context.fillRect(0, 0, canvas.width, canvas.height);
    context.drawImage(image, 0, 0, canvas.width, canvas.height);
    const dataUrl = canvas.toDataURL('image/jpeg', quality);
    if (dataUrl.length < MAX_PHOTO_URL_LENGTH) return dataUrl;
  }
  throw new BadPhotoError('Essa imagem é grande demais. Tente outra.');
}
