import { Group } from 'three';
import { add, addGroup } from '../core/meshes';
import { ball, gBox, gCone, gCyl, gIco } from '../core/shapes';
import { buildFarmerPieces } from './farmer';
import { CHAPEUS } from './hats';
import type { Look } from './look';
import { blRig, mergeModel } from './merge';
import { mats, smooth } from './palette';
import { bonRegistra } from './rig-list';
import type { FarmerRig } from './rigs';
import { buildFishingRod, handTools, toolMaterials } from './tools';

/** Shirt colours of the hired workers, in the order in which they are hired. */
export const SHIRTS = [0x5c9a3a, 0xd28a2a, 0x7a5cc4, 0x2f8a8a, 0xc0453a, 0x3f6fa8] as const;

/** Looks of the hired workers, in the order of their shirts. */
export const WORKER_LOOKS: readonly Partial<Look>[] = [
  { body: 'm', skin: 0xd9a26e, hair: 0x2b1d14, hairS: 'curto' },
  { body: 'f', skin: 0xf0c08c, hair: 0xa0662e, hairS: 'rabo' },
  { body: 'm', skin: 0x8d5a34, hair: 0x2b1d14, hairS: 'cacheado', beard: 'curta' },
  { body: 'f', skin: 0xf6d2b0, hair: 0xd9a441, hairS: 'comprido' },
  { body: 'm', skin: 0xe8b88a, hair: 0x6b3a1e, hairS: 'curto', beard: 'curta' },
  { body: 'f', skin: 0xa86b40, hair: 0x1e1410, hairS: 'cacheado' },
];

export interface WorkerRig extends FarmerRig {
  wateringCan: Group;
  /** what the arms can carry: wood, stone, fish or meat; at most one is shown */
  carriedLoad: { group: Group; items: Record<'madeira' | 'pedra' | 'peixe' | 'carne', Group> };
}

/** Returns the look of the worker who is hired with this shirt colour. */
function workerLook(shirtColour: number): Partial<Look> {
  const workerIndex = Math.max(0, (SHIRTS as readonly number[]).indexOf(shirtColour));
  return {
    shirt: shirtColour,
    pants: 0x6b5a44,
    bottom: 'calca',
    hat: 'bone',
    hatC: 0x3f6fa8,
    ...WORKER_LOOKS[workerIndex % WORKER_LOOKS.length],
  };
}

/**
 * Builds a hired worker with a shirt colour from `SHIRTS`. With `look`, builds another person who works, such as the
 * attendant of a station, and ignores `shirtColour`.
 */
export function buildWorker(shirtColour: number, look?: Partial<Look>): WorkerRig {
  if (look) return bonRegistra(mergeModel(buildWorkerPieces({ boots: 0x4b3323, ...look })));
  const rig = blRig(`worker ${shirtColour}`, () => buildWorkerPieces(workerLook(shirtColour)));
  CHAPEUS.push(rig.hat);
  return bonRegistra(rig);
}

function buildWorkerPieces(look: Partial<Look>): WorkerRig {
  const rig = buildFarmerPieces(look, { tools: false });
  rig.root.scale.setScalar(0.9);

  const wateringCan = createSmallCan();
  wateringCan.position.set(0, -0.52, 0.05);
  wateringCan.visible = false;

  // tools hang from a group of their own, so that they don't turn when other modules turn `hand`
  const grip = new Group();
  grip.position.copy(rig.hand.position);
  rig.armR.add(wateringCan, grip);
  const tools = createJobTools();
  const items = createCarriedLoads();
  const loadGroup = addGroup(rig.body, [0, 1, 0.36]);
  for (const [parent, models] of [
    [grip, tools],
    [loadGroup, items],
  ] as const) {
    for (const model of Object.values(models)) {
      model.visible = false;
      parent.add(model);
    }
  }
  return Object.assign(rig, { wateringCan, tools, carriedLoad: { group: loadGroup, items } });
}

function createSmallCan(): Group {
  const materials = mats();
  const can = new Group();
  add(can, gCyl(0.17, 0.15, 0.26, 8), materials.can, 0, -0.16, 0);
  const spout = add(can, gCyl(0.05, 0.03, 0.3, 8), materials.can, 0, -0.1, 0.24);
  spout.rotation.x = 0.8;
  return can;
}

function createJobTools(): Record<string, Group> {
  const materials = mats();
  const { machado: axe, picareta: pickaxe } = handTools();
  axe.scale.setScalar(0.92);
  pickaxe.scale.setScalar(0.92);

  // the arm hangs down while fishing, so the rod itself points forward over the water
  const rodGroup = new Group();
  const rod = buildFishingRod(1.8, 1.66);
  rod.rotation.x = -1.2;
  rodGroup.add(rod);

  const swordModel = new Group();
  add(swordModel, gBox(0.08, 0.22, 0.08), materials.wood, 0, 0, 0);
  add(swordModel, gBox(0.03, 0.6, 0.09), toolMaterials().iron, 0, -0.4, 0);
  return { machado: axe, picareta: pickaxe, vara: rodGroup, espada: swordModel };
}

/** Builds the loads that a worker can carry home in their arms: wood, stone, fish and meat. */
function createCarriedLoads(): WorkerRig['carriedLoad']['items'] {
  const materials = mats();
  const woodLoad = new Group();
  for (const [y, z] of [
    [0, -0.075],
    [0, 0.07],
    [0, 0.215],
    [0.125, 0],
    [0.125, 0.145],
  ] as const) {
    add(woodLoad, gCyl(0.07, 0.07, 0.62, 10), materials.wood, 0, y, z).rotation.z = Math.PI / 2;
    add(woodLoad, gCyl(0.052, 0.052, 0.63, 10), materials.sack, 0, y, z, false).rotation.z =
      Math.PI / 2;
  }

  const stoneLoad = new Group();
  const greyStone = smooth(0x8d8a83, { flatShading: true, roughness: 0.95 });
  add(stoneLoad, gIco(0.17), greyStone, -0.13, 0.04, 0.05);
  add(stoneLoad, gIco(0.15), greyStone, 0.14, 0.02, 0.08).rotation.y = 0.7;
  add(stoneLoad, gIco(0.14), greyStone, 0.01, 0.18, 0.07).rotation.set(0.5, 0.4, 0);

  const fishLoad = new Group();
  const scales = smooth(0x8a9c8e, { roughness: 0.45 });
  const dark = smooth(0x1e1610);
  for (const side of [1, -1]) {
    const fish = addGroup(
      fishLoad,
      [0.02 * side, 0.04 + 0.05 * side, 0.06 + 0.08 * side],
      [0, 0.18 * side + (side < 0 ? Math.PI : 0), 0.08],
    );
    add(fish, ball(0.1, 14, 10), scales).scale.set(2.4, 0.95, 0.6);
    const tail = add(fish, gCone(0.1, 0.15, 4), scales, -0.28, 0, 0);
    tail.rotation.z = -Math.PI / 2;
    tail.scale.z = 0.35;
    const fin = add(fish, gCone(0.06, 0.12, 4), scales, -0.02, 0.1, 0, false);
    fin.scale.z = 0.3;
    for (const z of [0.05, -0.05]) add(fish, ball(0.015, 8, 6), dark, 0.16, 0.025, z, false);
  }

  const meatLoad = new Group();
  const red = smooth(0xc0473f, { roughness: 0.55 });
  const fat = smooth(0xf3e1cf);
  add(meatLoad, gBox(0.44, 0.06, 0.3), smooth(0x8a5a33), 0, 0, 0.04);
  add(meatLoad, ball(0.15), red, -0.02, 0.09, 0.04).scale.set(1.15, 0.55, 0.8);
  add(meatLoad, ball(0.15), fat, -0.02, 0.075, 0.04, false).scale.set(1.2, 0.5, 0.86);
  const bone = add(meatLoad, gCyl(0.022, 0.022, 0.16, 8), fat, 0.2, 0.09, 0.04, false);
  bone.rotation.z = Math.PI / 2;
  for (const z of [0.025, -0.025])
    add(meatLoad, ball(0.03, 10, 8), fat, 0.28, 0.09, 0.04 + z, false);
  return { madeira: woodLoad, pedra: stoneLoad, peixe: fishLoad, carne: meatLoad };
}
