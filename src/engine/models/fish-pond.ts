import { BufferAttribute, BufferGeometry, Group, type Material, MeshStandardMaterial } from 'three';
import { add, addGroup, stdMat } from '../core/meshes';
import { ball, gBox, gCyl, pipeGeometry } from '../core/shapes';
import { mergeModel } from './merge';
import { mats, smooth } from './palette';

/** Returns the distance in metres from the pond's middle to its shore, at an angle from +x. */
const shoreRadius = (angle: number) =>
  4.6 * (1 + 0.07 * Math.sin(3 * angle) + 0.05 * Math.sin(5 * angle + 1.3));

/** Returns a flat disc whose radius at each angle is given by `radiusAt`. */
function discGeometry(radiusAt: (angle: number) => number, sideCount: number): BufferGeometry {
  const points = [0, 0, 0];
  const faces: number[] = [];
  for (let i = 0; i < sideCount; i++) {
    const angle = (i / sideCount) * Math.PI * 2;
    points.push(Math.cos(angle) * radiusAt(angle), 0, Math.sin(angle) * radiusAt(angle));
    faces.push(0, 1 + ((i + 1) % sideCount), 1 + i);
  }
  const geometry = new BufferGeometry();
  geometry.setAttribute('position', new BufferAttribute(new Float32Array(points), 3));
  geometry.setIndex(faces);
  geometry.computeVertexNormals();
  return geometry;
}

/** Water lilies: angle around the pond, distance from its middle as a share of the way to the shore, scale. */
const LILIES = [
  [0.6, 0.55, 1],
  [2.2, 0.7, 0.8],
  [3.6, 0.45, 0.9],
  [4.6, 0.75, 0.7],
  [5.6, 0.35, 0.85],
] as const;

/** Angles at which reeds grow on the shore. */
const REED_ANGLES = [1.7, 2, 2.9, 3.3, 4.3, 4.6, 5.3];

/** Builds the fish pond with a pier on its east side. The returned `water` is the material of its surface. */
export function buildFishPond() {
  const group = new Group();
  const addSurface = (geometry: BufferGeometry, mat: Material, y: number) => {
    const disc = add(group, geometry, mat, 0, y, 0, false);
    disc.receiveShadow = true;
    return disc;
  };
  addSurface(
    discGeometry((angle) => shoreRadius(angle) + 0.75, 48),
    stdMat(0xc9b27a, { roughness: 1 }),
    0.012,
  );
  const deepWater = discGeometry((angle) => 0.62 * shoreRadius(angle), 40);
  addSurface(deepWater, new MeshStandardMaterial({ color: 0x2f7fb0, roughness: 0.35 }), 0.03);
  const water = new MeshStandardMaterial({
    color: 0x4aa8d8,
    emissive: 0x0d3550,
    emissiveIntensity: 0.35,
    roughness: 0.25,
    transparent: true,
    opacity: 0.82,
  });
  addSurface(discGeometry(shoreRadius, 48), water, 0.045);

  const lilyPadMaterial = smooth(0x4f9a4a);
  for (const [angle, distanceShare, size] of LILIES) {
    const radius = shoreRadius(angle) * distanceShare;
    const lily = addGroup(
      group,
      [Math.cos(angle) * radius, 0.065, Math.sin(angle) * radius],
      [0, angle, 0],
      size,
    );
    add(lily, gCyl(0.42, 0.42, 0.03, 18), lilyPadMaterial);
    if (size > 0.85) addFlower(lily);
  }
  const { brown: stem } = mats();
  const cattailMaterial = smooth(0x6b4422);
  for (const angle of REED_ANGLES) {
    const radius = shoreRadius(angle) + 0.15;
    const tuft = addGroup(
      group,
      [Math.cos(angle) * radius, 0, Math.sin(angle) * radius],
      [0, angle * 3, 0],
    );
    for (const [i, height] of [0.9, 1.1, 1.3].entries()) {
      const reed = addGroup(
        tuft,
        [0.13 * (i - 1), 0, 0.1 * (i % 2)],
        [0.05 * i, 0, 0.07 * (1 - i)],
      );
      add(reed, gCyl(0.018, 0.025, height, 5), stem, 0, height / 2);
      add(reed, gCyl(0.045, 0.045, 0.22, 7), cattailMaterial, 0, height - 0.06);
    }
  }
  addPier(group);
  return mergeModel({ group, water });
}

function addFlower(lily: Group) {
  const { pink, corn } = mats();
  for (let i = 0; i < 6; i++) {
    const petal = add(lily, ball(0.09, 8, 6), pink, 0, 0.09, 0, false);
    petal.position.x = Math.cos((i / 6) * 6.28) * 0.09;
    petal.position.z = Math.sin((i / 6) * 6.28) * 0.09;
    petal.scale.set(0.8, 1.3, 0.8);
  }
  add(lily, ball(0.05, 8, 6), corn, 0, 0.15, 0, false);
}

/** Where the pier begins and ends, in metres east of the pond's middle. */
export const PIER = { startX: shoreRadius(0) - 1.9, endX: shoreRadius(0) + 0.9 };

function addPier(group: Group) {
  const { plank, darkWood, iron } = mats();
  const oldPlank = stdMat(0x8a5e34);
  const plankCount = Math.floor((PIER.endX - PIER.startX) / 0.38) + 1;
  for (let i = 0; i < plankCount; i++) {
    add(group, gBox(0.34, 0.08, 1.3), i % 3 ? plank : oldPlank, PIER.startX + 0.38 * i, 0.2, 0);
  }
  for (const x of [PIER.startX, (PIER.startX + PIER.endX) / 2, PIER.endX]) {
    for (const z of [-0.6, 0.6]) add(group, gCyl(0.07, 0.08, 0.75, 7), darkWood, x, 0.14, z);
  }
  const bucket = addGroup(group, [PIER.endX - 0.2, 0.24, -0.38]);
  add(bucket, pipeGeometry(0.15, 0.11, 0.24, 12), iron, 0, 0.12);
  add(bucket, gCyl(0.135, 0.135, 0.02, 12), smooth(0x4aa8d8), 0, 0.19, 0, false);
}
