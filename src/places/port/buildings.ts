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
import { gBox, gCone, gCyl, gIco, gPipe, gTorus } from '../../engine/core/shapes';
import { buildBarnModel } from '../../engine/models/barn';
import { houseGlow } from '../../engine/models/glow';
import { mergeModel } from '../../engine/models/merge';
import { mats, palette, smooth } from '../../engine/models/palette';
import { buildWorkerHouse } from '../../engine/models/worker-house';
import { HOUSE_FRONT_Z } from '../../engine/models/worker-house-parts';

/** Colour of the walls in the worker's house model, which `repaint` replaces. */
const PLASTER_COLOUR = 0xeedcb4;
/** Scale of the houses, compared to a worker's house on the farm. */
const HOUSE_SCALE = 1.3;

/** The village's houses: x, z, level of the worker's house model, and colour of the walls. */
export const HOUSES = [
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
function repaint(model: Group, from: number, to: number): void {
  const old = new Color(from);
  const fresh = new Color(to);
  model.traverse((part) => {
    if (!(part instanceof Mesh)) return;
    const shape = part.geometry.clone();
    const { color, blEmi } = shape.attributes;
    if (!color || !blEmi) return;
    for (let i = 0; i < color.count; i++) {
      const off =
        Math.abs(color.getX(i) - old.r) +
        Math.abs(color.getY(i) - old.g) +
        Math.abs(color.getZ(i) - old.b);
      if (off > 0.01) continue;
      color.setXYZ(i, fresh.r, fresh.g, fresh.b);
      blEmi.setXYZ(i, 0.2 * fresh.r, 0.2 * fresh.g, 0.2 * fresh.b);
    }
    part.geometry = shape;
  });
}

const PETAL_COLOURS = [0xf06a8a, 0xf5d04a, 0xffffff, 0xd2493f];

/** Builds a house with flowers beside its door and lit windows; `wall` is the area that it covers. */
export function buildPortHouse([x, z, level, colour]: (typeof HOUSES)[number]) {
  const { group, body } = buildWorkerHouse(level);
  repaint(group, PLASTER_COLOUR, colour);
  const { leaf, plank } = mats();
  const more = addGroup(group);
  const half = (body.x1 - body.x0) / 2;
  const tall = 2 + 0.25 * (level - 1);
  for (const side of [-1, 1]) {
    const wx = side * Math.max(half - 0.78, 0.97);
    add(more, gBox(0.5, 0.4, 0.115), houseGlow, wx, 0.6 * tall, HOUSE_FRONT_Z + 0.02, false);
    const box = addGroup(more, [0.72 * side, 0, HOUSE_FRONT_Z + 0.42]);
    add(box, gBox(0.46, 0.26, 0.3), plank, 0, 0.13, 0);
    for (let k = 0; k < 4; k++) {
      const at = 0.11 * (k - 1.5);
      add(box, gIco(0.11), leaf, at, 0.31, 0.05 * (k % 2), false);
      const petal = stdMat(PETAL_COLOURS[(k + level + (side > 0 ? 1 : 0)) % 4] as number);
      add(box, gIco(0.07, 1), petal, at, 0.42 + 0.04 * (k % 2), 0.06, false);
    }
  }
  mergeModel(more);
  group.scale.setScalar(HOUSE_SCALE);
  group.position.set(x, 0, z);
  const wall = {
    x0: x + HOUSE_SCALE * body.x0,
    x1: x + HOUSE_SCALE * body.x1,
    z0: z + HOUSE_SCALE * body.z0,
    z1: z + HOUSE_SCALE * body.z1,
  };
  return { group, wall };
}

/** Builds the warehouse, whose wheel turns in the wind. */
export function buildWarehouse() {
  const { group, wheel } = buildBarnModel();
  group.scale.setScalar(0.95);
  group.position.set(-16, 0, 3.4);
  return { group, wheel };
}

/** Position of the lighthouse. */
export const LIGHTHOUSE = { x: -23, z: 6 };
/** Height of its lamp in metres. */
export const LAMP_HEIGHT = 10.4;

const TOWER_MATS = palette(
  {
    white: [0xf6f0e2],
    red: [0xd2493f],
    dark: [0x3a3f4a],
    stone: [0x9a9284],
    roof: [0xb8432f],
    blue: [0x3f6fa8],
  },
  smooth,
);

/** Returns a copy of the beam's geometry that fades to black at its far end. */
function fadeToBlack(pipe: BufferGeometry): BufferGeometry {
  const shape = pipe.clone();
  const at = shape.getAttribute('position');
  const lights = Array.from({ length: at.count }, (_, i) => (at.getY(i) > 0 ? 0 : 1));
  const colours = lights.flatMap((light) => [light, light, light]);
  return shape.setAttribute('color', new Float32BufferAttribute(colours, 3));
}

/** Builds the lighthouse. At night `beam` turns around it, with the material `shine`. */
export function buildLighthouse() {
  const group = new Group();
  group.position.set(LIGHTHOUSE.x, 0, LIGHTHOUSE.z);
  const { white, red, dark, stone, roof, blue } = TOWER_MATS();
  add(group, gCyl(1.75, 1.95, 0.5, 20), stone, 0, 0.2, 0).receiveShadow = true;
  for (let k = 0; k < 6; k++) {
    const low = 1.4 - 0.1 * k;
    const high = 1.3 - 0.1 * k;
    const drum = add(group, gCyl(high, low, 1.6, 24), k % 2 ? red : white, 0, 0.8 + 1.6 * k, 0);
    drum.receiveShadow = true;
  }
  // windows and door face the square and the sea
  for (const [y, r, turn] of [
    [3.6, 1.2, 0.5],
    [6.8, 1, 0.5],
    [5.2, 1.1, -0.9],
  ] as const) {
    const hole = addGroup(group, [0, y, 0], [0, turn, 0]);
    add(hole, gBox(0.5, 0.72, 0.16), dark, 0, 0, r - 0.02, false);
    add(hole, gBox(0.36, 0.56, 0.2), houseGlow, 0, 0, r - 0.02, false);
  }
  const door = addGroup(group, [0, 0, 0], [0, 0.7, 0]);
  add(door, gBox(0.92, 1.75, 0.3), stone, 0, 1.1, 1.28, false);
  add(door, gBox(0.7, 1.55, 0.34), blue, 0, 1.05, 1.3, false);

  add(group, gCyl(1.4, 1.1, 0.28, 24), dark, 0, 9.7, 0);
  for (let k = 0; k < 12; k++) {
    const a = (k * Math.PI) / 6;
    add(group, gBox(0.05, 0.6, 0.05), dark, 1.32 * Math.cos(a), 10.1, 1.32 * Math.sin(a), false);
  }
  const rail = add(group, gTorus(1.32, 0.035, 32), dark, 0, 10.4, 0, false);
  rail.rotation.x = Math.PI / 2;
  const light = smooth(0xfff1c8, { emissive: 0xffd27a, emissiveIntensity: 0.5 });
  add(group, gCyl(0.8, 0.8, 1.1, 16), light, 0, LAMP_HEIGHT, 0, false);
  for (let k = 0; k < 8; k++) {
    const a = (k * Math.PI) / 4;
    add(
      group,
      gBox(0.06, 1.1, 0.06),
      dark,
      0.82 * Math.cos(a),
      LAMP_HEIGHT,
      0.82 * Math.sin(a),
      false,
    );
  }
  add(group, gCone(1.15, 1.1, 20), roof, 0, 11.5, 0);
  add(group, gIco(0.16, 1), dark, 0, 12.15, 0, false);
  const model = mergeModel({ group, light });

  const shine = new MeshBasicMaterial({
    color: 0xfff0b0,
    transparent: true,
    opacity: 0,
    side: DoubleSide,
    blending: AdditiveBlending,
    depthWrite: false,
    fog: false,
    vertexColors: true,
  });
  const beam = addGroup(group, [0, LAMP_HEIGHT, 0]);
  const cone = add(beam, fadeToBlack(gPipe(2.2, 0.3, 22, 24)), shine, 0, 0, 11, false);
  cone.rotation.x = Math.PI / 2;
  return { ...model, beam, shine };
}
