import type { Object3D } from 'three';
import * as v from 'valibot';
import { hook } from '../../engine/core/hook';
import { clamp, easeInOut } from '../../engine/core/maths';
import { finiteNumber, integer, lenientList, orDefault, text } from '../../engine/core/outside';
import { section } from '../../engine/core/section';
import { set } from '../../engine/core/set';
import { scene } from '../../engine/core/stage';
import { fmtTime } from '../../engine/core/texts';
import { buildAnimalHouse } from '../../engine/models/pens';
import { sfx } from '../../engine/sound/sfx';
import { WELL } from '../../engine/world/landmarks';
import { type Building, findBuilding, type Site } from '../buildings';
import { BUILDS } from '../catalogue';
import { netMode } from '../deed';
import { saveGame, toast } from '../page';
import { STRUCTURE } from '../shared';
import { type Builders, moveBuilders, removeBuilders } from './builders';
import { buildingMoved } from './building';
import { lifted } from './rules';

/** Builders' work on a construction site or an upgrade. */
export interface Work {
  /** key in `WORK_KINDS` */
  kind: string;
  /** id of the site or building; 0 for unique things such as the well */
  ref: number;
  site?: Site;
  b?: Building;
  x: number;
  z: number;
  rot: number;
  /** width and depth in metres */
  w: number;
  d: number;
  /** seconds of work done */
  t: number;
  /** seconds of work needed */
  total: number;
  name: string;
  /** model of the new building, which grows during the work */
  grow?: Object3D | null;
  /** the builders' models and animation */
  fx?: Builders;
}

declare module '../buildings' {
  interface Site {
    /** set while builders are at work */
    work?: Work | null;
  }
}

/** What one kind of work needs, and what it does when finished. */
export interface WorkKind {
  /** returns position, size, duration and name, or null if the work isn't possible */
  plan(ref: number): Omit<Work, 'kind' | 'ref' | 't'> | null;
  finish(work: Work): void;
  /** true if `workDuration` must not change its duration */
  exact?: true;
}

/** All kinds of work. Modules with upgrades add their own. */
export const WORK_KINDS: Record<string, WorkKind> = {};

export const works: Work[] = [];

/** Default duration of the work on a new building, in seconds. */
const DEFAULT_WORK_TIME = 15;

/** Returns the model shown while a type is being placed or built, or null if it has none. */
export function workPreview(type: string): Object3D | null {
  const { preview, animal, w = 0, d = 0 } = BUILDS[type] ?? {};
  return preview?.() ?? (animal ? buildAnimalHouse(type, w, d).group : null);
}

declare module '../catalogue' {
  interface BuildDef {
    /** builds its model, without lights */
    preview?: () => Object3D;
  }
}

/** Returns the duration of the work on a type of building, in seconds. */
export const workTime = (type: string): number => BUILDS[type]?.work ?? DEFAULT_WORK_TIME;

/** Returns the real duration of a work that is planned to take this many seconds. */
export const workDuration = hook((_kind: string, seconds: number): number => seconds);

/** Returns the plan for a work, with its real duration; null if it isn't possible. */
export function planWork(kind: string, ref: number) {
  const plan = WORK_KINDS[kind]?.plan(ref);
  if (!plan) return null;
  const total = WORK_KINDS[kind]?.exact ? plan.total : workDuration(kind, plan.total);
  return { ...plan, total };
}

/** Starts a work. `done` is how many seconds of it have been done before. */
export const startWork = hook((kind: string, ref: number, done = 0): Work | null => {
  const plan = planWork(kind, ref);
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

/** Cancels a work and removes its builders. */
export function stopWork(work: Work): void {
  removeBuilders(work);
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

/** Returns the current work of a kind, if there is one. With `ref`, only on that site or building. */
export const workOn = (kind: string, ref?: number) =>
  works.find((w) => w.kind === kind && (ref === undefined || w.ref === ref));

export const workPct = ({ t, total }: Work) => Math.round(100 * Math.min(1, t / total));

/** Advances all works. On a guest's device they wait for the host to finish them. */
export function updateWorks(dt: number): void {
  for (const work of [...works]) {
    if (work.b && work.b === lifted.building) {
      removeBuilders(work); // the work pauses while the player moves the building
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

/** Moves the builders to the new position of what they work on. */
export function moveWork(work: Work): void {
  const { x, z, rot, b: building } = WORK_KINDS[work.kind]?.plan(work.ref) ?? work;
  removeBuilders(work);
  set(work, { x, z, rot, b: building });
}

buildingMoved.after((_, building) => {
  for (const work of works) if (work.b?.id === building.id) moveWork(work);
});

/** Advances all works by time spent away from the game. Returns how many will finish in the next frame. */
export function skipWorkTime(seconds: number): number {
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

/** Rows: [kind, ref, seconds done]. Work on a construction site is saved with the site. */
export const worksSection = section({
  read: lenientList(v.tuple([text(20), integer(), orDefault(finiteNumber(0), 0)])),
  write: () => works.filter((w) => !w.site).map((w) => [w.kind, w.ref, Math.round(w.t)]),
  clear: clearWorks,
  load: (saved = []) => {
    for (const [kind, ref, t] of saved) {
      if (Object.hasOwn(WORK_KINDS, kind) && !workOn(kind, ref))
        startWork(kind, ref, Math.max(0.1, t));
    }
  },
});

/** Returns the position and size of a building, for the plan of an upgrade. */
export const buildingArea = (id: number) => {
  const building = findBuilding(id);
  const row = building && BUILDS[building.type];
  return building && row
    ? { b: building, x: building.x, z: building.z, rot: building.rot, w: row.w, d: row.d }
    : null;
};

export const wellArea = () => ({ x: WELL.x, z: WELL.z, rot: WELL.rot, w: 2.4, d: 2.4 });
STRUCTURE.works = () => works.map(({ kind, ref }) => kind + ref).sort();
