import { BufferGeometry, Color, Float32BufferAttribute, Group, Mesh, PlaneGeometry } from 'three';
import { clamp, lerp, smoothstep } from '../../engine/core/maths';
import { add, stdMat } from '../../engine/core/meshes';
import { noise2 } from '../../engine/core/random';
import { gBox, gCyl, moveVertices } from '../../engine/core/shapes';
import { mergeModel } from '../../engine/models/merge';
import { sharedMaterials } from '../../engine/models/palette';
import { makeWater } from '../scenery/water';
import { buildPaving, PAVED_AREA, QUAY_Z } from './paving';

/** Distance from a point to the shore in metres; negative in the water. */
function shoreDistance(x: number, z: number): number {
  // towards the north the land gets wider, by up to 22 m on each side
  const widening = smoothstep(clamp((-30 - z) / 36, 0, 1));
  const sideDistance = 36 + 22 * widening - Math.abs(x) + 3 * noise2(0.11 * x + 3, 0.13 * z) - 1.5;
  const northDistance = z + 92 + 8 * noise2(0.07 * x, 5);
  // in front of the square the water reaches the quay's wall; beside it there is a beach
  const shoreZ = lerp(
    QUAY_Z - 2.5,
    QUAY_Z + 2.6 + noise2(0.3 * x, 9),
    clamp(Math.abs(x) - 27, 0, 2) / 2,
  );
  return Math.min(sideDistance, shoreZ - z, northDistance);
}

/** Height of the land in metres; flat where people walk. */
function landHeight(x: number, z: number): number {
  const distance = shoreDistance(x, z);
  if (distance < 2) return Math.max(-2.5, -0.75 + 0.33 * distance);
  const hillShare =
    smoothstep(clamp((-39 - z) / 26, 0, 1)) * smoothstep(clamp(distance / 16, 0, 1));
  const hillHeight = 4 + 11 * noise2(0.045 * x + 7, 0.05 * z - 2);
  return -0.09 + hillShare * hillHeight;
}

const SAND_COLOUR = new Color(0xe9d9ab);
const GRASS_COLOURS = [new Color(0x8bb955), new Color(0x6fa548), new Color(0x4f8a48)] as const;
const mixedColour = new Color();

/** Builds the land on which the village stands, with hills behind it. */
function buildLand(): Mesh {
  const landGeometry = moveVertices(
    new PlaneGeometry(132, 112, 66, 56).rotateX(-Math.PI / 2),
    (vertex) => {
      vertex.z -= 42;
      vertex.y = landHeight(vertex.x, vertex.z);
    },
  ).toNonIndexed();
  const positions = landGeometry.getAttribute('position');
  const colours: number[] = [];
  for (let i = 0; i < positions.count; i += 3) {
    // each triangle has a single colour, which depends on the position of its centre
    const [x, y, z] = (['getX', 'getY', 'getZ'] as const).map(
      (getter) => (positions[getter](i) + positions[getter](i + 1) + positions[getter](i + 2)) / 3,
    ) as [number, number, number];
    const grassShare = clamp(
      (shoreDistance(x, z) - 4 + 2.5 * noise2(0.4 * x, 0.4 * z)) / 1.5,
      0,
      1,
    );
    mixedColour.copy(GRASS_COLOURS[0]).lerp(GRASS_COLOURS[1], noise2(0.21 * x, 0.21 * z));
    mixedColour.lerp(GRASS_COLOURS[2], clamp(y / 8, 0, 1));
    mixedColour.lerpColors(SAND_COLOUR, mixedColour, grassShare);
    for (let corner = 0; corner < 3; corner++) colours.push(...mixedColour.toArray());
  }
  landGeometry.setAttribute('color', new Float32BufferAttribute(colours, 3));
  landGeometry.computeVertexNormals();
  const mesh = new Mesh(landGeometry, stdMat(0xffffff, { vertexColors: true, roughness: 1 }));
  mesh.receiveShadow = true;
  return mesh;
}

const stoneMaterials = sharedMaterials({
  beige: [0xd6cfc0],
  brickRed: [0x8f4f3c],
  blue: [0x3a6c90],
  gold: [0xcf9c40],
  stone: [0x9a9284],
  copingStone: [0xaca290],
  wetStone: [0x6f6a60],
});

/** Position of the compass rose in the pavement, the village's centre. */
export const COMPASS_ROSE_POSITION = { x: 0, z: -9 };

/** Adds the compass rose: flat stones in four colours, with north towards the hills. */
function addCompassRose(group: Group, x: number, z: number): void {
  const { beige, brickRed, blue, gold } = stoneMaterials();
  const addDisc = (radius: number, material = beige, y = 0.02) => {
    add(group, gCyl(radius, radius, 0.01, 40), material, x, y, z, false).receiveShadow = true;
  };
  addDisc(3.7, brickRed);
  addDisc(3.45, beige, 0.026);
  addDisc(2.9, blue, 0.032);
  addDisc(2.72, beige, 0.038);
  for (let i = 0; i < 16; i++) {
    const rayLength = i % 4 === 0 ? 3.3 : i % 2 === 0 ? 2.4 : 0;
    const angle = (i * Math.PI) / 8;
    if (!rayLength) continue;
    for (const side of [-1, 1]) {
      const rayGeometry = new BufferGeometry();
      const halfWidth = 0.42 * side;
      const points = [0, 0, 0, halfWidth, 0, -0.55, 0, 0, -rayLength];
      const vertices =
        side > 0 ? points : [...points.slice(0, 3), ...points.slice(6), ...points.slice(3, 6)];
      rayGeometry.setAttribute('position', new Float32BufferAttribute(vertices, 3));
      rayGeometry.computeVertexNormals();
      const material = side < 0 ? gold : i % 4 === 0 ? brickRed : blue;
      const mesh = add(group, rayGeometry, material, x, i % 4 === 0 ? 0.052 : 0.047, z, false);
      mesh.rotation.y = angle;
      mesh.receiveShadow = true;
    }
  }
}

/** Adds the quay's wall with its coping stones. */
function addQuayWall(group: Group): void {
  const { stone, copingStone, wetStone } = stoneMaterials();
  const { x0, x1, z1 } = PAVED_AREA;
  const width = x1 - x0;
  add(group, gBox(width, 1.6, 0.7), stone, 0, -0.82, z1 - 0.05).receiveShadow = true;
  add(group, gBox(width, 0.5, 0.74), wetStone, 0, -0.5, z1 - 0.05, false);
  for (let i = 0; i < 27; i++) {
    const x = x0 + 1 + 2 * i;
    const slab = add(
      group,
      gBox(1.94, 0.16, 0.86),
      i % 3 ? copingStone : stone,
      x,
      0.02,
      z1 - 0.1,
      false,
    );
    slab.receiveShadow = true;
  }
}

const DEEP_WATER_COLOUR = new Color(0x1f74b0);
const BLUE_WATER_COLOUR = new Color(0x3193c8);
const SHALLOW_WATER_COLOUR = new Color(0x63cfd0);
const waterColour = new Color();

/** Builds land, paving and sea. */
export function buildPortGround() {
  const stonework = new Group();
  addCompassRose(stonework, COMPASS_ROSE_POSITION.x, COMPASS_ROSE_POSITION.z);
  addQuayWall(stonework);
  const sea = makeWater({
    size: [320, 220],
    cells: [64, 44],
    centre: [0, -0.32, 30],
    waveHeight: 0.13,
    colour: (x, z) => {
      const seaDistance = -shoreDistance(x, z);
      waterColour.lerpColors(
        SHALLOW_WATER_COLOUR,
        BLUE_WATER_COLOUR,
        smoothstep(clamp(seaDistance / 13, 0, 1)),
      );
      return waterColour.lerp(DEEP_WATER_COLOUR, clamp((seaDistance - 14) / 55, 0, 1));
    },
  });
  sea.mesh.material.roughness = 0.5; // prevents harsh reflections of the lamps near the quay
  return { sea, landMeshes: [buildLand(), buildPaving(), mergeModel(stonework)] };
}
