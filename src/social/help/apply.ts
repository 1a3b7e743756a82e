import { isCrop } from '../../engine/world/crop-kinds';
import { rocks } from '../../engine/world/rocks';
import { trees } from '../../engine/world/trees';
import { type Animal, animals, livingIn } from '../../farm/animals/animals';
import { animalOf } from '../../farm/animals/kinds';
import { give } from '../../farm/bag';
import { isRipe, plant, setWet, tiles } from '../../farm/beds';
import { obraAvanca, obraChave } from '../../farm/building/hurry';
import { setFed } from '../../farm/building/pen';
import { works } from '../../farm/building/works';
import { buildingOf } from '../../farm/buildings';
import { reap } from '../../farm/field-work';
import { changeTree, removeRock, stonesOf, woodOf } from '../../farm/woodwork';
import { ORE, ores, setOreVisual } from '../../places/mine/veins';
import { pondFish } from '../../production/fishing/fish';
import { AJUDAS, type HelpItem } from '../wire';

/** What somebody gains, by item. */
export type Gains = Record<string, number>;

/** How help changes the farm as it is now: how much came of it, 0 when it no longer fits. */
type Apply = (
  k: string,
  d: NonNullable<HelpItem['d']>,
  gain: (k: string, n: number) => void,
) => number;

const kin = (home: number, type: string) =>
  animals.filter((a) => a.home === home && a.type === type);

/** What an animal is called in help: its house, its kind, and its place among those. */
export const animalKey = (a: Animal) => `${a.home}:${a.type}:${kin(a.home, a.type).indexOf(a)}`;

/** Whether a house's animals wait for feed. */
export function hungry(id: number): boolean {
  const b = buildingOf(id);
  return !!b?.feeder && !b.fed && livingIn(b) > 0;
}

const APPLY: Record<HelpItem['t'], Apply> = {
  arvore: (k, _, gain) => {
    const [n, stump] = k.split(':');
    const tree = trees[Number(n)];
    if (!tree?.reach || tree.fora || tree.mine || tree.pond) return 0;
    if (tree.stage !== (stump ? 'stump' : 'tree')) return 0;
    const wood = stump ? 1 : woodOf(tree);
    changeTree(tree, stump ? 'gone' : 'stump');
    gain('madeira', wood);
    return wood;
  },
  pedra: (k, _, gain) => {
    const rock = rocks[Number(k)];
    if (rock?.stage !== 'rock' || rock.mine || rock.pond) return 0;
    removeRock(rock);
    gain('pedra', stonesOf(rock));
    return stonesOf(rock);
  },
  minerio: (k, _, gain) => {
    const o = ores[Number(k)];
    const row = o && ORE[o.kind];
    if (o?.stage !== 'ore' || !row) return 0;
    Object.assign(o, { stage: 'gone', timer: 0, shake: 0, hp: o.max });
    setOreVisual(o);
    gain(o.kind, row.n);
    if (o.kind !== 'pedra') gain('pedra', 1);
    return row.n;
  },
  peixe: (_, { p = '' }, gain) => {
    if (!pondFish().includes(p)) return 0; // visitors reach the pond and no other water
    gain(p, 1);
    return 1;
  },
  colher: (k, { c }, gain) => {
    const tile = tiles.get(k);
    const type = tile?.crop?.type;
    if (!tile || !type || !isRipe(tile) || (c && c !== type)) return 0;
    const n = reap(tile);
    gain(type, n);
    return n;
  },
  regar: (k) => {
    const tile = tiles.get(k);
    if (!tile?.crop || tile.wet) return 0;
    setWet(tile, true);
    return 1;
  },
  coletar: (k, _, gain) => {
    const [home, type = '', at] = k.split(':');
    const all = kin(Number(home), type);
    const one = all[Number(at)];
    const a = one?.ready ? one : all.find(({ ready }) => ready);
    if (!a) return 0;
    a.ready = false;
    gain(animalOf(a.type).prod, 1);
    return 1;
  },
  plantar: (k, { c }) => {
    const tile = tiles.get(k);
    if (!tile?.soil || tile.crop || !isCrop(c)) return 0;
    plant(tile, c);
    return 1;
  },
  racao: (k) => {
    const b = buildingOf(Number(k));
    if (!b || !hungry(b.id)) return 0;
    setFed(b);
    return 1;
  },
  obra: (k) => {
    const work = works.find((w) => obraChave(w) === k && w.t < w.total);
    return work && obraAvanca(work) ? 1 : 0;
  },
};

/**
 * Lays one thing that a visitor did on the farm as it is now; how much came of it. With `gains` the
 * player owns the farm and gets the goods, which are counted there.
 */
export function ajAplica({ t, k, d }: HelpItem, gains?: Gains): number {
  if (!AJUDAS[t].test(k)) return 0;
  try {
    return APPLY[t](k, d ?? {}, (item, n) => {
      if (!gains) return;
      give(item, n);
      gains[item] = (gains[item] ?? 0) + n;
    });
  } catch (error) {
    console.error(`Ajuda que não coube na fazenda: ${t}`, error);
    return 0;
  }
}
