import { game } from '../../engine/core/game';
import { hook } from '../../engine/core/hook';
import { owned } from '../../engine/world/land';
import { HOUSE, type Place, WELL } from '../../engine/world/places';
import { rocks } from '../../engine/world/rocks';
import { trees } from '../../engine/world/trees';
import { waiting } from '../../farm/animals';
import { bag } from '../../farm/bag';
import { tiles } from '../../farm/beds';
import { house } from '../../farm/house';
import { player } from '../../farm/player';
import { bagOrder } from '../../shell/backpack/order';
import { hotbar } from '../../shell/hotbar';
import { profile } from '../../shell/profile/profile';
import { savePositions } from './positions';

const bit = (on: unknown) => (on ? 1 : 0);
const place = ({ x, z, rot }: Place) => ({ x, z, rot });

const CODES = { stump: 's', sapling: 'p', gone: 'g' } as const;

/** Every section of the saved game. `save-file` says how each is read, and `load` lays it on the world. */
const SECTIONS = {
  day: () => game.day,
  t: () => game.t,
  coins: () => game.coins,
  wood: () => bag.wood,
  inv: () => ({ ...bag.inv }),
  seeds: () => ({ ...bag.seeds }),
  racao: () => bag.racao,
  water: () => bag.water,
  wellLvl: () => game.wellLvl,
  swordLvl: () => bag.swordLvl,
  hp: () => player.hp,
  waiting: () => ({ ...waiting }),
  houseLvl: () => house.lvl,
  plots: () => game.plotsMax,
  owned: () => [...owned],
  house: () => place(HOUSE),
  well: () => place(WELL),
  tiles: () =>
    [...tiles.values()]
      .filter((t) => t.soil)
      .map((t) => [
        t.i,
        t.j,
        bit(t.wet),
        t.crop?.type ?? 0,
        Math.round(t.crop?.g ?? 0),
        bit(t.fert),
      ]),
  trees: () =>
    trees.flatMap((t, i) => (t.stage === 'tree' ? [] : [[i, CODES[t.stage], Math.round(t.timer)]])),
  rocks: () => rocks.flatMap((k, i) => (k.stage === 'rock' ? [] : [[i, Math.round(k.timer)]])),
  bag: () => [...bagOrder],
  hotbar: () => [...hotbar],
  profile: () => structuredClone(profile),
  savedAt: () => leftAt() ?? Date.now(),
  ppos: savePositions,
} as const;

/** When the player left a hidden page; what happens to it later must not hide the time away. */
export const leftAt = hook((): number | null => null);

/** The whole farm as one record, in which every moment fits the others. */
export const serializeGame = hook((): Record<string, unknown> => {
  const saved: Record<string, unknown> = {};
  for (const [key, read] of Object.entries(SECTIONS)) saved[key] = read();
  return saved;
});
