import {
  BufferAttribute,
  BufferGeometry,
  Color,
  type ColorRepresentation,
  Mesh,
  MeshLambertMaterial,
} from 'three';
import { clamp } from '../../engine/core/maths';
import { setSurfaceShader } from '../../engine/world/surface-shader';

/** The ground of an open place, in the place's coordinates. */
interface SoilOptions {
  /** centre and half the size in metres; the grid is finest around the centre */
  x: readonly [middle: number, halfSize: number];
  z: readonly [middle: number, halfSize: number];
  /** number of grid cells in x and z */
  cells: readonly [cellsX: number, cellsZ: number];
  waterlineHeight: number;
  /** metres of height that the ground loses for each metre towards the water */
  slope?: number;
  /** distance in metres from the waterline: positive in the water, negative on land */
  offshoreDistance(x: number, z: number): number;
  /** distance in metres from the edge of the grass: positive on the grass, negative beyond it */
  distanceIntoGrass(x: number, z: number): number;
  /** distance in metres from the edge of the path: positive beside the path, negative on it */
  pathDistance(x: number, z: number): number;
  /** darkness under trees, 0 to 1 */
  treeShade?(x: number, z: number): number;
  /** distance in metres from a river's bank, positive inside the river's bed, where the ground has a hole */
  distanceIntoRiver?(x: number, z: number): number;
  colours: { grass: number; dry: number; dirt: number; sand: number; wet: number; rim?: number };
}

/**
 * Shader code of the ground. It draws the borders of sand, grass and paths in more detail than the grid has.
 * `vSpot` is the point on the ground. `vLie` contains its distances from the water, the grass and the path, and the
 * shade of trees. `near` is a texture of small details, `cloud` one of large light and dark patches. `lee` brightens
 * one side of these patches, so that they look like low rises.
 */
const SOIL_SHADER = `
uniform sampler2D grain;
uniform vec3 grass, dry, dirt, sand, wet;

/** Colours the sand: low dunes with ripples, wet near the water, and a line that the last tide has left. */
vec3 sandPaint(vec3 near, float cloud, float lee) {
  float tide = vLie.x + cloud * 0.9;
  float damp = 0.3 * smoothstep(-3.6, -2.1, tide) + 0.7 * smoothstep(-1.3, -0.4, tide);
  float ripple = sin(7.0 * vSpot.y + 2.6 * vSpot.x + 15.0 * cloud + 3.0 * near.b);
  float shade = 0.5 * lee + 0.03 * ripple * smoothstep(-0.1, 0.12, cloud + 0.4 * near.b);
  float left = 1.0 - smoothstep(0.05, 0.2, abs(tide + 2.1 + 0.5 * near.b));
  shade -= 0.3 * left * smoothstep(-0.12, 0.1, near.g + near.b);
  return mix(sand, wet, damp) * (1.0 + (1.0 - damp) * shade + near.g * 0.2 + cloud * 0.1);
}

vec3 soilPaint() {
  vec4 fine = texture2D(grain, vSpot / 5.0);
  vec3 near = fine.rgb - 0.5; // small details
  float cloud = texture2D(grain, vSpot / 19.0).b - 0.5; // large light and dark patches
  // looks as if the ground rose and fell a little: one side of each rise is brighter
  float lee = texture2D(grain, (vSpot + vec2(0.9, -0.7)) / 19.0).b - 0.5 - cloud;
  // makes the borders of grass and paths uneven
  float frayed = near.b * 0.3 + cloud * 0.6 + near.r * 0.25;
  float patches = texture2D(grain, vSpot / 31.0 + 0.3).b - 0.5 + cloud * 0.35;
  vec3 c = mix(grass, dry, smoothstep(-0.1, 0.22, patches)) * (1.0 + near.r * 0.5 + cloud * 0.12 + lee * 0.5);
  // 'c' is the colour of the ground so far
  float daisies = smoothstep(0.2, 0.5, fine.a) * step(0.02, patches) * step(0.6, vLie.y);
  c = mix(c, mix(vec3(1.0), vec3(1.0, 0.8, 0.2), smoothstep(0.7, 0.95, fine.a)), daisies);
  c = mix(sandPaint(near, cloud, lee), c, smoothstep(-0.12, 0.12, vLie.y + frayed));
  float worn = 1.0 - smoothstep(0.0, 0.25, vLie.z + frayed * 0.7);
  c = mix(c, dirt * (1.0 + near.g * 0.45), worn * 0.92);
  return c * (1.0 - 0.45 * vLie.w);
}`;

/**
 * Shader code that cuts the river's bed out of the ground and gives it a mossy bank with pebbles. `vCut` is the
 * distance into the river, `near` a texture of small details, `cloud` one of large light and dark patches.
 */
const BANK_SHADER = `
uniform vec3 rim;

vec3 soilWithRim() {
  vec3 near = texture2D(grain, vSpot / 3.0).rgb - 0.5;
  float cloud = texture2D(grain, vSpot / 9.0).b - 0.5;
  float into = vCut + cloud * 0.35 + near.r * 0.12; // distance from the bank, made uneven
  if (into > 0.0) discard;
  vec3 bank = rim * (1.0 + near.g * 0.9 + cloud * 0.3);
  return mix(soilPaint(), bank, 0.85 * smoothstep(-0.75, -0.3, into + near.b * 0.5));
}`;

/** Maps a coordinate of an even grid, -1 to 1, to one of a grid that is finer around its centre. */
const moveTowardsCentre = (coordinate: number) => 0.45 * coordinate + 0.55 * coordinate ** 3;
/** Corners of a cell's two triangles. */
const CELL_TRIANGLES = [0, 2, 1, 1, 2, 3];

/** Builds the ground of an open place. */
export function makeSoil({ colours, waterlineHeight, slope = 0.16, ...soil }: SoilOptions): Mesh {
  const [cellsX, cellsZ] = soil.cells;
  const gridCoordinate = ([middle, halfSize]: SoilOptions['x'], index: number, cellCount: number) =>
    middle + halfSize * moveTowardsCentre((2 * index) / cellCount - 1);
  const points: number[] = [];
  const borderDistances: number[] = [];
  const riverDistances: number[] = [];
  const faces: number[] = [];
  for (let j = 0; j <= cellsZ; j++) {
    for (let i = 0; i <= cellsX; i++) {
      const x = gridCoordinate(soil.x, i, cellsX);
      const z = gridCoordinate(soil.z, j, cellsZ);
      const offshoreDistance = soil.offshoreDistance(x, z);
      points.push(x, clamp(waterlineHeight - slope * offshoreDistance, -2, -0.015), z);
      borderDistances.push(
        offshoreDistance,
        soil.distanceIntoGrass(x, z),
        soil.pathDistance(x, z),
        soil.treeShade?.(x, z) ?? 0,
      );
      if (soil.distanceIntoRiver) riverDistances.push(soil.distanceIntoRiver(x, z));
      const corner = j * (cellsX + 1) + i;
      const corners = [corner, corner + 1, corner + cellsX + 1, corner + cellsX + 2];
      if (i < cellsX && j < cellsZ)
        faces.push(...CELL_TRIANGLES.map((cornerIndex) => corners[cornerIndex] as number));
    }
  }
  const geometry = new BufferGeometry().setIndex(faces);
  geometry.setAttribute('position', new BufferAttribute(new Float32Array(points), 3));
  geometry.setAttribute('lie', new BufferAttribute(new Float32Array(borderDistances), 4));
  if (soil.distanceIntoRiver)
    geometry.setAttribute('cut', new BufferAttribute(new Float32Array(riverDistances), 1));
  geometry.computeVertexNormals();
  const material = new MeshLambertMaterial();
  const colourUniform = (colour: ColorRepresentation) => ({ value: new Color(colour) });
  setSurfaceShader(material, {
    uniforms: Object.fromEntries(
      Object.entries(colours).map(([name, colour]) => [name, colourUniform(colour)]),
    ),
    attributes: `attribute vec4 lie;${soil.distanceIntoRiver ? ' attribute float cut;' : ''}`,
    varyings: `varying vec2 vSpot; varying vec4 vLie;${soil.distanceIntoRiver ? ' varying float vCut;' : ''}`,
    vertexCode: `vSpot = position.xz; vLie = lie;${soil.distanceIntoRiver ? ' vCut = cut;' : ''}`,
    fragmentFunctions: soil.distanceIntoRiver ? SOIL_SHADER + BANK_SHADER : SOIL_SHADER,
    colorCode: `diffuseColor.rgb = ${soil.distanceIntoRiver ? 'soilWithRim' : 'soilPaint'}();`,
  });
  const ground = new Mesh(geometry, material);
  ground.receiveShadow = true;
  ground.renderOrder = 1; // drawn after most other things, so that the GPU skips the pixels that they hide
  return ground;
}
