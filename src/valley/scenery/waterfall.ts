import { BufferAttribute, DoubleSide, type Group, Mesh, PlaneGeometry } from 'three';
import { game } from '../../engine/core/game';
import { stdMat } from '../../engine/core/meshes';
import { moveVertices } from '../../engine/core/shapes';
import { audio, noise } from '../../engine/sound/audio';
import { grain } from '../../engine/world/grain';
import { paintSurface } from '../../engine/world/paint';
import { rockShape } from '../../engine/world/wild-shapes';
import { player } from '../../farm/player';
import type { Site } from '../../places/scenery/site';
import { atRandomIntervals } from '../../places/scenery/water';
import { createClouds, MIST } from './clouds';

const FALL_WIDTH = 4.6;
const FALL_HEIGHT = 13;
const FALL_FOOT = { x: 0, z: -39.6 };
/** Sources of mist at the foot of the waterfall. */
const MIST_OUTLETS = Array.from({ length: 7 }, (_, k) => ({
  x: -2.4 + 0.8 * k,
  y: -0.2,
  z: -38.3 + 0.5 * (k % 3),
  wide: 3 + 0.5 * (k % 2),
  high: 2.6,
  dense: 0.5,
}));
/** Position (x, z) and size of the rocks that the water falls on. */
const SPLASH_ROCKS = [
  [-3, -38.7, 0.95],
  [-1.7, -38, 0.5],
  [1.5, -37.9, 0.42],
  [2.5, -38.3, 0.7],
  [3.5, -39, 1.05],
] as const;
/** Distance in metres at which the waterfall can be heard. */
const HEARING_DISTANCE = 30;

const FALL_SHADER = `
uniform sampler2D grain;
uniform float clock, night;

vec4 fallPaint() {
  float down = vFall.y - 0.35 * clock; // the texture runs downwards
  float wide = texture2D(grain, vec2(vFall.x * 0.45, down * 0.16)).b;
  float thin = texture2D(grain, vec2(vFall.x * 1.7, down * 0.24 - 0.1 * clock)).b;
  float streak = smoothstep(0.42, 0.62, 0.45 * wide + 0.55 * thin);
  vec3 c = mix(vec3(0.45, 0.78, 0.92), vec3(0.97, 1.0, 1.0), streak);
  float foot = smoothstep(0.3, 0.0, 1.0 - vFall.y);
  c = mix(c, vec3(1.0), 0.75 * foot + 0.5 * smoothstep(0.1, 0.0, vFall.y));
  // the moon takes its colour
  c = mix(c, vec3(0.34, 0.4, 0.4) + vec3(0.62, 0.66, 0.56) * streak, night);
  // it frays at its sides, where the rock shows between the threads, and ends in the spray
  float ledge = texture2D(grain, vec2(0.3, vFall.y * 0.9)).b + 0.6 * texture2D(grain, vec2(0.7, vFall.y * 2.3)).b - 0.8;
  float rim = abs(vFall.x - 0.5) * 2.0 + (thin - 0.5) * 0.8 + 0.5 * ledge;
  float thread = mix(1.0, smoothstep(0.2, 0.7, streak), smoothstep(0.45, 0.8, rim));
  float end = smoothstep(0.0, 0.05, 1.0 - vFall.y + (thin - 0.5) * 0.07);
  return vec4(c, smoothstep(1.0, 0.8, rim) * thread * end);
}`;

export function addSplashRocks({ put }: Site): void {
  SPLASH_ROCKS.forEach(([x, z, s], k) => {
    put(
      rockShape(),
      k % 2 ? 0x8d877c : 0x7d786f,
      x,
      0.1 * s - 0.1,
      z,
      s,
      0.8 * s,
      0.8 * s,
      0,
      1.7 * k,
    );
  });
}

/** Creates the waterfall, from the ridge's edge into the pool, with its mist and sound. */
export function createWaterfall(place: Group) {
  const shape = moveVertices(new PlaneGeometry(FALL_WIDTH, FALL_HEIGHT, 8, 16), (p) => {
    const up = p.y / FALL_HEIGHT + 0.5;
    // almost flat at the edge, then steep; wider at the foot
    const lip = Math.max(0, up - 0.86) / 0.14;
    p.x *= 1.1 - 0.28 * up;
    p.z = -0.12 * p.y - 2.2 * lip ** 2 + 0.25 * Math.cos((3 * p.x) / FALL_WIDTH);
    p.y = FALL_HEIGHT * (up - 0.09 * lip ** 2) - 0.3;
  });
  const uv = shape.getAttribute('uv');
  const fall = new Float32Array(2 * uv.count);
  for (let i = 0; i < uv.count; i++) fall.set([uv.getX(i), 1 - uv.getY(i)], 2 * i);
  shape.setAttribute('fall', new BufferAttribute(fall, 2));
  shape.computeVertexNormals();
  const clock = { value: 0 };
  const dark = { value: 0 };
  const water = stdMat(0xffffff, {
    transparent: true,
    side: DoubleSide,
    flatShading: false,
    emissive: 0x9fd0ea,
    emissiveIntensity: 0.22,
  });
  paintSurface(water, {
    uniforms: { grain: { value: grain() }, clock, night: dark },
    attributes: 'attribute vec2 fall;',
    varyings: 'varying vec2 vFall;',
    corner: 'vFall = fall;',
    code: FALL_SHADER,
    pixel: 'diffuseColor = fallPaint();',
  });
  const mesh = new Mesh(shape, water);
  mesh.position.set(FALL_FOOT.x, 0, FALL_FOOT.z);
  mesh.renderOrder = 2;
  place.add(mesh);

  const mist = createClouds(place, MIST_OUTLETS, MIST);

  const roar = atRandomIntervals(0.9, 0.9, () => {
    const dx = player.pos.x - place.position.x;
    const dz = player.pos.z - place.position.z + 37;
    const far = Math.hypot(dx, dz);
    if (far < HEARING_DISTANCE)
      noise(1.2, 0.05 * (1 - far / HEARING_DISTANCE), 900, 0.4, 900, audio.amb);
  });
  return {
    fall: (dt: number) => {
      const { time } = game;
      clock.value = time;
      mist.rise();
      roar(dt);
    },
    shine: (night: number) => {
      water.emissiveIntensity = 0.22 - 0.16 * night;
      dark.value = night;
      mist.shine(night);
    },
  };
}
