import {
  AdditiveBlending,
  type BufferGeometry,
  Color,
  DoubleSide,
  Float32BufferAttribute,
  Group,
  Mesh,
  MeshBasicMaterial,
} from 'three';
import { add, addGroup, stdMat } from '../../engine/core/meshes';
import { gBox, gCone, gCyl, gIco, pipeGeometry, torusGeometry } from '../../engine/core/shapes';
import { buildBarnModel } from '../../engine/models/barn';
import { houseGlow } from '../../engine/models/glow';
import { mergeModel } from '../../engine/models/merge';
import { mats, sharedMaterials, smooth } from '../../engine/models/palette';
import { buildWorkerHouse } from '../../engine/models/worker-house';
import { HOUSE_FRONT_Z } from '../../engine/models/worker-house-parts';

/** Colour of the walls in the worker's house model, which `replaceColour` replaces. */
const PLASTER_COLOUR = 0xeedcb4;
/** Scale of the houses, compared to a worker's house on the farm. */
const HOUSE_SCALE = 1.3;

/** The village's houses: x, z, level of the worker's house model, and colour of the walls. */
export const PORT_HOUSES = [
  [-19, -9, 1, 0xf4c56a],
  [-11, -9, 2, 0xe9836a],
  [11, -9, 3, 0x78b6dd],
  [19, -9, 1, 0xf7ead0],
  [-19, -21, 3, 0x8cc7a4],
  [-11, -21, 1, 0xf7ead0],
  [11, -21, 2, 0xf2b8a0],
  [19, -21, 3, 0xf4c56a],
] as const;

/** Replaces one colour in a merged model. The geometry is cloned, since other houses share it. */
function replaceColour(model: Group, oldHex: number, newHex: number): void {
  const oldColour = new Color(oldHex);
  const newColour = new Color(newHex);
  model.traverse((mesh) => {
    if (!(mesh instanceof Mesh)) return;
    const geometry = mesh.geometry.clone();
    const { color, blEmi } = geometry.attributes;
    if (!color || !blEmi) return;
    for (let i = 0; i < color.count; i++) {
      const difference =
        Math.abs(color.getX(i) - oldColour.r) +
        Math.abs(color.getY(i) - oldColour.g) +
        Math.abs(color.getZ(i) - oldColour.b);
      if (difference > 0.01) continue;
      color.setXYZ(i, newColour.r, newColour.g, newColour.b);
      blEmi.setXYZ(i, 0.2 * newColour.r, 0.2 * newColour.g, 0.2 * newColour.b);
    }
    mesh.geometry = geometry;
  });
}

const PETAL_COLOURS = [0xf06a8a, 0xf5d04a, 0xffffff, 0xd2493f];

/**
 * Builds a house with lit windows, and flowers beside its door. Also returns its footprint, the area that it covers.
 */
export function buildPortHouse([x, z, level, colour]: (typeof PORT_HOUSES)[number]) {
  const { group, body: collider } = buildWorkerHouse(level);
  replaceColour(group, PLASTER_COLOUR, colour);
  const { leaf, plank } = mats();
  const windowsAndFlowers = addGroup(group);
  const halfWidth = (collider.x1 - collider.x0) / 2;
  const wallHeight = 2 + 0.25 * (level - 1);
  for (const side of [-1, 1]) {
    const windowX = side * Math.max(halfWidth - 0.78, 0.97);
    add(
      windowsAndFlowers,
      gBox(0.5, 0.4, 0.115),
      houseGlow,
      windowX,
      0.6 * wallHeight,
      HOUSE_FRONT_Z + 0.02,
      false,
    );
    const flowerBox = addGroup(windowsAndFlowers, [0.72 * side, 0, HOUSE_FRONT_Z + 0.42]);
    add(flowerBox, gBox(0.46, 0.26, 0.3), plank, 0, 0.13, 0);
    for (let i = 0; i < 4; i++) {
      const flowerX = 0.11 * (i - 1.5);
      add(flowerBox, gIco(0.11), leaf, flowerX, 0.31, 0.05 * (i % 2), false);
      const petalMaterial = stdMat(PETAL_COLOURS[(i + level + (side > 0 ? 1 : 0)) % 4] as number);
      add(flowerBox, gIco(0.07, 1), petalMaterial, flowerX, 0.42 + 0.04 * (i % 2), 0.06, false);
    }
  }
  mergeModel(windowsAndFlowers);
  group.scale.setScalar(HOUSE_SCALE);
  group.position.set(x, 0, z);
  const footprint = {
    x0: x + HOUSE_SCALE * collider.x0,
    x1: x + HOUSE_SCALE * collider.x1,
    z0: z + HOUSE_SCALE * collider.z0,
    z1: z + HOUSE_SCALE * collider.z1,
  };
  return { group, footprint };
}

/** Builds the warehouse. Also returns its windmill's wheel, which the caller turns. */
export function buildWarehouse() {
  const { group, wheel } = buildBarnModel();
  group.scale.setScalar(0.95);
  group.position.set(-16, 0, 3.4);
  return { group, wheel };
}

/** Position of the lighthouse. */
export const LIGHTHOUSE_POSITION = { x: -23, z: 6 };
/** Height of the lighthouse's lamp, in metres. */
export const LIGHTHOUSE_LAMP_HEIGHT = 10.4;

const lighthouseMaterials = sharedMaterials(
  {
    white: [0xf6f0e2],
    red: [0xd2493f],
    darkGrey: [0x3a3f4a],
    stone: [0x9a9284],
    roof: [0xb8432f],
    blue: [0x3f6fa8],
  },
  smooth,
);

/**
 * Returns a copy of the light beam's geometry that fades to black at its far end. Black is invisible there, because the
 * beam's material only adds light to the picture.
 */
function fadeToBlack(beamGeometry: BufferGeometry): BufferGeometry {
  const geometry = beamGeometry.clone();
  const positions = geometry.getAttribute('position');
  const brightnesses = Array.from({ length: positions.count }, (_, i) =>
    positions.getY(i) > 0 ? 0 : 1,
  );
  const colours = brightnesses.flatMap((brightness) => [brightness, brightness, brightness]);
  return geometry.setAttribute('color', new Float32BufferAttribute(colours, 3));
}

/** Builds the lighthouse. Also returns its light beam, which rotates at night, and the materials of lamp and beam. */
export function buildLighthouse() {
  const group = new Group();
  group.position.set(LIGHTHOUSE_POSITION.x, 0, LIGHTHOUSE_POSITION.z);
  const { white, red, darkGrey, stone, roof, blue } = lighthouseMaterials();
  add(group, gCyl(1.75, 1.95, 0.5, 20), stone, 0, 0.2, 0).receiveShadow = true;
  for (let i = 0; i < 6; i++) {
    const bottomRadius = 1.4 - 0.1 * i;
    const topRadius = 1.3 - 0.1 * i;
    const towerSection = add(
      group,
      gCyl(topRadius, bottomRadius, 1.6, 24),
      i % 2 ? red : white,
      0,
      0.8 + 1.6 * i,
      0,
    );
    towerSection.receiveShadow = true;
  }
  // windows and door face the square and the sea
  for (const [y, wallRadius, yaw] of [
    [3.6, 1.2, 0.5],
    [6.8, 1, 0.5],
    [5.2, 1.1, -0.9],
  ] as const) {
    const windowGroup = addGroup(group, [0, y, 0], [0, yaw, 0]);
    add(windowGroup, gBox(0.5, 0.72, 0.16), darkGrey, 0, 0, wallRadius - 0.02, false);
    add(windowGroup, gBox(0.36, 0.56, 0.2), houseGlow, 0, 0, wallRadius - 0.02, false);
  }
  const door = addGroup(group, [0, 0, 0], [0, 0.7, 0]);
  add(door, gBox(0.92, 1.75, 0.3), stone, 0, 1.1, 1.28, false);
  add(door, gBox(0.7, 1.55, 0.34), blue, 0, 1.05, 1.3, false);

  add(group, gCyl(1.4, 1.1, 0.28, 24), darkGrey, 0, 9.7, 0);
  for (let i = 0; i < 12; i++) {
    const angle = (i * Math.PI) / 6;
    add(
      group,
      gBox(0.05, 0.6, 0.05),
      darkGrey,
      1.32 * Math.cos(angle),
      10.1,
      1.32 * Math.sin(angle),
      false,
    );
  }
  const rail = add(group, torusGeometry(1.32, 0.035, 32), darkGrey, 0, 10.4, 0, false);
  rail.rotation.x = Math.PI / 2;
  const lampMaterial = smooth(0xfff1c8, { emissive: 0xffd27a, emissiveIntensity: 0.5 });
  add(group, gCyl(0.8, 0.8, 1.1, 16), lampMaterial, 0, LIGHTHOUSE_LAMP_HEIGHT, 0, false);
  for (let i = 0; i < 8; i++) {
    const angle = (i * Math.PI) / 4;
    add(
      group,
      gBox(0.06, 1.1, 0.06),
      darkGrey,
      0.82 * Math.cos(angle),
      LIGHTHOUSE_LAMP_HEIGHT,
      0.82 * Math.sin(angle),
      false,
    );
  }
  add(group, gCone(1.15, 1.1, 20), roof, 0, 11.5, 0);
  add(group, gIco(0.16, 1), darkGrey, 0, 12.15, 0, false);
  const model = mergeModel({ group, light: lampMaterial });

  const beamMaterial = new MeshBasicMaterial({
    color: 0xfff0b0,
    transparent: true,
    opacity: 0,
    side: DoubleSide,
    blending: AdditiveBlending,
    depthWrite: false,
    fog: false,
    vertexColors: true,
  });
  const beam = addGroup(group, [0, LIGHTHOUSE_LAMP_HEIGHT, 0]);
  const cone = add(
    beam,
    fadeToBlack(pipeGeometry(2.2, 0.3, 22, 24)),
    beamMaterial,
    0,
    0,
    11,
    false,
  );
  cone.rotation.x = Math.PI / 2;
  return { ...model, beam, beamMaterial };
}
