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

/** Something that can be put into a station now. */
export interface StationOption {
  /** the item that goes in */
  k: string;
  name: string;
  icon: string;
  /** how many are held */
  stock: number;
  hint: string;
}

/** An order that a station works on, or has finished. */
export interface StationJob {
  k: string;
  n: number;
  /** what comes of it */
  out: { k: string; n: number };
  /** seconds worked, and needed */
  t: number;
  total: number;
  done: boolean;
}

declare module '../../farm/buildings' {
  interface Building {
    /** a station's order */
    job?: StationJob | null;
    /** what it keeps from one order to the next */
    sx?: number;
    /** who works there */
    npc?: Attendant;
  }
}

/** How one kind of building turns goods into others. */
export interface StationDef {
  title: string;
  icon: string;
  /** who works there: "Moleiro", "Moleira" */
  who: readonly [man: string, woman: string];
  /** height of the mark over it, in metres; 2.7 if absent */
  labelY?: number;
  intro: string;
  npc: Post;
  /** where he waits with the finished goods, within the building; at his post if absent */
  waitAt?: { x: number; y: number; z: number };
  /** the second line of its spot while it has nothing to do */
  idleSub: string;
  /** "Moer 1 grão", "Moer 4 grãos" */
  verb: string;
  noun: [one: string, many: string];
  /** said when the player has nothing that it takes */
  empty: string;
  /** a last line about what is still to come */
  soon?: string;

  options(b: Building): StationOption[];
  /** how many go into one order, by the player's level, and by what is held */
  cap(): number;
  limit(b: Building, o: StationOption): number;
  out(b: Building, o: StationOption, n: number): { k: string; n: number };
  cost(b: Building, o: StationOption, n: number): Record<string, number>;
  /** seconds of work */
  sec(b: Building, o: StationOption, n: number): number;
  /** what it does with that order now: "Moendo 4 milhos" */
  doing(job: StationJob): string;
  /** puts the finished goods into the backpack, and says what they are for */
  give(b: Building, job: StationJob): string;
  /** the counters in the panel's head */
  res(b: Building): TemplateResult;

  /** shows on the building what lies in it */
  refresh?(b: Building): void;
  lack?(b: Building, o: StationOption): string;
  tooLittle?(b: Building, o: StationOption, n: number): string;
  note?(b: Building, o: StationOption, n: number, out: { k: string; n: number }): string;
  /** its own book-keeping as an order begins */
  onStart?(b: Building, o: StationOption, n: number): void;
  /** how many times as fast it works now */
  speed?(): number;
  /** how its attendant works, in place of the usual way */
  work?(b: Building, npc: Attendant, dt: number, near: boolean): void;
  /** what moves on the building, order or not */
  spin?(b: Building, dt: number, working: boolean): void;
  /** a card below the order's */
  extra?(b: Building): TemplateResult;
}

/** Work stations by their kind of building. */
export const STATIONS: Record<string, StationDef> = {};

export const defOf = ({ type }: Building) =>
  Object.hasOwn(STATIONS, type) ? STATIONS[type] : undefined;

/** The station of that id, with how it works. */
export function stationOf(id: number): { b: Building; def: StationDef } | null {
  const b = buildings.find((one) => one.id === id);
  const def = b && defOf(b);
  return def ? { b, def } : null;
}

/** Something of a station has changed: its panel shows it. */
export const stationChanged = hook((_b: Building): void => {});

function refresh(b: Building) {
  defOf(b)?.refresh?.(b);
  stationChanged(b);
}

/** The most that one order may hold now. */
export const stationCap = (def: StationDef) => Math.max(1, Math.floor(def.cap()));
export const stationMax = (b: Building, def: StationDef, o: StationOption) =>
  Math.max(0, Math.min(stationCap(def), Math.floor(def.limit(b, o))));

/** "A moleira" */
export const whoWorks = ({ npc }: Building, { who }: StationDef) =>
  npc?.fem ? `A ${who[1].toLowerCase()}` : `O ${who[0].toLowerCase()}`;

/** "8 rações prontas" */
export const goodsReady = ({ out }: StationJob) =>
  `${countOf(out.n, out.k)} pront${oA(itemName(out.k), out.n)}`;

/** A line that the attendant says as he begins, if he has a voice. */
export const stationGreets = hook((_b: Building): void => {});

/** Orders n of an item at a station. */
export const stationStart = deed('st', { id: index, k: key, n: or(amount, 1) }, ({ id, k, n }) => {
  const station = stationOf(id);
  if (!station) return;
  const { b, def } = station;
  const refusal = begin(b, def, k, n);
  if (refusal) toast(refusal);
});

/** Begins an order, or tells why not. */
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

/** Moves an order on by seconds of its clock; true when that finished it. */
function advance(b: Building, def: StationDef, seconds: number): boolean {
  const { job } = b;
  if (!job || job.done) return false;
  job.t = Math.min(job.total, job.t + seconds * (def.speed?.() ?? 1));
  if (job.t < job.total) return false;
  job.done = true;
  refresh(b);
  return true;
}

/** A station works on, as the world runs. */
export function stationWorks(b: Building, def: StationDef, dt: number): void {
  if (!advance(b, def, dt) || !b.job) return;
  sfx.level();
  news(`${def.title}: ${goodsReady(b.job)}! Vá buscar.`);
}

/** What a station has finished within so many seconds of the player's absence. */
export function stationRun(b: Building, seconds: number): StationJob['out'] | null {
  const def = defOf(b);
  return def && advance(b, def, seconds) ? (b.job?.out ?? null) : null;
}

/** Takes the finished goods. */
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

/** The second line of a station's spot. */
export function stationSub(b: Building): string {
  const def = defOf(b);
  if (!def) return '';
  if (!b.job) return def.idleSub;
  if (b.job.done) return `${goodsReady(b.job)}: toque para pegar`;
  return `${def.doing(b.job)} · ${Math.floor((100 * b.job.t) / b.job.total)}%`;
}

// --- in the saved game ---

/** [input, its number, output, its number, seconds done, seconds needed, finished] */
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

/** An order as older games kept it. */
const older = (id: number, k: string, out: string, n: number, seconds: number, sx = 0) =>
  [id, { k, n, out: { k: out, n }, t: 0, total: seconds, done: false }, sx] as SavedStation;
const finished = (id: number, k: string, n: number, sx = 0) =>
  [id, { k, n, out: { k, n }, t: 1, total: 1, done: true }, sx] as SavedStation;

/** Rows of older games: [building, pending or points, unread, ready]. */
const olderRows = rows(v.tuple([whole(), or(whole(), 0), v.unknown(), or(whole(), 0)]));

/** Mills and compost bins of games that kept each kind by itself; what was still to do is not lost. */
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
      // an order that runs in step with the host's stays as it is, so that its mark doesn't jump
      if (told && was && now && was.done === now.done && Math.abs(was.t - now.t) <= 1.5)
        b.job = was;
      refresh(b);
    },
    older: fromOlder,
  },
);
