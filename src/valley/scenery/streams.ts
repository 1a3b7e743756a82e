import { BufferAttribute, BufferGeometry, Mesh } from 'three';
import { game } from '../../engine/core/game';
import { clamp, smoothstep } from '../../engine/core/maths';
import { stdMat } from '../../engine/core/meshes';
import { grain } from '../../engine/world/grain';
import { paintSurface } from '../../engine/world/paint';
import { glitter } from '../../places/scenery/water';
import {
  type Ellipse,
  VALE_LAGOA,
  VALE_POCO,
  VALE_RIO_W,
  VALE_RIOS,
  VALE_RX,
  VALE_RZ,
  valeDistLinha,
  valeE,
  valeEll,
  type Way,
  wayDirection,
} from '../shape';

/** Distance in metres from a point inside an ellipse to its rim; negative outside. */
function rimDistance(x: number, z: number, ellipse: Ellipse): number {
  const share = valeEll(x, z, ellipse);
  const steep =
    Math.hypot((x - ellipse.x) / ellipse.rx ** 2, (z - ellipse.z) / ellipse.rz ** 2) / (share || 1);
  return clamp((1 - share) / (steep || 1 / ellipse.rz), -20, ellipse.rz);
}

const stillWaterDepth = (x: number, z: number) =>
  Math.max(rimDistance(x, z, VALE_LAGOA), rimDistance(x, z, VALE_POCO));

/** Distance in metres from a point in the streams, the lagoon or the pool to the bank; negative on land. */
export const bankDistance = (x: number, z: number): number =>
  Math.max(
    VALE_RIO_W - Math.min(...VALE_RIOS.map((w) => valeDistLinha(x, z, w).d)),
    stillWaterDepth(x, z),
  );

/** Height of the water's surface, in metres. */
const WATER_LEVEL = -0.2;
/** Size of a cell of the water's mesh, in metres. */
const CELL_SIZE = 0.7;
/** How far the mesh continues under the banks, in metres. */
const BANK_OVERLAP = 0.75;

/** Returns the distance from the stream's source, the distance from its middle line, and its speed from 0 to 1. */
function flowAt(x: number, z: number) {
  const all = VALE_RIOS.map((w) => ({ w, ...valeDistLinha(x, z, w) }));
  const { w, i, t, d } = all.reduce((a, b) => (b.d < a.d ? b : a));
  const point = (n: number) => w[n] as Way[0];
  const long = (n: number) =>
    Math.hypot(point(n + 1)[0] - point(n)[0], point(n + 1)[1] - point(n)[1]);
  let far = t * long(i);
  for (let n = 0; n < i; n++) far += long(n);
  const [ux, uz] = wayDirection(w, i);
  const side = (x - point(i)[0]) * -uz + (z - point(i)[1]) * ux < 0 ? -d : d;
  return [far, side, 1 - smoothstep(clamp(stillWaterDepth(x, z) / 2.5, 0, 1))] as const;
}

const STREAM_SHADER = `
uniform sampler2D grain;
uniform vec4 glitter;
uniform float clock, night;

// a line where 'off' is 0; one finer than a pixel grows paler, not dotted.
float drawn(float off, float wide) {
  float pixel = 1.4 * fwidth(off);
  return (1.0 - smoothstep(0.0, wide + pixel, abs(off))) * wide / (wide + pixel);
}

vec4 streamPaint() {
  float slow = texture2D(grain, vSpot / 13.0 + clock * vec2(0.008, 0.011)).b;
  float chop = texture2D(grain, vSpot / 8.0 - clock * vec2(0.013, 0.006)).b;
  float into = vDeep + (slow - 0.5) * 0.3;

  vec3 c = mix(vec3(0.42, 0.84, 0.82), vec3(0.2, 0.62, 0.84), smoothstep(0.2, 2.1, into));
  c = mix(c, vec3(0.13, 0.47, 0.74), smoothstep(2.2, 6.0, into));

  // the current draws long bright threads
  vec2 run = vec2(vFlow.x - clock * 1.5, vFlow.y);
  float thread = texture2D(grain, run * vec2(0.035, 0.3)).b;
  float other = texture2D(grain, vec2(run.x - clock * 0.7, run.y) * vec2(0.05, 0.42) + 0.4).b;
  float lines = drawn(thread - other, 0.06);
  float ripple = drawn(slow - chop, 0.035);
  c += mix(0.16 * ripple, 0.3 * lines, vFlow.z);

  // foam where it rubs against the bank, and below the waterfall
  float edge = 1.0 - smoothstep(0.1, 0.24 + 0.14 * sin(clock * 1.3 + slow * 9.0), into - 0.2);
  float fall = distance(vSpot, vec2(0.0, -39.0)) + (chop - 0.5) * 3.0;
  float churn = 1.0 - smoothstep(1.6, 4.2, fall);
  float rings = (1.0 - smoothstep(0.0, 0.2, abs(fract(fall * 0.55 - clock * 0.5) - 0.5))) * smoothstep(8.5, 3.5, fall);
  c = mix(c, vec3(0.96, 1.0, 1.0), max(0.65 * edge, max(0.9 * churn, 0.35 * rings)));

  // the bank's wall, seen over the water
  vec3 earth = vec3(0.36, 0.28, 0.19) * (0.8 + 0.5 * chop);
  c = mix(earth, c, smoothstep(0.14, 0.2, into));

  // by night it is dark and nearly without colour: the moon draws its path on it
  float grey = dot(c, vec3(0.3, 0.6, 0.1));
  c = mix(c, mix(vec3(grey), c, 0.2) * vec3(0.46, 0.58, 0.6), night);

  float aside = abs(vEye.x / max(1.0, -vEye.y) - glitter.w);
  float spark = texture2D(grain, vSpot * vec2(0.21, 0.53) + clock * vec2(0.03, -0.06)).b * chop;
  c += glitter.rgb * (1.0 - 0.6 * night) * smoothstep(0.2, 0.0, aside) * smoothstep(0.28, 0.5, spark);
  return vec4(c, 1.0);
}`;

/**
 * Builds the valley's fresh water: the pool below the waterfall, its two streams, the lagoon, and its outflow to the
 * sea.
 */
export function createStreams() {
  const points: number[] = [];
  const deep: number[] = [];
  const flow: number[] = [];
  const faces: number[] = [];
  const known = new Map<string, number>();
  const corner = (i: number, j: number) => {
    const key = `${i},${j}`;
    const old = known.get(key);
    if (old !== undefined) return old;
    const x = i * CELL_SIZE;
    const z = j * CELL_SIZE;
    const out = clamp(60 * (valeE(x, z) - 0.985), 0, 6);
    points.push(x, WATER_LEVEL - 0.1 * out, z);
    deep.push(bankDistance(x, z));
    flow.push(...flowAt(x, z));
    known.set(key, known.size);
    return known.size - 1;
  };
  const nx = Math.ceil((1.2 * VALE_RX) / CELL_SIZE);
  const nz = Math.ceil(VALE_RZ / CELL_SIZE);
  for (let j = -nz; j < nz; j++) {
    for (let i = -nx; i < nx; i++) {
      const x = (i + 0.5) * CELL_SIZE;
      const z = (j + 0.5) * CELL_SIZE;
      if (bankDistance(x, z) < -BANK_OVERLAP || valeE(x, z) > 1.06) continue;
      const a = corner(i, j);
      const b = corner(i + 1, j);
      const c = corner(i, j + 1);
      const d = corner(i + 1, j + 1);
      faces.push(a, c, b, b, c, d);
    }
  }
  const shape = new BufferGeometry().setIndex(faces);
  const part = (name: string, list: number[], size: number) =>
    shape.setAttribute(name, new BufferAttribute(new Float32Array(list), size));
  part('position', points, 3);
  part('deep', deep, 1);
  part('flow', flow, 3);
  shape.computeVertexNormals();

  const clock = { value: 0 };
  const dark = { value: 0 };
  const water = stdMat(0xffffff, { roughness: 0.3, emissive: 0x1a6a9a, emissiveIntensity: 0.12 });
  water.flatShading = false;
  paintSurface(water, {
    uniforms: { grain: { value: grain() }, clock, night: dark, glitter: { value: glitter } },
    attributes: 'attribute float deep; attribute vec3 flow;',
    varyings: 'varying vec2 vSpot, vEye; varying float vDeep; varying vec3 vFlow;',
    corner: `vSpot = position.xz; vDeep = deep; vFlow = flow;
vEye = (modelMatrix * vec4(position, 1.0)).xz - cameraPosition.xz;`,
    code: STREAM_SHADER,
    pixel: 'diffuseColor = streamPaint();',
  });
  const mesh = new Mesh(shape, water);
  mesh.receiveShadow = true;
  return {
    mesh,
    run: () => {
      clock.value = game.time;
    },
    shine: (night: number) => {
      water.emissiveIntensity = 0.12 * (1 - night);
      dark.value = night;
    },
  };
}
