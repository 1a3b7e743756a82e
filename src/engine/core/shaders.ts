/**
 * Returns a shader's source with one piece replaced. Throws an error if it doesn't contain that piece: then three has
 * changed, and nobody would notice that the effect is missing.
 */
export function patchShader(shader: string, piece: string | RegExp, by: string): string {
  const now = shader.replace(piece, by);
  if (now === shader) throw new Error(`This shader has no "${piece}" to exchange.`);
  return now;
}
