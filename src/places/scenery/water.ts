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
import { setSurfaceShader } from '../../engine/world/surface-shader';
import { WAVES_SHADER } from '../../engine/world/water';

interface WaterOptions {
  /** width (west to east) and length (north to south), in metres */
  size: readonly [width: number, length: number];
  /** number of grid cells in x and z */
  cells: readonly [cellsX: number, cellsZ: number];
  /** centre, in the place's coordinates */
  centre: readonly [x: number, y: number, z: number];
  /** height of the waves, in metres */
  waveHeight: number;
  /** factor for the number of waves on the same distance; 1 if absent */
  waveFrequency?: number;
  /** colour at a point; the same everywhere if absent */
  colour?: (x: number, z: number) => Color;
  /** distance from the beach into the water, in metres; there is no beach if absent */
  offshoreDistance?: (x: number, z: number) => number;
}

/** Distance from the beach in metres that is assumed for water without a beach. */
const OPEN_SEA_DISTANCE = 30;

/**
 * Reflection of the sun or moon on all open water. x, y and z are its colour. w is its direction: metres to the east
 * for each metre to the north.
 */
export const glitter = new Vector4();

/**
 * Shader code of the water. `vSpot` is the point on the water, `vEye` the way there from the camera, and `vOut` the
 * distance from the beach; all in metres.
 */
const WATER_SHADER = `${WAVES_SHADER}
uniform vec4 glitter;
vec4 seaPaint(vec4 c) {
  // towards a low sun or moon the water glitters; 'aside' is the distance from that direction
  float aside = abs(vEye.x / max(1.0, -vEye.y) - glitter.w);
  float spark = texture2D(grain, vSpot * vec2(0.11, 0.33) + clock * vec2(0.02, -0.05)).b;
  spark *= texture2D(grain, vSpot * vec2(0.19, 0.41) - clock * vec2(0.03, 0.02)).b;
  c.rgb += glitter.rgb * smoothstep(0.09, 0.0, aside) * smoothstep(0.28, 0.42, spark);
  c.a *= mix(0.55, 1.0, smoothstep(0.0, 5.0, vOut));
  return waves(c, vSpot, vOut, swellAt(vSpot));
}`;

/** Seconds between two updates of the waves. More frequent ones wouldn't be noticed. */
const WAVE_UPDATE_INTERVAL = 0.07;

/** Builds the sea of a place. The returned `moveWaves` has to run in every frame. */
export function makeWater({
  size,
  cells,
  centre,
  waveHeight,
  waveFrequency = 1,
  colour,
  offshoreDistance,
}: WaterOptions) {
  const geometry: BufferGeometry = new PlaneGeometry(...size, ...cells).rotateX(-Math.PI / 2);
  const points = geometry.getAttribute('position');
  const restPositions = Float32Array.from(points.array);
  const [centreX, centreY, centreZ] = centre;
  if (colour) {
    const colours: number[] = [];
    for (let i = 0; i < points.count; i++) {
      colours.push(...colour(points.getX(i) + centreX, points.getZ(i) + centreZ).toArray());
    }
    geometry.setAttribute('color', new Float32BufferAttribute(colours, 3));
  }
  const offshoreDistances = new Float32Array(points.count).fill(OPEN_SEA_DISTANCE);
  if (offshoreDistance) {
    for (let i = 0; i < points.count; i++) {
      offshoreDistances[i] = offshoreDistance(points.getX(i) + centreX, points.getZ(i) + centreZ);
    }
  }
  geometry.setAttribute('offshore', new Float32BufferAttribute(offshoreDistances, 1));
  const material = stdMat(colour ? 0xffffff : 0x2f8fc6, {
    vertexColors: !!colour,
    roughness: 0.22,
    metalness: 0.1,
    emissive: 0x0b3a5a,
    emissiveIntensity: 0.3,
    transparent: true,
    opacity: 0.94,
  });
  setSurfaceShader(material, {
    uniforms: { glitter: { value: glitter } },
    attributes: 'attribute float offshore;',
    varyings: 'varying vec2 vSpot, vEye; varying float vOut;',
    vertexCode: `vSpot = position.xz;
vOut = offshore;
vEye = (modelMatrix * vec4(position, 1.0)).xz - cameraPosition.xz;`,
    fragmentFunctions: WATER_SHADER,
    colorCode: '#include <color_fragment>\ndiffuseColor = seaPaint(diffuseColor);',
  });
  const mesh = new Mesh(geometry, material);
  mesh.position.set(centreX, centreY, centreZ);
  mesh.renderOrder = 1;
  const moveWaves = everySeconds(WAVE_UPDATE_INTERVAL, () => {
    const time = game.time;
    for (let i = 0; i < points.count; i++) {
      const x = restPositions[3 * i] as number;
      const z = restPositions[3 * i + 2] as number;
      points.setY(
        i,
        waveHeight *
          Math.sin(0.16 * waveFrequency * x + 1.2 * time) *
          Math.cos(0.13 * waveFrequency * z + 0.9 * time),
      );
    }
    points.needsUpdate = true;
  });
  return {
    mesh,
    dimAtNight: (night: number) => {
      material.emissiveIntensity = 0.3 - 0.22 * night;
    },
    moveWaves,
  };
}

/** Returns a function to run in every frame, which calls `action` at random intervals of `from` to `to` seconds. */
export function atRandomIntervals(
  from: number,
  to: number,
  action: () => void,
): (dt: number) => void {
  let timeLeft = from;
  return (dt) => {
    timeLeft -= dt;
    if (timeLeft > 0 || game.state === 'menu') return;
    timeLeft = randomBetween(from, to);
    action();
  };
}

/** Plays the sound of a wave on the beach. */
export const playWaveSound = (volume = 0.035, frequency = 380) =>
  noise(1.6, volume, frequency, 0.5, frequency * 0.7, audio.amb);
