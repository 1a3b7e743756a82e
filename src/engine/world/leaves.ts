import { type MeshStandardMaterial, Vector4, type WebGLProgramParametersWithUniforms } from 'three';

/** Who must be seen whatever grows before him: his middle, and the radius of the view in metres. */
export const seenThrough = { value: new Vector4() };

const HOLE = `
uniform vec4 seenThrough;

/** The leaf stands between the camera and the farmer; towards the hole's rim only some do. */
bool inTheWay(vec3 leaf, float before) {
  vec3 farmer = -(viewMatrix * vec4(seenThrough.xyz, 1.0)).xyz;
  float share = dot(leaf, farmer) / dot(farmer, farmer);
  float aside = length(leaf / share - farmer);
  float grain = fract(52.98 * fract(dot(gl_FragCoord.xy, vec2(0.0671, 0.00584))));
  return share < before && aside < seenThrough.w * (0.75 + 0.5 * grain);
}`;

/** Opens whatever a shader draws where it would hide the farmer, from so many metres above the ground on,
 * and up to that share of the way to him. */
export function openFor(
  shader: WebGLProgramParametersWithUniforms,
  above = -100,
  before = 0.95,
): void {
  shader.uniforms.seenThrough = seenThrough;
  shader.fragmentShader = shader.fragmentShader.replace(
    'void main() {',
    `${HOLE}
void main() {
if (cameraPosition.y - dot(viewMatrix[1].xyz, vViewPosition) > ${above.toFixed(1)} && inTheWay(vViewPosition, ${before})) discard;`,
  );
}

/** Opens leaves where they would hide the farmer. A copy of the material has to be opened again. */
export function openLeaves(leaves: MeshStandardMaterial): void {
  leaves.onBeforeCompile = (shader) => openFor(shader);
}
