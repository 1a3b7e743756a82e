/**
 * Returns a shader's source with one piece of code replaced. Throws an error if the shader doesn't contain that piece:
 * otherwise nobody would notice that an update of three.js has disabled the effect.
 */
export function patchShader(shader: string, oldCode: string | RegExp, newCode: string): string {
  const patched = shader.replace(oldCode, newCode);
  if (patched === shader) throw new Error(`This shader has no "${oldCode}" to exchange.`);
  return patched;
}
