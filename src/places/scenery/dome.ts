import {
  BackSide,
  BufferGeometry,
  Color,
  Float32BufferAttribute,
  type Group,
  Mesh,
  type MeshStandardMaterial,
  Points,
  PointsMaterial,
  ShaderMaterial,
  SphereGeometry,
} from 'three';
import { stdMat } from '../../engine/core/meshes';
import { mulberry32 } from '../../engine/core/random';
import { gIco } from '../../engine/core/shapes';
import { innerWorld } from '../inner/world';
import { ilhaMat, ilhaMesh, ilhaPut, type ScenePiece } from './pieces';

// The sky of a place where the camera comes down and sees the horizon.

const HIGH = { day: new Color(0x4d9fdc), eve: new Color(0x6a6fb0), night: new Color(0x060a1c) };
/** Along the horizon, while the sun goes down. */
const GLOW = new Color(0xff9a5c);
/** Metres to the stars, beyond all hills. */
const FAR = 230;

const shader = {
  vertexShader: `
varying float high;
void main() {
  high = normalize(position).y;
  gl_Position = projectionMatrix * modelViewMatrix * vec4(position, 1.0);
}`,
  fragmentShader: `
uniform vec3 low;
uniform vec3 top;
varying float high;
void main() {
  gl_FragColor = vec4(mix(low, top, smoothstep(0.02, 0.5, high)), 1.0);
}`,
};

/** Stars to the north, always the same. */
function stars(): Points<BufferGeometry, PointsMaterial> {
  const r = mulberry32(7);
  const points: number[] = [];
  for (let k = 0; k < 260; k++) {
    const [way, up] = [Math.PI * (1.1 + 0.8 * r()), 0.1 + 0.7 * r() ** 1.4];
    const flat = Math.cos(up) * (FAR - 8);
    points.push(Math.cos(way) * flat, Math.sin(up) * (FAR - 8), Math.sin(way) * flat);
  }
  const shape = new BufferGeometry();
  shape.setAttribute('position', new Float32BufferAttribute(points, 3));
  const light = { color: 0xdfe8ff, size: 2.2, sizeAttenuation: false };
  return new Points(
    shape,
    new PointsMaterial({ ...light, transparent: true, opacity: 0, depthWrite: false, fog: false }),
  );
}

const CLOUD = { day: new Color(0x8d9aa8), eve: new Color(0xb0604a), night: new Color(0x0c1226) };

/** Heaps of white over the hills. */
function clouds(): Mesh<BufferGeometry, MeshStandardMaterial> {
  const r = mulberry32(41);
  const puffs: ScenePiece[] = [];
  for (let k = 0; k < 8; k++) {
    const [x, y, z] = [-130 + 36 * k + 12 * r(), 27 + 15 * r(), -118 - 22 * r()];
    const size = 0.8 + 0.7 * r();
    for (const [dx, dy, s] of [
      [-8, -0.8, 3.6],
      [-3.2, 0.8, 5.2],
      [2.6, 0.2, 4.6],
      [7.2, -1, 3.2],
    ] as const) {
      const place = ilhaMat(x + size * dx, y + size * dy, z, s * size, 0.62 * s * size, s * size);
      ilhaPut(puffs, gIco(1, 2), 0xffffff, place);
    }
  }
  // no haze lies on them, or they would be as blue as the sky
  return new Mesh(ilhaMesh(puffs).geometry, stdMat(0xdfe4ea, { fog: false }));
}

/** What comes back colours the sky by the share of night and evening; after `openSky`. */
export function openDome(place: Group): (night: number, eve: number) => void {
  const uniforms = { low: { value: new Color() }, top: { value: new Color() } };
  const paint = new ShaderMaterial({ ...shader, uniforms, side: BackSide, depthWrite: false });
  const dome = new Mesh(new SphereGeometry(FAR, 24, 16), paint);
  const far = stars();
  const heaps = clouds();
  dome.renderOrder = 2; // only where nothing else is
  far.renderOrder = 3;
  place.add(dome, far, heaps);
  return (night, eve) => {
    uniforms.low.value.copy(innerWorld().bg).lerp(GLOW, 0.75 * eve * (1 - night));
    heaps.material.emissive.copy(CLOUD.day).lerp(CLOUD.eve, eve).lerp(CLOUD.night, night);
    uniforms.top.value.copy(HIGH.day).lerp(HIGH.eve, eve).lerp(HIGH.night, night);
    far.material.opacity = 0.85 * night;
    far.visible = night > 0.02;
  };
}
