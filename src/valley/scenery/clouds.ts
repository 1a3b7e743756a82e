import {
  Color,
  type Group,
  InstancedBufferAttribute,
  InstancedBufferGeometry,
  Mesh,
  PlaneGeometry,
  ShaderMaterial,
} from 'three';
import type { Point3D } from '../../engine/core/points';
import { motionClockUniform } from '../../engine/world/surface-shader';

/** A point from which puffs of smoke or mist rise. */
export interface PuffSource extends Point3D {
  /** How wide the puffs grow, in metres. */
  puffWidth: number;
  /** How high the puffs rise, in metres. */
  riseHeight: number;
  /** The higher the density, the less transparent the puffs. */
  density: number;
}

const PUFFS_PER_SOURCE = 7;

const VERTEX_SHADER = `
attribute vec4 home; // start point, and phase in w
attribute vec3 kind; // width, height of the rise, density
uniform float clock, pace; // 'clock' is the time in seconds, 'pace' how many times per second a puff rises
varying vec2 vAt; // position within the puff, -1 to 1
varying float vThick; // opacity of the puff

void main() {
  float way = fract(clock * pace + home.w); // 0 when the puff appears, 1 when it disappears
  // the wind bends the column of puffs more the higher it rises
  float bend = way * way;
  // position of the puff ('at'), and the same as seen from the camera ('seen')
  vec3 at = home.xyz + vec3(0.34 * bend + 0.05 * sin(9.0 * way + 20.0 * home.w), way, -0.16 * bend) * kind.y;
  vec4 seen = modelViewMatrix * vec4(at, 1.0);
  seen.xy += position.xy * kind.x * (0.3 + 1.0 * way);
  vAt = 2.0 * position.xy;
  vThick = kind.z * smoothstep(0.0, 0.12, way) * pow(1.0 - way, 1.4);
  vThick *= smoothstep(3.0, 9.0, -seen.z); // fades out close to the camera
  gl_Position = projectionMatrix * seen;
}`;

const FRAGMENT_SHADER = `
uniform vec3 tone;
varying vec2 vAt;
varying float vThick;

void main() {
  float soft = smoothstep(1.0, 0.1, length(vAt));
  gl_FragColor = vec4(tone * (0.9 + 0.1 * vAt.y), soft * vThick);
}`;

/** Colours and speed of smoke or mist. */
interface PuffStyle {
  dayColour: Color;
  nightColour: Color;
  /** How many times per second a puff rises. */
  risesPerSecond: number;
}
export const SMOKE_STYLE: PuffStyle = {
  dayColour: new Color(0xf2efe9),
  nightColour: new Color(0x4a5470),
  risesPerSecond: 0.13,
};
export const MIST_STYLE: PuffStyle = {
  dayColour: new Color(0xf2fbff),
  nightColour: new Color(0x8f9cb4),
  risesPerSecond: 0.3,
};

/** Creates soft smoke or mist. All puffs are instances in one draw call, and the vertex shader moves them. */
export function createPuffs(
  parent: Group,
  sources: readonly PuffSource[],
  { dayColour, nightColour, risesPerSecond }: PuffStyle,
) {
  const geometry = new InstancedBufferGeometry();
  const { index, attributes } = new PlaneGeometry(1, 1);
  geometry.setIndex(index);
  geometry.setAttribute('position', attributes.position as NonNullable<typeof attributes.position>);
  const startPoints: number[] = [];
  const puffSizes: number[] = [];
  sources.forEach(({ x, y, z, puffWidth, riseHeight, density }, sourceIndex) => {
    for (let i = 0; i < PUFFS_PER_SOURCE; i++) {
      startPoints.push(x, y, z, i / PUFFS_PER_SOURCE + 0.37 * sourceIndex);
      puffSizes.push(puffWidth, riseHeight, density);
    }
  });
  geometry.setAttribute('home', new InstancedBufferAttribute(new Float32Array(startPoints), 4));
  geometry.setAttribute('kind', new InstancedBufferAttribute(new Float32Array(puffSizes), 3));
  const colourUniform = { value: dayColour.clone() };
  const material = new ShaderMaterial({
    uniforms: { clock: motionClockUniform, tone: colourUniform, pace: { value: risesPerSecond } },
    vertexShader: VERTEX_SHADER,
    fragmentShader: FRAGMENT_SHADER,
    transparent: true,
    depthWrite: false,
  });
  const mesh = new Mesh(geometry, material);
  mesh.frustumCulled = false;
  mesh.raycast = () => {};
  mesh.renderOrder = 3;
  parent.add(mesh);
  return {
    setDarkness: (darkness: number) =>
      void colourUniform.value.copy(dayColour).lerp(nightColour, darkness),
  };
}
