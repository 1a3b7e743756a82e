import { BufferGeometry, Color, Float32BufferAttribute, Group, Mesh, PlaneGeometry } from 'three';
import { clamp, lerp, smoothstep } from '../../engine/core/maths';
import { add, stdMat } from '../../engine/core/meshes';
import { noise2 } from '../../engine/core/random';
import { gBox, gCyl, moveVertices } from '../../engine/core/shapes';
import { mergeModel } from '../../engine/models/merge';
import { palette } from '../../engine/models/palette';
import { makeWater } from '../scenery/water';
import { buildPaving, PAVED_AREA, QUAY_Z } from './paving';

/** Distance from a point to the shore in metres; negative in the water. */
function shoreDistance(x: number, z: number): number {
  const back = smoothstep(clamp((-30 - z) / 36, 0, 1));
  const side = 36 + 22 * back - Math.abs(x) + 3 * noise2(0.11 * x + 3, 0.13 * z) - 1.5;
  const far = z + 92 + 8 * noise2(0.07 * x, 5);
  // in front of the square the water reaches the quay's wall; beside it there is a beach
  const front = lerp(
    QUAY_Z - 2.5,
    QUAY_Z + 2.6 + noise2(0.3 * x, 9),
    clamp(Math.abs(x) - 27, 0, 2) / 2,
  );
  return Math.min(side, front - z, far);
}

/** Height of the land in metres; flat where people walk. */
function landHeight(x: number, z: number): number {
  const d = shoreDistance(x, z);
  if (d < 2) return Math.max(-2.5, -0.75 + 0.33 * d);
  const hill = smoothstep(clamp((-39 - z) / 26, 0, 1)) * smoothstep(clamp(d / 16, 0, 1));
  const rise = 4 + 11 * noise2(0.045 * x + 7, 0.05 * z - 2);
  return -0.09 + hill * rise;
}

const SAND = new Color(0xe9d9ab);
const GRASS = [new Color(0x8bb955), new Color(0x6fa548), new Color(0x4f8a48)] as const;
const tone = new Color();

/** Builds the land on which the village stands, with hills behind it. */
function buildLand(): Mesh {
  const shape = moveVertices(new PlaneGeometry(132, 112, 66, 56).rotateX(-Math.PI / 2), (p) => {
    p.z -= 42;
    p.y = landHeight(p.x, p.z);
  }).toNonIndexed();
  const at = shape.getAttribute('position');
  const colours: number[] = [];
  for (let i = 0; i < at.count; i += 3) {
    // one colour for each triangle
    const [x, y, z] = (['getX', 'getY', 'getZ'] as const).map(
      (get) => (at[get](i) + at[get](i + 1) + at[get](i + 2)) / 3,
    ) as [number, number, number];
    const grass = clamp((shoreDistance(x, z) - 4 + 2.5 * noise2(0.4 * x, 0.4 * z)) / 1.5, 0, 1);
    tone.copy(GRASS[0]).lerp(GRASS[1], noise2(0.21 * x, 0.21 * z));
    tone.lerp(GRASS[2], clamp(y / 8, 0, 1));
    tone.lerpColors(SAND, tone, grass);
    for (let k = 0; k < 3; k++) colours.push(...tone.toArray());
  }
  shape.setAttribute('color', new Float32BufferAttribute(colours, 3));
  shape.computeVertexNormals();
  const mesh = new Mesh(shape, stdMat(0xffffff, { vertexColors: true, roughness: 1 }));
  mesh.receiveShadow = true;
  return mesh;
}

const STONES = palette({
  pale: [0xd6cfc0],
  dark: [0x8f4f3c],
  blue: [0x3a6c90],
  gold: [0xcf9c40],
  stone: [0x9a9284],
  cope: [0xaca290],
  wet: [0x6f6a60],
});

/** Position of the compass rose in the pavement, the village's centre. */
export const COMPASS_ROSE = { x: 0, z: -9 };

/** Adds the compass rose: flat stones in four colours, with north towards the hills. */
function addCompassRose(group: Group, x: number, z: number): void {
  const { pale, dark, blue, gold } = STONES();
  const flat = (r: number, material = pale, y = 0.02) => {
    add(group, gCyl(r, r, 0.01, 40), material, x, y, z, false).receiveShadow = true;
  };
  flat(3.7, dark);
  flat(3.45, pale, 0.026);
  flat(2.9, blue, 0.032);
  flat(2.72, pale, 0.038);
  for (let k = 0; k < 16; k++) {
    const long = k % 4 === 0 ? 3.3 : k % 2 === 0 ? 2.4 : 0;
    const turn = (k * Math.PI) / 8;
    if (!long) continue;
    for (const side of [-1, 1]) {
      const ray = new BufferGeometry();
      const wide = 0.42 * side;
      const points = [0, 0, 0, wide, 0, -0.55, 0, 0, -long];
      const order =
        side > 0 ? points : [...points.slice(0, 3), ...points.slice(6), ...points.slice(3, 6)];
      ray.setAttribute('position', new Float32BufferAttribute(order, 3));
      ray.computeVertexNormals();
      const paint = side < 0 ? gold : k % 4 === 0 ? dark : blue;
      const mesh = add(group, ray, paint, x, k % 4 === 0 ? 0.052 : 0.047, z, false);
      mesh.rotation.y = turn;
      mesh.receiveShadow = true;
    }
  }
}

/** Adds the quay's wall with its coping stones. */
function addQuayWall(group: Group): void {
  const { stone, cope, wet } = STONES();
  const { x0, x1, z1 } = PAVED_AREA;
  const wide = x1 - x0;
  add(group, gBox(wide, 1.6, 0.7), stone, 0, -0.82, z1 - 0.05).receiveShadow = true;
  add(group, gBox(wide, 0.5, 0.74), wet, 0, -0.5, z1 - 0.05, false);
  for (let k = 0; k < 27; k++) {
    const x = x0 + 1 + 2 * k;
    const slab = add(group, gBox(1.94, 0.16, 0.86), k % 3 ? cope : stone, x, 0.02, z1 - 0.1, false);
    slab.receiveShadow = true;
  }
}

const DEEP_WATER = new Color(0x1f74b0);
const BLUE_WATER = new Color(0x3193c8);
const SHALLOW_WATER = new Color(0x63cfd0);
const water = new Color();

/** Builds land, paving and sea. */
export function buildPortGround() {
  const stones = new Group();
  addCompassRose(stones, COMPASS_ROSE.x, COMPASS_ROSE.z);
  addQuayWall(stones);
  const sea = makeWater({
    size: [320, 220],
    cells: [64, 44],
    at: [0, -0.32, 30],
    amp: 0.13,
    colour: (x, z) => {
      const out = -shoreDistance(x, z);
      water.lerpColors(SHALLOW_WATER, BLUE_WATER, smoothstep(clamp(out / 13, 0, 1)));
      return water.lerp(DEEP_WATER, clamp((out - 14) / 55, 0, 1));
    },
  });
  sea.mesh.material.roughness = 0.5; // prevents harsh reflections of the lamps near the quay
  return { sea, still: [buildLand(), buildPaving(), mergeModel(stones)] };
}
