import * as v from 'valibot';
import { game } from '../../engine/core/game';
import { counts, rows, text, whole } from '../../engine/core/outside';
import type { Section } from '../../engine/core/section';
import { ROCK_HP, rocks, setRockVisual } from '../../engine/world/rocks';
import { setTreeVisual, treeHp, trees } from '../../engine/world/trees';
import { animals } from '../../farm/animals/animals';
import { arrange } from '../../farm/building/arrange';
import { addPath, removePath } from '../../farm/building/path';
import { refreshSite } from '../../farm/building/sites';
import { stashSection } from '../../farm/building/stash';
import { buildings, paths, sites } from '../../farm/buildings';
import { stoveSection } from '../../farm/interior/stove';
import { kitchenFoodSection } from '../../farm/workers/kitchen';
import { loadHives, savedHives, saveHives } from '../../production/bees/hives';
import { loadMarket, savedMarket, saveMarket } from '../../production/market/orders';
import { pomarSection } from '../../production/orchard/trees';
import { loadWeather, weatherSection } from '../../production/rain/showers';
import { loadStations, savedStations, saveStations } from '../../production/stations/station';
import { tarefaState } from '../../production/tasks/tasks';
import { profile, profileSection } from '../../shell/profile/profile';

/** A part of the farm that changes while it is played, as the host tells it and a guest takes it. */
export interface Shared<S extends v.GenericSchema = v.GenericSchema> {
  /** as it is now, in the shortest form that tells it whole */
  now(): unknown;
  read: S;
  take(value: v.InferOutput<S>): void;
}
export const shared = <S extends v.GenericSchema>(part: Shared<S>) => part as unknown as Shared;

/** A part of the saved game that may be laid on the running farm as it stands; `anew` takes the one before off first. */
export const fromSection = ({ read, write, clear, load }: Section, anew = false): Shared => ({
  now: write,
  read,
  take: (saved) => {
    if (anew) clear?.();
    load(saved, { fresh: false, raw: {} });
  },
});

const flags = (on: readonly boolean[]) => on.map((is) => (is ? '1' : '0')).join('');
const isOn = (list: string, i: number) => list[i] === '1';
const anyText = v.string();

const LETTERS = { tree: 't', stump: 's', sapling: 'p', gone: 'g' } as const;
const STAGES = { t: 'tree', s: 'stump', p: 'sapling', g: 'gone' } as const;

/** Lays the farm's tasks on this device's; which of them are new to him is each player's own. */
export function keepSeen(load: () => void): void {
  const seen = new Set(profile.task?.act.flatMap((slot) => (slot.seen ? [slot.i] : [])));
  load();
  for (const slot of tarefaState().act) slot.seen = seen.has(slot.i);
}

/** Every part by the key under which it travels. Rooms with living parts of their own add them. */
export const SHARED: Record<string, Shared> = {
  // one letter for each tree and rock, in their order
  tr: shared({
    now: () => trees.map(({ stage }) => LETTERS[stage]).join(''),
    read: anyText,
    take: (list) =>
      trees.forEach((tree, i) => {
        const stage = STAGES[list[i] as 't'];
        if (!stage || stage === tree.stage) return;
        Object.assign(tree, { stage, timer: 0, shake: 0 });
        if (stage === 'tree') tree.hp = treeHp(tree.pine);
        setTreeVisual(tree);
      }),
  }),
  rk: shared({
    now: () => flags(rocks.map(({ stage }) => stage === 'rock')),
    read: anyText,
    take: (list) =>
      rocks.forEach((rock, i) => {
        const stage = isOn(list, i) ? 'rock' : 'gone';
        if (i >= list.length || stage === rock.stage) return;
        Object.assign(rock, { stage, timer: 0, shake: 0 });
        if (stage === 'rock') rock.hp = ROCK_HP;
        setRockVisual(rock);
      }),
  }),
  an: shared({
    now: () => flags(animals.map(({ ready }) => ready)),
    read: anyText,
    take: (list) =>
      animals.forEach((a, i) => {
        a.ready = isOn(list, i);
      }),
  }),
  fd: shared({
    now: () => flags(buildings.map(({ fed }) => fed)),
    read: anyText,
    take: (list) =>
      buildings.forEach((b, i) => {
        const fed = isOn(list, i);
        if (fed !== b.fed) b.fedT = 0;
        b.fed = fed;
        if (b.food) b.food.visible = fed;
      }),
  }),
  st: shared({
    now: () => sites.map(({ id, got }) => [id, { ...got }]),
    read: rows(v.tuple([whole(1), counts])),
    take: (list) => {
      for (const [id, got] of list) {
        const site = sites.find((s) => s.id === id);
        if (!site) continue;
        site.got = got;
        refreshSite(site);
      }
    },
  }),
  $: shared({
    now: () => Math.round(game.coins),
    read: whole(),
    take: (coins) => {
      game.coins = coins;
    },
  }),
  pa: shared({
    now: () => [...paths].sort(),
    read: rows(v.pipe(text(12), v.regex(/^-?\d+,-?\d+$/))),
    take: (list) => {
      if (arrange.now) return;
      const wanted = new Set(list);
      for (const key of [...paths]) if (!wanted.has(key)) removePath(key);
      for (const key of wanted) {
        const [i = 0, j = 0] = key.split(',').map(Number);
        addPath(i, j);
      }
    },
  }),
  wx: shared({
    now: weatherSection.write,
    read: weatherSection.read as v.GenericSchema<unknown, { sh: [number, number][] }>,
    take: ({ sh }) => loadWeather(sh, false),
  }),
  mk: shared({ now: saveMarket, read: savedMarket, take: (saved) => loadMarket(saved, false) }),
  po: fromSection(pomarSection),
  hv: shared({ now: saveHives, read: savedHives, take: (saved) => loadHives(saved, true) }),
  es: shared({
    now: saveStations,
    read: savedStations,
    take: (saved) => loadStations(saved, true),
  }),
  sv: fromSection(stoveSection),
  kf: fromSection(kitchenFoodSection),
  gu: fromSection(stashSection, true),
  // level, experience and what was done are the farm's; name and looks are the player's
  lv: shared({
    now: () => {
      const { name, look, ...farms } = profileSection.write() as Record<string, unknown>;
      return farms;
    },
    read: profileSection.read as v.GenericSchema<unknown, typeof profile>,
    take: (saved) => {
      const { name, look } = profile as { name: string; look?: unknown };
      keepSeen(() => profileSection.load({ ...saved, name, look }, { fresh: false, raw: {} }));
    },
  }),
};
