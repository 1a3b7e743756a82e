import {
  BufferAttribute,
  BufferGeometry,
  DoubleSide,
  Mesh,
  type MeshStandardMaterial,
} from 'three';
import { game } from '../core/game';
import { stdMat } from '../core/meshes';
import { scene } from '../core/stage';
import { everySeconds } from '../core/steps';
import { grain } from './grain';
import { paintSurface } from './paint';
import { buildPier } from './pier';
import { offshore, SEA } from './sea';

/** The farm's sea; null until the world is built. */
export const sea = {
  mesh: null as Mesh<BufferGeometry, MeshStandardMaterial> | null,
};

const clock = { value: 0 };

/** Height of calm water, in metres. */
const WATER_LEVEL = -0.18;
/** Size of the grid that forms the water: columns from side to side, and rows from the shore to the horizon. */
const COLS = 45;
const ROWS = 19;

/**
 * Shader code for ripples, and for the foam of small waves on the beach, on water of any colour. `off` is the distance
 * from the waterline in metres, `swell` the result of `swellAt`.
 */
export const WAVES_SHADER = `
uniform sampler2D grain;
uniform float clock;

float swellAt(vec2 spot) {
  return texture2D(grain, spot / 17.0 + clock * vec2(0.006, 0.009)).b;
}

vec4 waves(vec4 c, vec2 spot, float off, float swell) {
  float chop = texture2D(grain, spot / 11.0 - clock * vec2(0.011, 0.004)).b;
  float ripple = 1.0 - smoothstep(0.0, 0.035, abs(swell - chop));
  c.rgb += ripple * 0.13 * (1.0 - smoothstep(5.0, 70.0, off));

  // where the last wave reaches; the sand's own edge is too coarse to show
  float breath = sin(clock * 0.9 + swell * 5.0);
  float reach = off - 0.25 + breath * 0.2 - (chop - 0.5) * 0.5;
  float coming = off - 2.0 + breath * 0.5 - (swell - 0.5) * 1.6;
  float foam = 1.0 - smoothstep(0.1, 0.45, reach);
  foam = max(foam, (1.0 - smoothstep(0.04, 0.16, abs(coming))) * smoothstep(0.3, 0.55, chop) * 0.7);
  c = mix(c, vec4(1.0, 1.0, 0.97, 0.95), foam * 0.9);
  c.a *= smoothstep(0.0, 0.07, reach);
  return c;
}`;

/** Shader code for the farm's sea, which looks shallow near the beach. */
const SEA_SHADER = `${WAVES_SHADER}
vec4 waterPaint(vec4 deep) {
  float swell = swellAt(vSpot);
  float far = smoothstep(0.0, 7.0, vOut + swell * 2.0);
  return waves(mix(vec4(0.36, 0.78, 0.76, 0.62), deep, far), vSpot, vOut, swell);
}`;

export function buildSea(): void {
  const from = SEA.a - SEA.half - 0.2;
  const step = (2 * SEA.half + 0.4) / (COLS - 1);
  const near = SEA.coast - 6;
  const points: number[] = [];
  const out: number[] = [];
  const faces: number[] = [];
  for (let j = 0; j < ROWS; j++) {
    // rows lie close together near the shore
    const r = near + (150 - near) * (j / (ROWS - 1)) ** 1.6;
    for (let i = 0; i < COLS; i++) {
      const a = from + step * i;
      const x = r * Math.cos(a);
      const z = r * Math.sin(a);
      points.push(x, WATER_LEVEL, z);
      out.push(offshore(x, z));
      if (i === COLS - 1 || j === ROWS - 1) continue;
      const p = COLS * j + i;
      faces.push(p, p + COLS, p + 1, p + 1, p + COLS, p + COLS + 1);
    }
  }
  const shape = new BufferGeometry();
  shape.setAttribute('position', new BufferAttribute(new Float32Array(points), 3));
  // distance from the waterline, in metres
  shape.setAttribute('offshore', new BufferAttribute(new Float32Array(out), 1));
  shape.setIndex(faces);
  shape.computeVertexNormals();
  const water = stdMat(0x2f7fb3, {
    roughness: 0.18,
    metalness: 0.1,
    emissive: 0x0b2c48,
    toneMapped: false, // has no effect at present: nothing is drawn with tone mapping
    transparent: true,
    opacity: 0.9,
    side: DoubleSide,
    forceSinglePass: true,
  });
  paintSurface(water, {
    uniforms: { grain: { value: grain() }, clock },
    attributes: 'attribute float offshore;',
    varyings: 'varying vec2 vSpot; varying float vOut;',
    corner: 'vSpot = position.xz; vOut = offshore;',
    code: SEA_SHADER,
    pixel: 'diffuseColor = waterPaint(diffuseColor);',
  });
  sea.mesh = new Mesh(shape, water);
  sea.mesh.receiveShadow = true;
  scene.add(sea.mesh, buildPier());
}

const moveWaves = everySeconds(0.1, () => {
  const position = sea.mesh?.geometry.getAttribute('position');
  if (!position) return;
  const T = game.time;
  for (let i = 0; i < position.count; i++) {
    const x = position.getX(i);
    const z = position.getZ(i);
    const wave = 0.07 * Math.sin(0.35 * x + 1.3 * T) + 0.06 * Math.sin(0.41 * z - 1.1 * T);
    position.setY(i, WATER_LEVEL + wave);
  }
  position.needsUpdate = true;
});

/** Animates the water: ripples in every frame, waves ten times a second. */
export function seaFrame(dt: number): void {
  clock.value = game.time;
  moveWaves(dt);
}
