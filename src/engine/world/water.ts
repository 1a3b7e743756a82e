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
import { waterBrightness } from './moonlight';
import { buildPier } from './pier';
import { distanceOffshore, SEA } from './sea';
import { setSurfaceShader } from './surface-shader';

/** The farm's sea. `mesh` is null until the world is built. */
export const sea = {
  mesh: null as Mesh<BufferGeometry, MeshStandardMaterial> | null,
};

/** Height of calm water, in metres. */
const WATER_LEVEL = -0.18;
/** Number of columns in the grid of points that forms the water, from side to side. */
const WATER_COLUMN_COUNT = 45;
/** Number of rows in that grid, from the shore to the horizon. */
const WATER_ROW_COUNT = 19;

/**
 * Shader code for ripples, and for the foam of small waves on the beach. `waves` adds both to the water's colour `c`.
 * - `off`: distance from the waterline, in metres
 * - `swell`: result of `swellAt`
 * - `reach`: distance from the edge of the water, where there is foam
 * - `coming`: distance from the next wave, which also has foam
 * - `breath`: moves the water's edge and the next wave back and forth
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

  // the water's edge: up to where the last wave reaches
  float breath = sin(clock * 0.9 + swell * 5.0);
  float reach = off - 0.25 + breath * 0.2 - (chop - 0.5) * 0.5;
  float coming = off - 2.0 + breath * 0.5 - (swell - 0.5) * 1.6;
  float foam = 1.0 - smoothstep(0.1, 0.45, reach);
  foam = max(foam, (1.0 - smoothstep(0.04, 0.16, abs(coming))) * smoothstep(0.3, 0.55, chop) * 0.7);
  c = mix(c, vec4(1.0, 1.0, 0.97, 0.95), foam * 0.9);
  c.a *= smoothstep(0.0, 0.07, reach);
  return c;
}`;

/**
 * Shader code for the farm's sea, which looks shallow near the beach. `vSpot` is the position (x, z), `vOut` the
 * distance from the waterline in metres; `far` is 0 in shallow water and 1 in deep water.
 */
const SEA_SHADER = `${WAVES_SHADER}
uniform float brightness;
vec4 waterPaint(vec4 deep) {
  float swell = swellAt(vSpot);
  float far = smoothstep(0.0, 7.0, vOut + swell * 2.0);
  vec4 c = mix(vec4(0.36, 0.78, 0.76, 0.62), deep, far);
  c.rgb *= brightness;
  return waves(c, vSpot, vOut, swell);
}`;

export function buildSea(): void {
  const startAngle = SEA.centerAngle - SEA.half - 0.2;
  const angleStep = (2 * SEA.half + 0.4) / (WATER_COLUMN_COUNT - 1);
  const startDistance = SEA.coastRadius - 6;
  const positions: number[] = [];
  const shoreDistances: number[] = [];
  const vertexIndices: number[] = [];
  for (let row = 0; row < WATER_ROW_COUNT; row++) {
    // rows lie close together near the shore
    const distance = startDistance + (150 - startDistance) * (row / (WATER_ROW_COUNT - 1)) ** 1.6;
    for (let column = 0; column < WATER_COLUMN_COUNT; column++) {
      const angle = startAngle + angleStep * column;
      const x = distance * Math.cos(angle);
      const z = distance * Math.sin(angle);
      positions.push(x, WATER_LEVEL, z);
      shoreDistances.push(distanceOffshore(x, z));
      if (column === WATER_COLUMN_COUNT - 1 || row === WATER_ROW_COUNT - 1) continue;
      const vertexIndex = WATER_COLUMN_COUNT * row + column;
      vertexIndices.push(
        vertexIndex,
        vertexIndex + WATER_COLUMN_COUNT,
        vertexIndex + 1,
        vertexIndex + 1,
        vertexIndex + WATER_COLUMN_COUNT,
        vertexIndex + WATER_COLUMN_COUNT + 1,
      );
    }
  }
  const geometry = new BufferGeometry();
  geometry.setAttribute('position', new BufferAttribute(new Float32Array(positions), 3));
  // distance from the waterline, in metres
  geometry.setAttribute('offshore', new BufferAttribute(new Float32Array(shoreDistances), 1));
  geometry.setIndex(vertexIndices);
  geometry.computeVertexNormals();
  const material = stdMat(0x2f7fb3, {
    roughness: 0.18,
    metalness: 0.1,
    emissive: 0x0b2c48,
    toneMapped: false, // has no effect: the renderer doesn't use tone mapping
    transparent: true,
    opacity: 0.9,
    side: DoubleSide,
    forceSinglePass: true,
  });
  setSurfaceShader(material, {
    uniforms: { brightness: waterBrightness },
    attributes: 'attribute float offshore;',
    varyings: 'varying vec2 vSpot; varying float vOut;',
    vertexCode: 'vSpot = position.xz; vOut = offshore;',
    fragmentFunctions: SEA_SHADER,
    colorCode: 'diffuseColor = waterPaint(diffuseColor);',
  });
  sea.mesh = new Mesh(geometry, material);
  sea.mesh.receiveShadow = true;
  scene.add(sea.mesh, buildPier());
}

/** Moves the water's waves up and down. */
export const seaFrame = everySeconds(0.1, () => {
  const position = sea.mesh?.geometry.getAttribute('position');
  if (!position) return;
  const time = game.time;
  for (let i = 0; i < position.count; i++) {
    const x = position.getX(i);
    const z = position.getZ(i);
    const wave = 0.07 * Math.sin(0.35 * x + 1.3 * time) + 0.06 * Math.sin(0.41 * z - 1.1 * time);
    position.setY(i, WATER_LEVEL + wave);
  }
  position.needsUpdate = true;
});
