import { Group } from 'three';
import { gBox } from '../core/shapes';
import { buildFarmHouse } from '../models/farm-house';
import { buildLamp } from '../models/lamp';
import { buildMuralModel } from '../models/order-board';
import { smooth } from '../models/palette';
import { buildPathTile } from '../models/stone-path';
import { buildWell } from '../models/well';
import { buildWorker, SHIRTS } from '../models/worker';
import { buildWorkerHouse } from '../models/worker-house';
import type { IconRecipe } from './recipe';
import { addPart } from './shaping';

/** Icons of buildings, workers and other things on the farm. */
export const FARM_ICONS: readonly IconRecipe[] = [
  ['poco', () => buildWell(0x3f6fa8).group],
  ['mural', () => buildMuralModel().group, [0.35, 0.2, 1]],
  ['b_luminaria', buildLitLamp, [1, 0.5, 1.3]],
  ['b_caminho', buildPathSquare, [0.5, 1.6, 1]],
  ...[2, 3, 4, 5, 6].map(
    (level): IconRecipe => [`b_casa_trab${level}`, () => buildWorkerHouse(level).group],
  ),
  ...[1, 2, 3, 4].map((level): IconRecipe => [`b_casa${level}`, () => buildFarmHouse(level)]),
  ...SHIRTS.map((shirt, i): IconRecipe => [`w${i}`, () => buildWorker(shirt).root, [0.4, 0.25, 1]]),
];

function buildLitLamp() {
  const { group, bulb, groundGlow, halo } = buildLamp();
  bulb.color.setHex(0xffa826);
  bulb.emissiveIntensity = 0.3;
  group.remove(groundGlow, halo);
  return group;
}

/** Four path tiles with different stones, in the grass. */
function buildPathSquare() {
  const group = new Group();
  addPart(group, gBox(3.4, 0.24, 3.4), smooth(0x6fa83f), [0.8, -0.1, 0.8]);
  [0, 5, 10, 15].forEach((seed, i) => {
    const tile = buildPathTile(seed);
    tile.position.set((i % 2) * 1.6, 0, Math.floor(i / 2) * 1.6);
    group.add(tile);
  });
  return group;
}
