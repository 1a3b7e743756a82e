import type { TemplateResult } from 'lit-html';
import * as v from 'valibot';
import { hook } from '../../engine/core/hook';
import { clamp } from '../../engine/core/maths';
import { finiteNumber, integer, lenientList, orDefault, text } from '../../engine/core/outside';
import { pointAbove } from '../../engine/core/points';
import { articleOf, capitalize, falta, fmtTime } from '../../engine/core/texts';
import { floatText } from '../../engine/effects/floaters';
import { sfx } from '../../engine/sound/sfx';
import { missingText, take } from '../../farm/bag';
import { remembers } from '../../farm/building/remembers';
import { type Building, buildings } from '../../farm/buildings';
import { amount, deed, key, listIndex } from '../../farm/deed';
import { itemCountText, itemName } from '../../farm/items';
import { news } from '../../farm/news';
import { toast } from '../../farm/page';
import type { Attendant, Post } from './attendant';

/** An item that the player can put into a station now. */
export interface StationOption {
  /** the item's key */
  k: string;
  name: string;
  icon: string;
  /** how many the player has */
  stock: number;
  hint: string;
}

/** An order at a station, in progress or finished. */
export interface StationJob {
  /** key of the item that was put in */
  k: string;
  /** how many of it */
  n: number;
  /** the goods that come out */
  out: { k: string; n: number };
  /** seconds worked so far */
  t: number;
  /** seconds needed */
  total: number;
  done: boolean;
}

declare module '../../farm/buildings' {
  interface Building {
    /** the current order, if this is a station */
    job?: StationJob | null;
    /** remainder that the next order uses, for example leftover points in a compost bin */
    sx?: number;
    /** the attendant */
    npc?: Attendant;
  }
}

/** A type of station: a building that turns goods into others. */
export interface StationDef {
  title: string;
  icon: string;
  /** the attendant's job title: "Moleiro", "Moleira" */
  who: readonly [man: string, woman: string];
  /** height of the mark over the building, in metres; 2.7 if absent */
  labelY?: number;
  intro: string;
  npc: Post;
  /** where the attendant waits with the finished goods, relative to the building; at their post if absent */
  waitAt?: { x: number; y: number; z: number };
  /** second line of its label while there is no order */
  idleSub: string;
  /** text of the order button: "Moer 1 grão", "Moer 4 grãos" */
  verb: string;
  noun: [one: string, many: string];
  /** message when the player has nothing to put in */
  empty: string;
  /** what will be added later, as the panel's last line */
  soon?: string;

  options(building: Building): StationOption[];
  /** largest order that the player's level allows */
  cap(): number;
  /** largest order that what the player has allows */
  limit(building: Building, option: StationOption): number;
  /** what an order of `n` gives */
  out(building: Building, option: StationOption, n: number): { k: string; n: number };
  /** what it uses up */
  cost(building: Building, option: StationOption, n: number): Record<string, number>;
  /** seconds of work */
  sec(building: Building, option: StationOption, n: number): number;
  /** describes the order in progress: "Moendo 4 milhos" */
  doing(job: StationJob): string;
  /** puts the finished goods into the backpack; returns a message on how to use them */
  give(building: Building, job: StationJob): string;
  /** the amounts in the panel's header */
  res(building: Building): TemplateResult;

  /** updates the model to what the building holds */
  refresh?(building: Building): void;
  /** message when `limit` allows no order */
  lack?(building: Building, option: StationOption): string;
  /** message when `n` is too little to give anything */
  tooLittle?(building: Building, option: StationOption, n: number): string;
  /** details of an order, shown before it starts */
  note?(
    building: Building,
    option: StationOption,
    n: number,
    out: { k: string; n: number },
  ): string;
  /** additional bookkeeping when an order starts */
  onStart?(building: Building, option: StationOption, n: number): void;
  /** current speed of the work; 1 if absent */
  speed?(): number;
  /** animates the attendant, instead of the usual way */
  work?(building: Building, npc: Attendant, dt: number, near: boolean): void;
  /** animates the building, with or without an order */
  spin?(building: Building, dt: number, working: boolean): void;
  /** another card, below the order */
  extra?(building: Building): TemplateResult;
}

/** Stations by building type. */
export const STATIONS: Record<string, StationDef> = {};

/** Returns the type of a station; undefined for other buildings. */
export const stationDefOf = ({ type }: Building) =>
  Object.hasOwn(STATIONS, type) ? STATIONS[type] : undefined;

/** Returns the station with that building id, and its type; null if there is none. */
export function stationOf(id: number): { b: Building; def: StationDef } | null {
  const building = buildings.find((one) => one.id === id);
  const def = building && stationDefOf(building);
  return def ? { b: building, def } : null;
}

/** Called when a station has changed, to update its panel. */
export const stationChanged = hook((_b: Building): void => {});

function refresh(building: Building) {
  stationDefOf(building)?.refresh?.(building);
  stationChanged(building);
}

/** Largest order that the player's level allows. */
export const stationCap = (def: StationDef) => Math.max(1, Math.floor(def.cap()));
/** Largest order that is possible now. */
export const stationMax = (building: Building, def: StationDef, option: StationOption) =>
  Math.max(0, Math.min(stationCap(def), Math.floor(def.limit(building, option))));

/** The attendant's job title with its article: "A moleira". */
export const attendantTitle = ({ npc }: Building, { who }: StationDef) =>
  npc?.fem ? `A ${who[1].toLowerCase()}` : `O ${who[0].toLowerCase()}`;

/** Describes the finished goods: "8 rações prontas". */
export const readyText = ({ out }: StationJob) =>
  `${itemCountText(out.n, out.k)} pront${articleOf(itemName(out.k), out.n)}`;

/** Called when an order starts: an attendant who has a voice says a line. */
export const orderStarted = hook((_b: Building): void => {});

/** Orders `n` of an item at a station. */
export const stationStart = deed(
  'st',
  { id: listIndex, k: key, n: orDefault(amount, 1) },
  ({ id, k, n }) => {
    const station = stationOf(id);
    if (!station) return;
    const { b: building, def } = station;
    const refusal = startOrder(building, def, k, n);
    if (refusal) toast(refusal);
  },
);

/** Starts an order. Returns a message if that isn't possible. */
function startOrder(
  building: Building,
  def: StationDef,
  k: string,
  wanted: number,
): string | undefined {
  if (building.job) {
    return building.job.done
      ? 'Pegue o que está pronto antes de encomendar mais.'
      : 'Ainda não terminou. Espere ficar pronto.';
  }
  const option = def.options(building).find((option) => option.k === k);
  if (!option) return 'Você não tem isso na mochila.';
  const max = stationMax(building, def, option);
  if (max < 1) return def.lack?.(building, option) ?? 'Falta material.';
  const n = clamp(Math.trunc(wanted), 1, max);
  const out = def.out(building, option, n);
  if (!(out.n >= 1)) return def.tooLittle?.(building, option, n) ?? 'Muito pouco para fazer.';
  const cost = def.cost(building, option, n);
  const missing = missingText(cost);
  if (missing) return `${capitalize(falta(missing))}.`;

  const total = def.sec(building, option, n);
  for (const [item, quantity] of Object.entries(cost)) take(item, quantity);
  def.onStart?.(building, option, n);
  building.job = { k, n, out, t: 0, total, done: false };
  orderStarted(building);
  sfx.level();
  toast(`${def.title}: ${def.doing(building.job).toLowerCase()} · pronto em ${fmtTime(total)}.`);
  refresh(building);
  return undefined;
}

/** Advances the order by `seconds` at the station's current speed. True if that finished it. */
function advanceOrder(building: Building, def: StationDef, seconds: number): boolean {
  const { job } = building;
  if (!job || job.done) return false;
  job.t = Math.min(job.total, job.t + seconds * (def.speed?.() ?? 1));
  if (job.t < job.total) return false;
  job.done = true;
  refresh(building);
  return true;
}

/** Advances a station's order while the game runs, and announces the finished goods. */
export function updateOrder(building: Building, def: StationDef, dt: number): void {
  if (!advanceOrder(building, def, dt) || !building.job) return;
  sfx.level();
  news(`${def.title}: ${readyText(building.job)}! Vá buscar.`);
}

/** Advances a station's order after an absence. Returns the goods if that finished it. */
export function stationRun(building: Building, seconds: number): StationJob['out'] | null {
  const def = stationDefOf(building);
  return def && advanceOrder(building, def, seconds) ? (building.job?.out ?? null) : null;
}

/** Takes the finished goods from a station. */
export const stationTake = deed('st-take', { id: listIndex }, ({ id }) => {
  const station = stationOf(id);
  const job = station?.b.job;
  if (!station || !job?.done) return;
  const { b: building, def } = station;
  const message = def.give(building, job);
  building.job = null;
  sfx.pickup();
  floatText(pointAbove(building, 2.2), `+${itemCountText(job.out.n, job.out.k)}`, 'gold');
  if (message) toast(message);
  refresh(building);
});

/** Second line of a station's label. */
export function stationSub(building: Building): string {
  const def = stationDefOf(building);
  if (!def) return '';
  if (!building.job) return def.idleSub;
  if (building.job.done) return `${readyText(building.job)}: toque para pegar`;
  return `${def.doing(building.job)} · ${Math.floor((100 * building.job.t) / building.job.total)}%`;
}

// --- saved game ---

/** An order in the saved game: [item, its number, goods, their number, seconds worked, seconds needed, finished]. */
const jobSchema = v.pipe(
  v.tuple([
    text(40),
    integer(1),
    text(40),
    integer(1),
    finiteNumber(0),
    finiteNumber(0.1),
    orDefault(integer(0, 1), 0),
  ]),
  v.transform(([k, n, outK, outN, t, total, done]): StationJob => {
    return { k, n, out: { k: outK, n: outN }, t: Math.min(t, total), total, done: done === 1 };
  }),
);

const saveJob = ({ k, n, out, t, total, done }: StationJob) => [
  k,
  n,
  out.k,
  out.n,
  Math.round(10 * t) / 10,
  total,
  done ? 1 : 0,
];

type SavedStation = [building: number, job: StationJob | null, sx: number];

/** Creates an unfinished order from the data of an older saved game. */
const oldUnfinished = (id: number, k: string, out: string, n: number, seconds: number, sx = 0) =>
  [id, { k, n, out: { k: out, n }, t: 0, total: seconds, done: false }, sx] as SavedStation;
/** Creates a finished one. */
const oldFinished = (id: number, k: string, n: number, sx = 0) =>
  [id, { k, n, out: { k, n }, t: 1, total: 1, done: true }, sx] as SavedStation;

/** Rows in older saved games: [building id, items pending or points, unused, goods ready]. */
const oldRowsSchema = lenientList(
  v.tuple([integer(), orDefault(integer(), 0), v.unknown(), orDefault(integer(), 0)]),
);

/**
 * Converts the mills, compost bins and workbenches of older saved games, which stored each type separately. Unfinished
 * work isn't lost: it becomes an order, or is added to the finished goods.
 */
function convertOldStations(raw: Readonly<Record<string, unknown>>): SavedStation[] {
  const read = (field: string) => {
    const list = v.safeParse(oldRowsSchema, raw[field]);
    return list.success ? list.output : [];
  };
  const mills = read('celeiro').flatMap(([id, pending, , ready]) => {
    if (ready) return [oldFinished(id, 'racao', ready + pending)];
    return pending ? [oldUnfinished(id, 'milho', 'racao', pending, pending * 2)] : [];
  });
  const bins = read('compost').map(([id, points, , ready]) => {
    const n = Math.floor(points / 4);
    const sx = points % 4;
    if (ready) return oldFinished(id, 'adubo', ready + n, sx);
    return n
      ? oldUnfinished(id, 'gosma', 'adubo', n, n * 15, sx)
      : ([id, null, sx] as SavedStation);
  });
  const benches = v.safeParse(
    lenientList(
      v.tuple([
        integer(),
        text(40),
        integer(1),
        finiteNumber(0),
        finiteNumber(0.1),
        orDefault(integer(0, 1), 0),
      ]),
    ),
    raw.carpintarias,
  );
  const made = (benches.success ? benches.output : []).map(
    ([id, k, n, t, total, done]) =>
      [id, { k, n, out: { k, n }, t, total, done: done === 1 }, 0] as SavedStation,
  );
  return [...mills, ...bins, ...made];
}

remembers(
  'estacoes',
  stationDefOf,
  {
    job: { read: v.nullable(jobSchema), write: (job) => job && saveJob(job) },
    sx: orDefault(integer(), 0),
  },
  {
    laid: (building, { job: was }, told) => {
      const now = building.job;
      // keeps a guest's own progress while it is close to the host's, so that the mark doesn't jump
      if (told && was && now && was.done === now.done && Math.abs(was.t - now.t) <= 1.5)
        building.job = was;
      refresh(building);
    },
    older: convertOldStations,
  },
);
