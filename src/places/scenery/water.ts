import {
  type BufferGeometry,
  type Color,
  Float32BufferAttribute,
  Mesh,
  PlaneGeometry,
  Vector4,
} from 'three';
import { game } from '../../engine/core/game';
import { stdMat } from '../../engine/core/meshes';
import { randomBetween } from '../../engine/core/random';
import { everySeconds } from '../../engine/core/steps';
import { audio, noise } from '../../engine/sound/audio';
import { grain } from '../../engine/world/grain';
import { paintSurface } from '../../engine/world/paint';
import { WAVES_SHADER } from '../../engine/world/water';

interface WaterOptions {
  /** width and depth in metres, and number of grid cells */
  size: readonly [w: number, d: number];
  cells: readonly [nx: number, nz: number];
  /** centre, in the place's coordinates */
  at: readonly [x: number, y: number, z: number];
  /** height of the waves in metres, and their frequency */
  amp: number;
  k?: number;
  /** colour at a point; the same everywhere if absent */
  colour?: (x: number, z: number) => Color;
  /** distance from the waterline into the water, in metres, for waves on a beach; no beach if absent */
  out?: (x: number, z: number) => number;
}

/** Distance from the beach, in metres, for water without one. */
const OPEN_SEA_DISTANCE = 30;

/**
 * Reflection of the sun or moon on all open water: colour in x, y, z; in w its direction, as metres to the east for
 * each metre to the north.
 */
export const glitter = new Vector4();

const WATER_SHADER = `${WAVES_SHADER}
uniform vec4 glitter;
vec4 seaPaint(vec4 c) {
  // towards a low sun or moon the water glitters
  float aside = abs(vEye.x / max(1.0, -vEye.y) - glitter.w);
  float spark = texture2D(grain, vSpot * vec2(0.11, 0.33) + clock * vec2(0.02, -0.05)).b;
  spark *= texture2D(grain, vSpot * vec2(0.19, 0.41) - clock * vec2(0.03, 0.02)).b;
  c.rgb += glitter.rgb * smoothstep(0.09, 0.0, aside) * smoothstep(0.28, 0.42, spark);
  c.a *= mix(0.55, 1.0, smoothstep(0.0, 5.0, vOut));
  return waves(c, vSpot, vOut, swellAt(vSpot));
}`;

/** Seconds between two updates of the waves. More frequent ones wouldn't be noticed. */
const WAVE_INTERVAL = 0.07;

/** Builds the sea of a place. `roll` moves the waves and runs once a frame; `shine` dims the water at night. */
export function makeWater({ size, cells, at, amp, k = 1, colour, out }: WaterOptions) {
  const shape: BufferGeometry = new PlaneGeometry(...size, ...cells).rotateX(-Math.PI / 2);
  const points = shape.getAttribute('position');
  const rest = Float32Array.from(points.array);
  const [cx, cy, cz] = at;
  if (colour) {
    const colours: number[] = [];
    for (let i = 0; i < points.count; i++) {
      colours.push(...colour(points.getX(i) + cx, points.getZ(i) + cz).toArray());
    }
    shape.setAttribute('color', new Float32BufferAttribute(colours, 3));
  }
  const offshore = new Float32Array(points.count).fill(OPEN_SEA_DISTANCE);
  if (out) {
    for (let i = 0; i < points.count; i++) {
      offshore[i] = out(points.getX(i) + cx, points.getZ(i) + cz);
    }
  }
  shape.setAttribute('offshore', new Float32BufferAttribute(offshore, 1));
  const clock = { value: 0 };
  const water = stdMat(colour ? 0xffffff : 0x2f8fc6, {
    vertexColors: !!colour,
    roughness: 0.22,
    metalness: 0.1,
    emissive: 0x0b3a5a,
    emissiveIntensity: 0.3,
    transparent: true,
    opacity: 0.94,
  });
  paintSurface(water, {
    uniforms: { grain: { value: grain() }, clock, glitter: { value: glitter } },
    attributes: 'attribute float offshore;',
    varyings: 'varying vec2 vSpot, vEye; varying float vOut;',
    corner: `vSpot = position.xz;
vOut = offshore;
vEye = (modelMatrix * vec4(position, 1.0)).xz - cameraPosition.xz;`,
    code: WATER_SHADER,
    pixel: '#include <color_fragment>\ndiffuseColor = seaPaint(diffuseColor);',
  });
  const mesh = new Mesh(shape, water);
  mesh.position.set(cx, cy, cz);
  mesh.renderOrder = 1;
  const swell = everySeconds(WAVE_INTERVAL, () => {
    const t = game.time;
    for (let i = 0; i < points.count; i++) {
      const x = rest[3 * i] as number;
      const z = rest[3 * i + 2] as number;
      points.setY(i, amp * Math.sin(0.16 * k * x + 1.2 * t) * Math.cos(0.13 * k * z + 0.9 * t));
    }
    points.needsUpdate = true;
  });
  return {
    mesh,
    shine: (night: number) => {
      water.emissiveIntensity = 0.3 - 0.22 * night;
    },
    roll: (dt: number) => {
      clock.value = game.time;
      swell(dt);
    },
  };
}

/** Returns a function for each frame, which calls `work` at random intervals of `from` to `to` seconds. */
export function atRandomIntervals(
  from: number,
  to: number,
  work: () => void,
): (dt: number) => void {
  let left = from;
  return (dt) => {
    left -= dt;
    if (left > 0 || game.state === 'menu') return;
    left = randomBetween(from, to);
    work();
  };
}

/** Plays the sound of a wave on the beach. */
export const playSwash = (vol = 0.035, freq = 380) =>
  noise(1.6, vol, freq, 0.5, freq * 0.7, audio.amb);
