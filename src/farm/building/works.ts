import type { Object3D } from 'three';
import * as v from 'valibot';
import { hook } from '../../engine/core/hook';
import { clamp, easeInOut } from '../../engine/core/maths';
import { or, real, rows, text, whole } from '../../engine/core/outside';
import { section } from '../../engine/core/section';
import { set } from '../../engine/core/set';
import { scene } from '../../engine/core/stage';
import { fmtTime } from '../../engine/core/texts';
import { buildAnimalHouse } from '../../engine/models/pens';
import { sfx } from '../../engine/sound/sfx';
import { WELL } from '../../engine/world/landmarks';
import { type Building, buildingOf, type Site } from '../buildings';
import { BUILDS } from '../catalogue';
import { netMode } from '../deed';
import { saveGame, toast } from '../page';
import { STRUCTURE } from '../shared';
import { type Builders, dropBuilders, moveBuilders } from './builders';
import { buildingMoved } from './building';
import { lifted } from './rules';

/** Builders at work on a site, or on something that becomes better. */
export interface Work {
  /** a row of `WORK_KINDS` */
  kind: string;
  /** the number of its site or building; 0 for what there is only one of */
  ref: number;
  site?: Site;
  b?: Building;
  x: number;
  z: number;
  rot: number;
  /** metres */
  w: number;
  d: number;
  /** seconds done, and needed */
  t: number;
  total: number;
  name: string;
  /** the new building as it rises */
  grow?: Object3D | null;
  fx?: Builders;
}

declare module '../buildings' {
  interface Site {
    /** its builders are at work */
    work?: Work | null;
  }
}

/** What a kind of work is done on, and what comes of it. */
export interface WorkKind {
  /** its place, size, length and name; nothing when there is nothing to work on */
  plan(ref: number): Omit<Work, 'kind' | 'ref' | 't'> | null;
  finish(work: Work): void;
  /** its seconds are final, whatever other works take */
  exact?: true;
}

/** Kinds of work; a room that lets something be improved adds its own. */
export const WORK_KINDS: Record<string, WorkKind> = {};

export const works: Work[] = [];

/** Seconds of work on a new building, without a time in its row. */
const USUAL = 15;

/** How a kind looks while it rises, and while its place is chosen; none for what has no such model. */
export function workPreview(type: string): Object3D | null {
  const { preview, animal, w = 0, d = 0 } = BUILDS[type] ?? {};
  return preview?.() ?? (animal ? buildAnimalHouse(type, w, d).group : null);
}

declare module '../catalogue' {
  interface BuildDef {
    /** a model of it, without lights */
    preview?: () => Object3D;
  }
}

/** The seconds of work on a kind of building. */
export const workTime = (type: string): number => BUILDS[type]?.work ?? USUAL;

/** How long a work takes whose row names so many seconds. */
export const workLasts = hook((_kind: string, seconds: number): number => seconds);

/** A work that could begin, with the seconds that it will really take. */
export function plannedWork(kind: string, ref: number) {
  const plan = WORK_KINDS[kind]?.plan(ref);
  if (!plan) return null;
  const total = WORK_KINDS[kind]?.exact ? plan.total : workLasts(kind, plan.total);
  return { ...plan, total };
}

/** Sends builders to a site, or to something that becomes better. `done` seconds are behind them. */
export const startWork = hook((kind: string, ref: number, done = 0): Work | null => {
  const plan = plannedWork(kind, ref);
  if (!plan) return null;
  const work: Work = { kind, ref, ...plan, t: Math.min(done, plan.total - 0.1) };
  if (work.site) {
    work.site.work = work;
    work.grow = workPreview(work.site.type);
  }
  if (work.grow) {
    work.grow.position.set(work.x, 0, work.z);
    work.grow.rotation.y = (work.rot * Math.PI) / 2;
    work.grow.scale.y = 0.05;
    scene.add(work.grow);
  }
  works.push(work);
  if (!done) {
    sfx.level();
    toast(`${work.name}: a obra começou! Fica pronta em ${fmtTime(work.total)}.`);
  }
  return work;
});

/** Sends the builders away; nothing comes of their work. */
export function stopWork(work: Work): void {
  dropBuilders(work);
  work.grow?.removeFromParent();
  if (work.site) work.site.work = null;
  const at = works.indexOf(work);
  if (at >= 0) works.splice(at, 1);
}

export function finishWork(work: Work): void {
  stopWork(work);
  WORK_KINDS[work.kind]?.finish(work);
  saveGame();
}

/** A work of that kind, on that thing if it is named. */
export const workOn = (kind: string, ref?: number) =>
  works.find((w) => w.kind === kind && (ref === undefined || w.ref === ref));

export const workPct = ({ t, total }: Work) => Math.round(100 * Math.min(1, t / total));

/** The builders get on, while the world runs; a guest waits for the host to finish. */
export function updateWorks(dt: number): void {
  for (const work of [...works]) {
    if (work.b && work.b === lifted.building) {
      dropBuilders(work); // nobody works on what is in the farmer's hands
      continue;
    }
    work.t += dt;
    const p = clamp(work.t / work.total, 0, 1);
    if (work.grow) work.grow.scale.y = 0.05 + 0.95 * easeInOut(p);
    if (work.site?.v) work.site.v.pile.scale.y = 2.4 * Math.max(0.25, 1 - 0.75 * p);
    moveBuilders(work, dt);
    if (work.t < work.total) continue;
    if (netMode() === 'guest') work.t = work.total - 0.01;
    else finishWork(work);
  }
}

/** The builders go along with what they improve. */
export function followMove(work: Work): void {
  const { x, z, rot, b } = WORK_KINDS[work.kind]?.plan(work.ref) ?? work;
  dropBuilders(work);
  set(work, { x, z, rot, b });
}

buildingMoved.after((_, b) => {
  for (const work of works) if (work.b?.id === b.id) followMove(work);
});

/** Lets works get on that nobody watched. How many were done by it; they end at their next step. */
export function worksAway(seconds: number): number {
  let done = 0;
  for (const work of works) {
    const end = work.total - 0.05;
    if (work.t < end && work.t + seconds >= end) done++;
    work.t = Math.max(work.t, Math.min(end, work.t + seconds));
  }
  return done;
}

export function clearWorks(): void {
  for (const work of [...works]) stopWork(work);
}

/** [kind, number, seconds done]; those on sites are kept with the site. */
export const worksSection = section({
  read: rows(v.tuple([text(20), whole(), or(real(0), 0)])),
  write: () => works.filter((w) => !w.site).map((w) => [w.kind, w.ref, Math.round(w.t)]),
  clear: clearWorks,
  load: (saved = []) => {
    for (const [kind, ref, t] of saved) {
      if (Object.hasOwn(WORK_KINDS, kind) && !workOn(kind, ref))
        startWork(kind, ref, Math.max(0.1, t));
    }
  },
});

/** Where an improvement of a building is done. */
export const atBuilding = (id: number) => {
  const b = buildingOf(id);
  const row = b && BUILDS[b.type];
  return b && row ? { b, x: b.x, z: b.z, rot: b.rot, w: row.w, d: row.d } : null;
};

export const atWell = () => ({ x: WELL.x, z: WELL.z, rot: WELL.rot, w: 2.4, d: 2.4 });
STRUCTURE.works = () => works.map(({ kind, ref }) => kind + ref).sort();
