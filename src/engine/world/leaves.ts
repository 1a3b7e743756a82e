import { type MeshStandardMaterial, Vector4, type WebGLProgramParametersWithUniforms } from 'three';

/** Who must be seen whatever grows before him: his middle, and the radius of the view in metres. */
export const seenThrough = { value: new Vector4() };

const HOLE = `
uniform vec4 seenThrough;

/** The leaf stands between the camera and the farmer; towards the hole's rim only some do. */
bool inTheWay(vec3 leaf) {
  vec3 farmer = -(viewMatrix * vec4(seenThrough.xyz, 1.0)).xyz;
  float share = dot(leaf, farmer) / dot(farmer, farmer);
  float aside = length(leaf / share - farmer);
  float grain = fract(52.98 * fract(dot(gl_FragCoord.xy, vec2(0.0671, 0.00584))));
  return share < 0.95 && aside < seenThrough.w * (0.75 + 0.5 * grain);
}

/** It is higher than anybody with a hat, and not the farmer himself. */
bool isTall(vec3 at) {
  vec3 place = cameraPosition - at * mat3(viewMatrix);
  return place.y > 2.4 && distance(place.xz, seenThrough.xz) > 0.9;
}`;

/** Opens what a shader draws where it would hide the farmer: all of it, or only what is tall. */
export function openFor(shader: WebGLProgramParametersWithUniforms, tallOnly = false): void {
  shader.uniforms.seenThrough = seenThrough;
  const tall = tallOnly ? 'isTall(vViewPosition) && ' : '';
  shader.fragmentShader = shader.fragmentShader.replace(
    'void main() {',
    `${HOLE}\nvoid main() {\nif (${tall}inTheWay(vViewPosition)) discard;`,
  );
}

/** Opens leaves where they would hide the farmer. A copy of the material has to be opened again. */
export function openLeaves(leaves: MeshStandardMaterial): void {
  leaves.onBeforeCompile = (shader) => openFor(shader);
}
