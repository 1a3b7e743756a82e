import {
  Color,
  type Group,
  InstancedBufferAttribute,
  InstancedBufferGeometry,
  Mesh,
  PlaneGeometry,
  ShaderMaterial,
} from 'three';
import { game } from '../../engine/core/game';
import { view } from '../../engine/core/page';
import type { Point } from '../../engine/core/points';

/** Source of smoke or mist: position, how wide its puffs grow and how high they rise (in metres), and their density. */
export interface Outlet extends Point {
  wide: number;
  high: number;
  dense: number;
}

/** Number of puffs for each source. */
const PUFFS_PER_OUTLET = 7;

const VERTEX_SHADER = `
attribute vec4 home;
attribute vec3 kind;
uniform float clock, pace;
varying vec2 vAt;
varying float vThick;

void main() {
  float way = fract(clock * pace + home.w);
  // the wind takes it the more the higher it is
  float bend = way * way;
  vec3 at = home.xyz + vec3(0.34 * bend + 0.05 * sin(9.0 * way + 20.0 * home.w), way, -0.16 * bend) * kind.y;
  vec4 seen = modelViewMatrix * vec4(at, 1.0);
  seen.xy += position.xy * kind.x * (0.3 + 1.0 * way);
  vAt = 2.0 * position.xy;
  vThick = kind.z * smoothstep(0.0, 0.12, way) * pow(1.0 - way, 1.4);
  vThick *= smoothstep(3.0, 9.0, -seen.z); // never a cloud before the eye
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

interface Cloud {
  day: Color;
  night: Color;
  /** How many times per second a puff rises. */
  pace: number;
}
export const SMOKE: Cloud = { day: new Color(0xf2efe9), night: new Color(0x4a5470), pace: 0.13 };
export const MIST: Cloud = { day: new Color(0xf2fbff), night: new Color(0x8f9cb4), pace: 0.3 };

/** Creates soft smoke or mist. All puffs are instances in one draw call, and the vertex shader moves them. */
export function createClouds(
  place: Group,
  outlets: readonly Outlet[],
  { day, night, pace }: Cloud,
) {
  const puffs = new InstancedBufferGeometry();
  const { index, attributes } = new PlaneGeometry(1, 1);
  puffs.setIndex(index);
  puffs.setAttribute('position', attributes.position as NonNullable<typeof attributes.position>);
  const home: number[] = [];
  const kind: number[] = [];
  outlets.forEach(({ x, y, z, wide, high, dense }, n) => {
    for (let k = 0; k < PUFFS_PER_OUTLET; k++) {
      home.push(x, y, z, k / PUFFS_PER_OUTLET + 0.37 * n);
      kind.push(wide, high, dense);
    }
  });
  puffs.setAttribute('home', new InstancedBufferAttribute(new Float32Array(home), 4));
  puffs.setAttribute('kind', new InstancedBufferAttribute(new Float32Array(kind), 3));
  const clock = { value: 0 };
  const tone = { value: day.clone() };
  const paint = new ShaderMaterial({
    uniforms: { clock, tone, pace: { value: pace } },
    vertexShader: VERTEX_SHADER,
    fragmentShader: FRAGMENT_SHADER,
    transparent: true,
    depthWrite: false,
  });
  const mesh = new Mesh(puffs, paint);
  mesh.frustumCulled = false;
  mesh.raycast = () => {};
  mesh.renderOrder = 3;
  place.add(mesh);
  return {
    rise: () => {
      if (!view.reduceMotion) clock.value = game.time;
    },
    shine: (dark: number) => void tone.value.copy(day).lerp(night, dark),
  };
}
