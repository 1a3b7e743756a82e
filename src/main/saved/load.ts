import { game } from '../../engine/core/game';
import { hook } from '../../engine/core/hook';
import { layOver } from '../../engine/core/outside';
import { clearFloaters } from '../../engine/effects/floaters';
import { isCrop } from '../../engine/world/crop-kinds';
import { buildFence } from '../../engine/world/fence';
import { owned } from '../../engine/world/land';
import { moveHouse, moveWell } from '../../engine/world/moving';
import { START } from '../../engine/world/places';
import { flushRocks, ROCK_HP, rocks, setRockVisual } from '../../engine/world/rocks';
import { flushTrees, setTreeVisual, treeHp, trees } from '../../engine/world/trees';
import { waiting } from '../../farm/animals';
import { bag, newBag } from '../../farm/bag';
import { clearTiles, layBed, soilCount } from '../../farm/beds';
import { cancelPlacing, clearBuffs, clearHaunts, housing } from '../../farm/hooks';
import { setHouseLevel } from '../../farm/house';
import { inside, player } from '../../farm/player';
import { applySeasonLook } from '../../farm/seasons';
import { setWellLevel } from '../../farm/well';
import { setBagOrder } from '../../shell/backpack/order';
import { buildHotbar, loadHotbar } from '../../shell/hotbar';
import { loadProfile } from '../../shell/profile/profile';
import type { SavedGame } from '../../shell/save-file';
import { restorePosition, stepOutside } from './positions';

const STAGES = { s: 'stump', p: 'sapling', g: 'gone' } as const;

/** Empties the farm, so that a saved one can be laid on a clean world. */
export function resetWorld(): void {
  cancelPlacing();
  if (inside.indoors) stepOutside();
  clearBuffs();
  clearHaunts();
  clearFloaters();
  clearTiles();
  for (const k of rocks) {
    Object.assign(k, { stage: 'rock', hp: ROCK_HP, timer: 0, shake: 0 });
    setRockVisual(k);
  }
  for (const t of trees) {
    Object.assign(t, { stage: 'tree', hp: treeHp(t.pine), timer: 0, shake: 0 });
    setTreeVisual(t);
  }
}

type Load = (s: SavedGame) => void;

/** How a farm is loaded, step by step. Each step gives what a missing section defaults to. */
const STEPS: readonly (readonly [label: string, load: Load])[] = [
  ['mundo', resetWorld],
  ['dia e moedas', loadDay],
  ['perfil', (s) => loadProfile(s.profile)],
  ['mochila', loadBag],
  ['pedras', loadRocks],
  ['terrenos', loadLand],
  ['casa e poço', loadHouse],
  ['árvores', loadTrees],
  ['canteiros', loadTiles],
  ['animais', loadAnimals],
  ['fazendeiro', loadPlayer],
  ['estação', () => applySeasonLook(true)],
  ['barra', (s) => loadHotbar(s.hotbar, s.seedSel)],
  ['barra na tela', buildHotbar],
  ['tempo fora', (s) => catchUp(s.savedAt)],
];

/** Moves production on by the time that the game was closed; ms since the epoch. */
export const catchUp = hook((_savedAt?: number): void => {});

/** Lays a saved farm on the world, or a new one. Runs during play too. */
export const applyState = hook((saved: SavedGame | null): void => {
  for (const [label, load] of STEPS) {
    try {
      load(saved ?? {});
    } catch (cause) {
      throw new Error(`A fazenda não carregou: ${label}`, { cause });
    }
  }
});

function loadDay(s: SavedGame) {
  game.day = s.day ?? 1;
  game.t = s.t ?? 0;
  game.coins = s.coins ?? 50;
  game.nightSpawned = 0;
  game.spawnT = 2;
}

function loadBag(s: SavedGame) {
  setWellLevel(s.wellLvl ?? 1); // it says how much the watering can holds
  const fresh = newBag();
  layOver(fresh.inv, s.inv);
  layOver(fresh.seeds, s.seeds);
  fresh.wood = s.wood ?? fresh.wood;
  fresh.racao = s.racao ?? fresh.racao;
  fresh.water = Math.min(s.water ?? game.waterMax, game.waterMax);
  fresh.swordLvl = s.swordLvl ?? fresh.swordLvl;
  Object.assign(bag, fresh);
  setBagOrder(s.bag ?? []);
}

function loadRocks(s: SavedGame) {
  for (const [i, timer] of s.rocks ?? []) {
    const rock = rocks[i];
    if (!rock) continue;
    Object.assign(rock, { stage: 'gone', timer });
    setRockVisual(rock);
  }
  flushRocks();
}

function loadLand(s: SavedGame) {
  owned.clear();
  for (const key of ['0,0', ...(s.owned ?? [])]) owned.add(key);
  buildFence();
}

function loadHouse(s: SavedGame) {
  // farms from before the house had levels keep the house they had
  setHouseLevel(s.houseLvl ?? (s.day ? 2 : 1));
  const home = s.house ?? { x: -7, z: -7, rot: 0 };
  const well = s.well ?? { x: 3, z: -6, rot: 0 };
  moveHouse(home.x, home.z, home.rot);
  moveWell(well.x, well.z, well.rot);
}

function loadTrees(s: SavedGame) {
  for (const [i, code, timer] of s.trees ?? []) {
    const tree = trees[i];
    if (!tree) continue;
    Object.assign(tree, { stage: STAGES[code], timer });
    setTreeVisual(tree);
  }
  flushTrees();
}

function loadTiles(s: SavedGame) {
  for (const [i, j, wet, crop, g, fert] of s.tiles ?? []) {
    layBed(i, j, { wet, fert, g, crop: isCrop(crop) ? crop : undefined });
  }
  game.plotsMax = s.plots ?? Math.max(6, soilCount() + 2);
}

function loadAnimals(s: SavedGame) {
  const saved: Record<string, number> = s.waiting ?? { galinha: 2 };
  for (const kind of Object.keys(waiting)) waiting[kind] = saved[kind] ?? 0;
  housing();
}

function loadPlayer(s: SavedGame) {
  Object.assign(player, { hp: s.hp ?? 100, yaw: 0, targetYaw: 0, act: null, invuln: 0 });
  player.kb.set(0, 0, 0);
  player.pos.set(START.x, 0, START.z);
  restorePosition(s);
}
