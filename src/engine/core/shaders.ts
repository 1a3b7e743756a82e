/**
 * A shader with a piece of its text exchanged. Where the piece isn't, the 3D library has changed, and
 * what was meant would be missing from the picture without a word: that is an error.
 */
export function patched(shader: string, piece: string | RegExp, by: string): string {
  const now = shader.replace(piece, by);
  if (now === shader) throw new Error(`This shader has no "${piece}" to exchange.`);
  return now;
}
