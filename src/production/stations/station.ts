import type { TemplateResult } from 'lit-html';
import * as v from 'valibot';
import { hook } from '../../engine/core/hook';
import { clamp } from '../../engine/core/maths';
import { or, real, rows, text, whole } from '../../engine/core/outside';
import { over } from '../../engine/core/points';
import { falta, fmtTime, oA, upFirst } from '../../engine/core/texts';
import { floatText } from '../../engine/effects/floaters';
import { sfx } from '../../engine/sound/sfx';
import { missingText, take } from '../../farm/bag';
import { remembers } from '../../farm/building/remembers';
import { type Building, buildings } from '../../farm/buildings';
import { amount, deed, index, key } from '../../farm/deed';
import { countOf, itemName } from '../../farm/items';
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

  options(b: Building): StationOption[];
  /** largest order that the player's level allows */
  cap(): number;
  /** largest order that what the player has allows */
  limit(b: Building, o: StationOption): number;
  /** what an order of `n` gives */
  out(b: Building, o: StationOption, n: number): { k: string; n: number };
  /** what it uses up */
  cost(b: Building, o: StationOption, n: number): Record<string, number>;
  /** seconds of work */
  sec(b: Building, o: StationOption, n: number): number;
  /** describes the order in progress: "Moendo 4 milhos" */
  doing(job: StationJob): string;
  /** puts the finished goods into the backpack; returns a message on how to use them */
  give(b: Building, job: StationJob): string;
  /** the amounts in the panel's header */
  res(b: Building): TemplateResult;

  /** updates the model to what the building holds */
  refresh?(b: Building): void;
  /** message when `limit` allows no order */
  lack?(b: Building, o: StationOption): string;
  /** message when `n` is too little to give anything */
  tooLittle?(b: Building, o: StationOption, n: number): string;
  /** details of an order, shown before it starts */
  note?(b: Building, o: StationOption, n: number, out: { k: string; n: number }): string;
  /** additional bookkeeping when an order starts */
  onStart?(b: Building, o: StationOption, n: number): void;
  /** current speed of the work; 1 if absent */
  speed?(): number;
  /** animates the attendant, instead of the usual way */
  work?(b: Building, npc: Attendant, dt: number, near: boolean): void;
  /** animates the building, with or without an order */
  spin?(b: Building, dt: number, working: boolean): void;
  /** another card, below the order */
  extra?(b: Building): TemplateResult;
}

/** Stations by building type. */
export const STATIONS: Record<string, StationDef> = {};

/** Returns the type of a station; undefined for other buildings. */
export const defOf = ({ type }: Building) =>
  Object.hasOwn(STATIONS, type) ? STATIONS[type] : undefined;

/** Returns the station with that building id, and its type; null if there is none. */
export function stationOf(id: number): { b: Building; def: StationDef } | null {
  const b = buildings.find((one) => one.id === id);
  const def = b && defOf(b);
  return def ? { b, def } : null;
}

/** Called when a station has changed, to update its panel. */
export const stationChanged = hook((_b: Building): void => {});

function refresh(b: Building) {
  defOf(b)?.refresh?.(b);
  stationChanged(b);
}

/** Largest order that the player's level allows. */
export const stationCap = (def: StationDef) => Math.max(1, Math.floor(def.cap()));
/** Largest order that is possible now. */
export const stationMax = (b: Building, def: StationDef, o: StationOption) =>
  Math.max(0, Math.min(stationCap(def), Math.floor(def.limit(b, o))));

/** The attendant's job title with its article: "A moleira". */
export const whoWorks = ({ npc }: Building, { who }: StationDef) =>
  npc?.fem ? `A ${who[1].toLowerCase()}` : `O ${who[0].toLowerCase()}`;

/** Describes the finished goods: "8 rações prontas". */
export const goodsReady = ({ out }: StationJob) =>
  `${countOf(out.n, out.k)} pront${oA(itemName(out.k), out.n)}`;

/** Called when an order starts: an attendant who has a voice says a line. */
export const stationGreets = hook((_b: Building): void => {});

/** Orders `n` of an item at a station. */
export const stationStart = deed('st', { id: index, k: key, n: or(amount, 1) }, ({ id, k, n }) => {
  const station = stationOf(id);
  if (!station) return;
  const { b, def } = station;
  const refusal = begin(b, def, k, n);
  if (refusal) toast(refusal);
});

/** Starts an order. Returns a message if that isn't possible. */
function begin(b: Building, def: StationDef, k: string, wanted: number): string | undefined {
  if (b.job) {
    return b.job.done
      ? 'Pegue o que está pronto antes de encomendar mais.'
      : 'Ainda não terminou. Espere ficar pronto.';
  }
  const o = def.options(b).find((option) => option.k === k);
  if (!o) return 'Você não tem isso na mochila.';
  const most = stationMax(b, def, o);
  if (most < 1) return def.lack?.(b, o) ?? 'Falta material.';
  const n = clamp(Math.trunc(wanted), 1, most);
  const out = def.out(b, o, n);
  if (!(out.n >= 1)) return def.tooLittle?.(b, o, n) ?? 'Muito pouco para fazer.';
  const cost = def.cost(b, o, n);
  const short = missingText(cost);
  if (short) return `${upFirst(falta(short))}.`;

  const total = def.sec(b, o, n);
  for (const [item, some] of Object.entries(cost)) take(item, some);
  def.onStart?.(b, o, n);
  b.job = { k, n, out, t: 0, total, done: false };
  stationGreets(b);
  sfx.level();
  toast(`${def.title}: ${def.doing(b.job).toLowerCase()} · pronto em ${fmtTime(total)}.`);
  refresh(b);
  return undefined;
}

/** Advances the order by `seconds` at the station's current speed. True if that finished it. */
function advance(b: Building, def: StationDef, seconds: number): boolean {
  const { job } = b;
  if (!job || job.done) return false;
  job.t = Math.min(job.total, job.t + seconds * (def.speed?.() ?? 1));
  if (job.t < job.total) return false;
  job.done = true;
  refresh(b);
  return true;
}

/** Advances a station's order while the game runs, and announces the finished goods. */
export function stationWorks(b: Building, def: StationDef, dt: number): void {
  if (!advance(b, def, dt) || !b.job) return;
  sfx.level();
  news(`${def.title}: ${goodsReady(b.job)}! Vá buscar.`);
}

/** Advances a station's order after an absence. Returns the goods if that finished it. */
export function stationRun(b: Building, seconds: number): StationJob['out'] | null {
  const def = defOf(b);
  return def && advance(b, def, seconds) ? (b.job?.out ?? null) : null;
}

/** Takes the finished goods from a station. */
export const stationTake = deed('st-take', { id: index }, ({ id }) => {
  const station = stationOf(id);
  const job = station?.b.job;
  if (!station || !job?.done) return;
  const { b, def } = station;
  const said = def.give(b, job);
  b.job = null;
  sfx.pickup();
  floatText(over(b, 2.2), `+${countOf(job.out.n, job.out.k)}`, 'gold');
  if (said) toast(said);
  refresh(b);
});

/** Second line of a station's label. */
export function stationSub(b: Building): string {
  const def = defOf(b);
  if (!def) return '';
  if (!b.job) return def.idleSub;
  if (b.job.done) return `${goodsReady(b.job)}: toque para pegar`;
  return `${def.doing(b.job)} · ${Math.floor((100 * b.job.t) / b.job.total)}%`;
}

// --- saved game ---

/** An order in the saved game: [item, its number, goods, their number, seconds worked, seconds needed, finished]. */
const savedJob = v.pipe(
  v.tuple([text(40), whole(1), text(40), whole(1), real(0), real(0.1), or(whole(0, 1), 0)]),
  v.transform(([k, n, outK, outN, t, total, done]): StationJob => {
    return { k, n, out: { k: outK, n: outN }, t: Math.min(t, total), total, done: done === 1 };
  }),
);

const jobRow = ({ k, n, out, t, total, done }: StationJob) => [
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
const older = (id: number, k: string, out: string, n: number, seconds: number, sx = 0) =>
  [id, { k, n, out: { k: out, n }, t: 0, total: seconds, done: false }, sx] as SavedStation;
/** Creates a finished one. */
const finished = (id: number, k: string, n: number, sx = 0) =>
  [id, { k, n, out: { k, n }, t: 1, total: 1, done: true }, sx] as SavedStation;

/** Rows in older saved games: [building id, items pending or points, unused, goods ready]. */
const olderRows = rows(v.tuple([whole(), or(whole(), 0), v.unknown(), or(whole(), 0)]));

/** Converts the mills, compost bins and workbenches of older saved games, which stored each type separately. */
function fromOlder(raw: Readonly<Record<string, unknown>>): SavedStation[] {
  const read = (field: string) => {
    const list = v.safeParse(olderRows, raw[field]);
    return list.success ? list.output : [];
  };
  const mills = read('celeiro').flatMap(([id, pending, , ready]) => {
    if (ready) return [finished(id, 'racao', ready + pending)];
    return pending ? [older(id, 'milho', 'racao', pending, pending * 2)] : [];
  });
  const bins = read('compost').map(([id, points, , ready]) => {
    const n = Math.floor(points / 4);
    const sx = points % 4;
    if (ready) return finished(id, 'adubo', ready + n, sx);
    return n ? older(id, 'gosma', 'adubo', n, n * 15, sx) : ([id, null, sx] as SavedStation);
  });
  const benches = v.safeParse(
    rows(v.tuple([whole(), text(40), whole(1), real(0), real(0.1), or(whole(0, 1), 0)])),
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
  defOf,
  {
    job: { read: v.nullable(savedJob), write: (job) => job && jobRow(job) },
    sx: or(whole(), 0),
  },
  {
    laid: (b, { job: was }, told) => {
      const now = b.job;
      // keeps a guest's own progress while it is close to the host's, so that the mark doesn't jump
      if (told && was && now && was.done === now.done && Math.abs(was.t - now.t) <= 1.5)
        b.job = was;
      refresh(b);
    },
    older: fromOlder,
  },
);
