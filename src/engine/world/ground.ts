import { BufferAttribute, BufferGeometry, Color, Mesh, MeshLambertMaterial, Vector4 } from 'three';
import { lerp } from '../core/maths';
import { GROUND_STENCIL } from '../core/meshes';
import { noise2 } from '../core/random';
import { setFields } from '../core/set';
import { fog, scene } from '../core/stage';
import { GROUND_MOONLIGHT_SHADER, moonlitShare } from './moonlight';
import { GRASSLESS_CIRCLES, PATHS } from './roads';
import { distanceOffshore, heightAt, seaK } from './sea';
import { setSurfaceShader } from './surface-shader';

/** Number of grid cells along each side of the ground. */
const CELLS_PER_SIDE = 96;
/** Number of the grid's points along each side of the ground. */
const POINTS_PER_SIDE = CELLS_PER_SIDE + 1;

/**
 * Positions of some grid lines in metres; the others are interpolated. Lines are denser along the shore, where the
 * coastline bends.
 */
type LinePositions = readonly (readonly [line: number, position: number])[];
const KNOWN_COLUMN_POSITIONS: LinePositions = [
  [0, -120],
  [16, -68],
  [64, -16],
  [96, 120],
];
const KNOWN_ROW_POSITIONS: LinePositions = [
  [0, -120],
  [30, 2],
  [82, 66],
  [96, 120],
];

function linePosition(knownPositions: LinePositions, line: number): number {
  const nextIndex = Math.max(
    1,
    knownPositions.findIndex(([lineIndex]) => lineIndex >= line),
  );
  const [previousLine, previousPosition] = knownPositions[nextIndex - 1] ?? [0, 0];
  const [nextLine, nextPosition] = knownPositions[nextIndex] ?? [1, 0];
  return lerp(previousPosition, nextPosition, (line - previousLine) / (nextLine - previousLine));
}

const GRASS = new Color(0x77a847);
const DARK_GRASS = new Color(0x4f8636);
const DIRT = new Color(0xa88c5a);
const FROST = new Color(0xc4d5de);
const SAND = new Color(0xe6d3a0);
const WET_SAND = new Color(0xb59f6e);

/** Uniforms of the ground's shader, all from 0 to 1. */
export const groundUniforms = {
  /** how wet the ground is */
  wet: { value: 0 },
  /** share of the daisies that bloom */
  bloom: { value: 1 },
  /** how far the daisies are open */
  open: { value: 1 },
};

/** Makes the ground's geometry and colours: meadow, hills and seabed. */
function makeGroundGeometry(): BufferGeometry {
  const columnPositions = Array.from({ length: POINTS_PER_SIDE }, (_, lineIndex) =>
    linePosition(KNOWN_COLUMN_POSITIONS, lineIndex),
  );
  const rowPositions = Array.from({ length: POINTS_PER_SIDE }, (_, lineIndex) =>
    linePosition(KNOWN_ROW_POSITIONS, lineIndex),
  );
  const makeAttribute = (size: number) =>
    new BufferAttribute(new Float32Array(POINTS_PER_SIDE ** 2 * size), size);
  const position = makeAttribute(3);
  const color = makeAttribute(3);
  const shore = makeAttribute(2);
  const blend = new Color();
  let index = 0;
  for (const z of rowPositions) {
    for (const x of columnPositions) {
      position.setXYZ(index, x, heightAt(x, z), z);
      blend.copy(GRASS).lerp(DARK_GRASS, noise2(0.09 * x, 0.09 * z) * 0.9);
      color.setXYZ(index, blend.r, blend.g, blend.b);
      shore.setXY(index, distanceOffshore(x, z), seaK(x, z));
      index++;
    }
  }
  const geometry = new BufferGeometry().setIndex(new BufferAttribute(triangleIndices(), 1));
  setFields(geometry.attributes, { position, color, shore });
  geometry.computeVertexNormals();
  return geometry;
}

/** Returns the vertex indices of the two triangles of each cell. */
function triangleIndices(): Uint16Array {
  const indices = new Uint16Array(CELLS_PER_SIDE ** 2 * 6);
  let indexCount = 0;
  for (let cell = 0; cell < CELLS_PER_SIDE ** 2; cell++) {
    const cornerIndex =
      Math.floor(cell / CELLS_PER_SIDE) * POINTS_PER_SIDE + (cell % CELLS_PER_SIDE);
    for (const offset of [0, POINTS_PER_SIDE, 1, POINTS_PER_SIDE, POINTS_PER_SIDE + 1, 1])
      indices[indexCount++] = cornerIndex + offset;
  }
  return indices;
}

/**
 * Shader code that paints the meadow, the dirt road and the beach, in more detail than the ground's cells have.
 * - `vSpot`: position on the ground, in metres
 * - `near`, `cloud`: fine and coarse noise; `c`: the colour so far
 * - `vShore.x`: distance from the waterline out to sea, in metres
 * - `vShore.y`: 1 in the directions in which the sea lies, 0 in all others, and a value in between near the border
 */
const GROUND_SHADER = `
uniform sampler2D grain;
uniform vec4 roads[${PATHS.length}];
uniform vec3 dirt, sand, wetSand, frost, sky;
uniform float wet, bloom, open, moonlit;
uniform vec3 trodden[${GRASSLESS_CIRCLES.length}];

vec3 groundPaint(vec3 grass, vec3 season) {
  // noise around 0: near for fine grains, cloud for soft patches of several metres
  vec4 fine = texture2D(grain, vSpot / 5.0);
  vec3 near = fine.rgb - 0.5;
  float cloud = texture2D(grain, vSpot / 19.0).b - 0.5;
  // makes the borders between grass, earth and sand irregular, with blades of grass in them
  float frayed = near.b * 0.3 + cloud * 0.6 + near.r * 0.25;
  // broad patches of dry grass, which the season's colour (turned) changes more than lush grass
  float patches = texture2D(grain, vSpot / 53.0 + 0.3).b - 0.5 + cloud * 0.35;
  float dry = smoothstep(-0.12, 0.26, patches);
  vec3 turned = pow(season, vec3(1.0 + 0.9 * dry));
  turned /= mix(1.0, dot(turned, vec3(0.3, 0.6, 0.1)), 0.7 * dry);
  vec3 c = grass * turned * mix(vec3(0.84, 0.9, 0.9), vec3(1.12, 1.05, 0.92), dry);
  // hoarfrost in patches, only in winter: that is the only season with a bluish colour
  c = mix(c, frost * (0.45 + 0.55 * open), clamp(2.6 * season.b - 2.6, 0.0, 1.0) * (0.5 + 0.42 * dry + near.r * 0.9));
  // reduces the saturation, so that the green looks natural
  c = mix(vec3(dot(c, vec3(0.35, 0.5, 0.15))), c, 0.87);
  c *= 1.0 + near.r * 0.75 + cloud * 0.12 + near.b * 0.2;
  // daisies, which grow in groups and close at night and in rain
  float places = texture2D(grain, vSpot / 31.0 + 0.6).b + 0.5 * cloud;
  float daisies = open * smoothstep(0.2, 0.5, fine.a) * step(0.96 - 0.4 * bloom, places);
  c = mix(c, mix(vec3(1.0), vec3(1.0, 0.8, 0.2), smoothstep(0.7, 0.95, fine.a)), daisies);

  ${GROUND_MOONLIGHT_SHADER}

  float road = 99.0;
  for (int i = 0; i < ${PATHS.length}; i++) {
    vec2 a = vSpot - roads[i].xy, b = roads[i].zw - roads[i].xy;
    road = min(road, length(a - b * clamp(dot(a, b) / dot(b, b), 0.0, 1.0)));
  }
  for (int i = 0; i < ${GRASSLESS_CIRCLES.length}; i++) {
    road = min(road, length(vSpot - trodden[i].xy) - trodden[i].z);
  }
  float edge = road + frayed;
  float worn = 1.0 - smoothstep(1.08, 1.14, edge);
  // shadow along the edge of the grass
  c *= 1.0 - 0.3 * smoothstep(1.38, 1.12, edge);
  // the road is paler in its middle
  vec3 earth = dirt * mix(vec3(1.0), season, 0.4) * (1.0 + near.g * 0.45 + 0.12 * (1.0 - smoothstep(0.0, 0.9, road)));
  earth *= 1.0 - 0.22 * smoothstep(0.98, 1.1, edge);
  // rain darkens the road and forms puddles in its hollows
  float low = cloud - near.b * 0.25;
  float puddle = wet * smoothstep(0.09, 0.13, low) * smoothstep(1.02, 0.9, edge);
  // darkens the mud at the shallow rim of a puddle
  earth *= 1.0 - wet * (0.3 + 0.08 * smoothstep(0.03, 0.09, low));
  earth = mix(earth, sky * 0.8, puddle * mix(0.4, 0.75, smoothstep(0.1, 0.3, low)));
  c = mix(c, earth, worn);

  // the beach gets narrower towards both ends of the sea, and ends there
  float wide = 6.5 * smoothstep(0.0, 0.9, vShore.y);
  float beach = smoothstep(-0.15, 0.15, vShore.x + wide - frayed * 2.0);
  beach *= smoothstep(0.01, 0.1, vShore.y * (1.0 + frayed));
  float washed = smoothstep(-1.5, -0.5, vShore.x + cloud);
  // the noise keeps the pale sand from looking like a white sheet at noon
  return mix(c, mix(sand, wetSand, washed) * (0.84 + near.g * 0.3 + cloud * 0.14), beach);
}`;

/** Builds meadow, dirt road and beach. The season sets the material's colour, which tints the grass. */
export function buildGround(): MeshLambertMaterial {
  // the ground fills most of the view, and soil doesn't shine: the cheapest lighting is enough
  const material = new MeshLambertMaterial({ vertexColors: true, ...GROUND_STENCIL });
  setSurfaceShader(material, {
    uniforms: {
      roads: { value: PATHS.map((path) => new Vector4(...path)) },
      trodden: { value: GRASSLESS_CIRCLES },
      dirt: { value: DIRT },
      frost: { value: FROST },
      sand: { value: SAND },
      wetSand: { value: WET_SAND },
      sky: { value: fog.color },
      moonlit: moonlitShare,
      ...groundUniforms,
    },
    attributes: 'attribute vec2 shore;',
    varyings: 'varying vec2 vSpot, vShore;',
    vertexCode: 'vSpot = position.xz; vShore = shore;',
    fragmentFunctions: GROUND_SHADER,
    colorCode: 'diffuseColor.rgb = groundPaint(vColor.rgb, diffuseColor.rgb);',
  });
  const ground = new Mesh(makeGroundGeometry(), material);
  ground.receiveShadow = true;
  ground.renderOrder = 1; // drawn late: the graphics card then skips the parts that other things cover
  scene.add(ground);
  return material;
}
