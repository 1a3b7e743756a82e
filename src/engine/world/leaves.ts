import { type MeshStandardMaterial, Vector4 } from 'three';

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
}`;

/** Opens leaves where they would hide the farmer. A copy of the material has to be opened again. */
export function openLeaves(leaves: MeshStandardMaterial): void {
  leaves.onBeforeCompile = (shader) => {
    shader.uniforms.seenThrough = seenThrough;
    shader.fragmentShader = shader.fragmentShader.replace(
      'void main() {',
      `${HOLE}\nvoid main() {\nif (inTheWay(vViewPosition)) discard;`,
    );
  };
}
