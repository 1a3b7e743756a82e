/*
 * Builds one mesh for the streams, lagoon and pool and paints it in a fragment shader. A signed
 * bank distance joins these shapes into one outline. createStreams lays a grid over the valley,
 * keeps the cells in or near water, and stores the bank distance and the result of flowAt at each
 * vertex. The GPU interpolates both across the triangles, and the shader derives depth colours,
 * current, foam and the earthy margin from them. Later changes for day and night touch only the
 * material, so the geometry is built once.
 */
import { BufferAttribute, BufferGeometry, Mesh } from 'three';
import { clamp, smoothstep } from '../../engine/core/maths';
import { stdMat } from '../../engine/core/meshes';
import { setSurfaceShader } from '../../engine/world/surface-shader';
import { glitter } from '../../places/scenery/water';
import {
  type Ellipse,
  type Polyline,
  segmentDirection,
  VALE_LAGOA,
  VALE_POCO,
  VALE_RIO_W,
  VALE_RIOS,
  VALE_RX,
  VALE_RZ,
  valeDistLinha,
  valeE,
  valeEll,
} from '../shape';

/** Distance in metres from a point inside an ellipse to its rim; negative outside. */
function rimDistance(x: number, z: number, ellipse: Ellipse): number {
  // The result is an estimate: the remaining relative distance divided by its change per metre.
  // With radii 10 and 5, a point 8 m from the centre along x and a relative distance of 0.8, the
  // gradient is 0.08 / 0.8 = 0.1 and the result is 2 m.
  const relativeDistance = valeEll(x, z, ellipse);
  // change of `relativeDistance` per metre
  const distanceGradient =
    Math.hypot((x - ellipse.x) / ellipse.radiusX ** 2, (z - ellipse.z) / ellipse.radiusZ ** 2) /
    (relativeDistance || 1);
  // At the exact centre the gradient is 0, so 1 / radiusZ replaces it and the result is radiusZ.
  // Along x the estimate can approach radiusX, which the upper limit cuts off if it is larger. Far
  // outside, the value stops at -20.
  return clamp(
    (1 - relativeDistance) / (distanceGradient || 1 / ellipse.radiusZ),
    -20,
    ellipse.radiusZ,
  );
}

/**
 * The larger distance wins, so a point inside either ellipse counts as water even if it is far
 * from the other one.
 */
const stillWaterBankDistance = (x: number, z: number) =>
  Math.max(rimDistance(x, z, VALE_LAGOA), rimDistance(x, z, VALE_POCO));

/** Distance in metres from a point in the streams, the lagoon or the pool to the bank; negative on land. */
export const bankDistance = (x: number, z: number): number =>
  Math.max(
    VALE_RIO_W - Math.min(...VALE_RIOS.map((stream) => valeDistLinha(x, z, stream).distance)),
    stillWaterBankDistance(x, z),
  );

/** Height of the water's surface, in metres. */
const WATER_LEVEL = -0.2;
/** Size of a cell of the water's mesh, in metres. */
const CELL_SIZE = 0.7;
/** How far the mesh continues under the banks, in metres. */
const BANK_OVERLAP = 0.75;

/** Returns the distances from the stream's source and from its middle line, and the current's speed from 0 to 1. */
function flowAt(x: number, z: number) {
  // Every stream is measured, and the nearest one decides the flow. On a tie the earlier stream
  // stays, because the comparison is strict. Points in still water also get the coordinates of
  // their nearest stream.
  const nearestPoints = VALE_RIOS.map((stream) => ({ stream, ...valeDistLinha(x, z, stream) }));
  const { stream, segmentIndex, segmentShare, distance } = nearestPoints.reduce((a, b) =>
    b.distance < a.distance ? b : a,
  );
  const pointAt = (pointIndex: number) => stream[pointIndex] as Polyline[0];
  const segmentLength = (segment: number) =>
    Math.hypot(
      pointAt(segment + 1)[0] - pointAt(segment)[0],
      pointAt(segment + 1)[1] - pointAt(segment)[1],
    );
  // Adds the part covered of the current segment to the full lengths of those before it. With
  // lengths 10, 6 and 8, index 2 and share 0.25, this gives 2 + 10 + 6 = 18.
  let distanceFromSource = segmentShare * segmentLength(segmentIndex);
  for (let segment = 0; segment < segmentIndex; segment++)
    distanceFromSource += segmentLength(segment);
  const [directionX, directionZ] = segmentDirection(stream, segmentIndex);
  // The sign of this cross product tells the two sides of the stream apart, so that the streak
  // pattern isn't mirrored at the middle line. With a direction of (1, 0), points at greater z are
  // positive.
  const sideDistance =
    (x - pointAt(segmentIndex)[0]) * -directionZ + (z - pointAt(segmentIndex)[1]) * directionX < 0
      ? -distance
      : distance;
  // The speed is 1 in a stream outside the still water, falls from the rim inwards, and is 0 from
  // 2.5 m inside the lagoon or pool. The shader uses it to blend from streaks to ripples.
  return [
    distanceFromSource,
    sideDistance,
    1 - smoothstep(clamp(stillWaterBankDistance(x, z) / 2.5, 0, 1)),
  ] as const;
}

/**
 * Varying names must match those declared in createStreams. The order of layers matters: earth
 * covers the foam where the uneven bank distance is below 0.14, which includes the mesh under the
 * banks; night then darkens everything; glitter comes last, so that the darkening doesn't swallow
 * it. In 'drawn', a width of 0.06 with a 'pixel' of 0.06 gives a peak of 0.5 instead of 1.
 */
const STREAM_SHADER = `
uniform sampler2D grain;
uniform vec4 glitter;
uniform float clock, night;

// Returns how visible a line is: 1 where 'off' is 0, and 0 where it is greater than 'wide'. A line finer than a pixel
// becomes paler, because it would look dotted otherwise.
float drawn(float off, float wide) {
  float pixel = 1.4 * fwidth(off);
  return (1.0 - smoothstep(0.0, wide + pixel, abs(off))) * wide / (wide + pixel);
}

// vSpot is the position in metres, vDeep the distance from the bank, vFlow the result of flowAt,
// and vEye the position relative to the camera. 'c' is the water's colour so far.
vec4 streamPaint() {
  // two layers of noise that drift in opposite directions
  float slow = texture2D(grain, vSpot / 13.0 + clock * vec2(0.008, 0.011)).b;
  float chop = texture2D(grain, vSpot / 8.0 - clock * vec2(0.013, 0.006)).b;
  float into = vDeep + (slow - 0.5) * 0.3; // distance from the bank, made uneven

  vec3 c = mix(vec3(0.42, 0.84, 0.82), vec3(0.2, 0.62, 0.84), smoothstep(0.2, 2.1, into));
  c = mix(c, vec3(0.13, 0.47, 0.74), smoothstep(2.2, 6.0, into));

  // long bright streaks that move with the current. They lie where two layers of noise, 'thread' and 'other', have the
  // same value. 'run' is the position in the moving water.
  vec2 run = vec2(vFlow.x - clock * 1.5, vFlow.y);
  float thread = texture2D(grain, run * vec2(0.035, 0.3)).b;
  float other = texture2D(grain, vec2(run.x - clock * 0.7, run.y) * vec2(0.05, 0.42) + 0.4).b;
  float lines = drawn(thread - other, 0.06);
  float ripple = drawn(slow - chop, 0.035);
  c += mix(0.16 * ripple, 0.3 * lines, vFlow.z);

  // foam along the banks and below the waterfall; 'fall' is the distance from the waterfall
  float edge = 1.0 - smoothstep(0.1, 0.24 + 0.14 * sin(clock * 1.3 + slow * 9.0), into - 0.2);
  float fall = distance(vSpot, vec2(0.0, -39.0)) + (chop - 0.5) * 3.0;
  float churn = 1.0 - smoothstep(1.6, 4.2, fall);
  float rings = (1.0 - smoothstep(0.0, 0.2, abs(fract(fall * 0.55 - clock * 0.5) - 0.5))) * smoothstep(8.5, 3.5, fall);
  c = mix(c, vec3(0.96, 1.0, 1.0), max(0.65 * edge, max(0.9 * churn, 0.35 * rings)));

  // the bank's earth at the water's edge
  vec3 earth = vec3(0.36, 0.28, 0.19) * (0.8 + 0.5 * chop);
  c = mix(earth, c, smoothstep(0.14, 0.2, into));

  // at night the water is dark and nearly grey, so that the moon's reflection stands out
  float grey = dot(c, vec3(0.3, 0.6, 0.1));
  c = mix(c, mix(vec3(grey), c, 0.2) * vec3(0.46, 0.58, 0.6), night);

  // the water glitters in the direction of the sun or moon; 'aside' is how far a point lies to the side of that
  // direction, relative to its distance from the camera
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
  // These lists run in parallel: vertex i has three numbers in positions, one in bankDistances and
  // three in flowValues. Extend them together, or the attributes shift against each other.
  const positions: number[] = [];
  const bankDistances: number[] = [];
  const flowValues: number[] = [];
  const vertexIndices: number[] = [];
  const vertexByCell = new Map<string, number>();
  const vertexAt = (column: number, row: number) => {
    const key = `${column},${row}`;
    const existingVertex = vertexByCell.get(key);
    // Compares with undefined because index 0 is a valid vertex. Neighbouring cells share their
    // corners this way, which also lets the normals blend across cells.
    if (existingVertex !== undefined) return existingVertex;
    const x = column * CELL_SIZE;
    const z = row * CELL_SIZE;
    // Lowers the surface where valeE exceeds 0.985. At 1.0 the drop is 0.1 * 0.9 = 0.09 m, so the
    // height is -0.29; the drop can't exceed 0.6 m.
    const distanceOutside = clamp(60 * (valeE(x, z) - 0.985), 0, 6);
    positions.push(x, WATER_LEVEL - 0.1 * distanceOutside, z);
    bankDistances.push(bankDistance(x, z));
    flowValues.push(...flowAt(x, z));
    // The size is read before the entry is added, so the new vertex gets the next free index.
    vertexByCell.set(key, vertexByCell.size);
    return vertexByCell.size - 1;
  };
  const cellCountX = Math.ceil((1.2 * VALE_RX) / CELL_SIZE);
  const cellCountZ = Math.ceil(VALE_RZ / CELL_SIZE);
  for (let row = -cellCountZ; row < cellCountZ; row++) {
    for (let column = -cellCountX; column < cellCountX; column++) {
      const x = (column + 0.5) * CELL_SIZE;
      const z = (row + 0.5) * CELL_SIZE;
      // Only the centre is tested, so a corner can lie about 0.5 m further out, half the diagonal
      // of a cell.
      if (bankDistance(x, z) < -BANK_OVERLAP || valeE(x, z) > 1.06) continue;
      const northWest = vertexAt(column, row);
      const northEast = vertexAt(column + 1, row);
      const southWest = vertexAt(column, row + 1);
      const southEast = vertexAt(column + 1, row + 1);
      // Both triangles run anticlockwise seen from above, so their front faces and computed
      // normals point up.
      vertexIndices.push(northWest, southWest, northEast, northEast, southWest, southEast);
    }
  }
  const geometry = new BufferGeometry().setIndex(vertexIndices);
  const setAttribute = (name: string, values: number[], size: number) =>
    geometry.setAttribute(name, new BufferAttribute(new Float32Array(values), size));
  setAttribute('position', positions, 3);
  setAttribute('deep', bankDistances, 1);
  setAttribute('flow', flowValues, 3);
  // Needs the index and the positions, so it must follow both.
  geometry.computeVertexNormals();

  const nightUniform = { value: 0 };
  const material = stdMat(0xffffff, {
    roughness: 0.3,
    emissive: 0x1a6a9a,
    emissiveIntensity: 0.12,
  });
  material.flatShading = false;
  // vSpot stays in the mesh's own coordinates, so the patterns and the waterfall's foam keep their
  // place in the valley. Only vEye uses world coordinates, because it is compared with the camera.
  setSurfaceShader(material, {
    uniforms: { night: nightUniform, glitter: { value: glitter } },
    attributes: 'attribute float deep; attribute vec3 flow;',
    varyings: 'varying vec2 vSpot, vEye; varying float vDeep; varying vec3 vFlow;',
    vertexCode: `vSpot = position.xz; vDeep = deep; vFlow = flow;
vEye = (modelMatrix * vec4(position, 1.0)).xz - cameraPosition.xz;`,
    fragmentFunctions: STREAM_SHADER,
    colorCode: 'diffuseColor = streamPaint();',
  });
  const mesh = new Mesh(geometry, material);
  mesh.receiveShadow = true;
  return {
    mesh,
    // Expects 0 for day to 1 for night. The water's own glow fades as the shader darkens the
    // colour: at 0.5 its intensity is 0.06.
    setNight: (night: number) => {
      material.emissiveIntensity = 0.12 * (1 - night);
      nightUniform.value = night;
    },
  };
}
