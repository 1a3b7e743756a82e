import './marks.css';
import { html, render } from 'lit-html';
import { inPlay } from '../../engine/core/game';
import { hook } from '../../engine/core/hook';
import { angDiff } from '../../engine/core/maths';
import { $, hide } from '../../engine/core/page';
import { isInView, toScreen } from '../../engine/core/stage';
import { ico } from '../../engine/icons/icons';
import { type Building, buildings } from '../../farm/buildings';
import { netMode } from '../../farm/deed';
import { inside, toPlayer } from '../../farm/player';
import { type Attendant, npcGone, npcMake, npcWait, npcWork, type Post } from './attendant';
import { defOf, type StationDef, type StationJob, stationWorks } from './station';

/** A building with an attendant but without orders, such as the workers' kitchen. */
export interface NpcOnlyDef {
  npc: Post;
  /** true while the attendant is at work */
  working(): boolean;
  /** where steam rises, relative to the tool, in metres */
  at?: { dx: number; dz: number };
}

/** These buildings, by type. */
export const NPC_ONLY: Record<string, NpcOnlyDef> = {};

/** A job at a station that isn't an order, for example a tool being repaired. */
export type OtherJob = Pick<StationJob, 'out' | 't' | 'total' | 'done'>;
const none: readonly OtherJob[] = [];
/** Returns the jobs at a building that aren't orders. */
export const otherJobs = hook((_b: Building): readonly OtherJob[] => none);

/**
 * True if another module animates the attendant in this frame, because they are resting or walking. `busy` is true if
 * they have work, or finished goods for the player.
 */
export const elsewhere = hook(
  (_b: Building, _npc: Attendant, _busy: boolean, _dt: number): boolean => false,
);

/** Where the attendant of a building works; undefined if it has none. */
export const postOf = (b: Building) => defOf(b)?.npc ?? NPC_ONLY[b.type]?.npc;

/** Returns a building's attendant, creating them as soon as its model exists. */
function attach(b: Building): Attendant | undefined {
  const post = postOf(b);
  if (!b.npc && post && b.group) {
    b.npc = npcMake(b.group, { ...post, seed: b.id * 31 + 7 * b.type.length });
    b.npc.seed = b.id * 1.7;
    defOf(b)?.refresh?.(b);
  }
  return b.npc;
}

/** True if the player is near enough to hear the work. */
const inEarshot = (b: Building) => toPlayer(b) < 16;

/** Updates all attendants each frame. Orders only advance on the device that runs the farm. */
export function stationFrame(dt: number): void {
  const runs = netMode() !== 'guest';
  for (const b of buildings) {
    const def = defOf(b);
    if (def && runs) stationWorks(b, def, dt);
    const npc = attach(b);
    if (!npc) continue;
    if (def) serve(b, def, npc, dt);
    else cook(b, npc, dt);
  }
  updateMarks();
}

function cook(b: Building, npc: Attendant, dt: number) {
  const def = NPC_ONLY[b.type];
  const working = def?.working() ?? false;
  if (elsewhere(b, npc, working, dt)) return;
  npc.r.root.visible = working;
  if (working) npcWork(npc, dt, inEarshot(b), def?.at);
}

function serve(b: Building, def: StationDef, npc: Attendant, dt: number) {
  const others = otherJobs(b);
  const ordered = !!b.job && !b.job.done;
  const busy = ordered || others.some((job) => !job.done);
  const shown = shownJob(b, others);
  def.spin?.(b, dt, ordered);
  if (elsewhere(b, npc, !!shown, dt)) return;
  if (!shown) {
    npcGone(npc);
    return;
  }
  npc.r.root.visible = true;
  if (!busy) npcWait(npc, dt, def.waitAt);
  else if (def.work && ordered) def.work(b, npc, dt, inEarshot(b));
  else {
    const { root } = npc.r;
    const k = Math.min(1, 6 * dt);
    root.position.x += (def.npc.x - root.position.x) * k;
    root.position.z += (def.npc.z - root.position.z) * k;
    root.rotation.y += angDiff(root.rotation.y, def.npc.yaw ?? 0) * k;
    npcWork(npc, dt, inEarshot(b));
  }
}

/** The job that is shown: the order if there is one, otherwise another job, unfinished ones first. */
const shownJob = (b: Building, others = otherJobs(b)) =>
  b.job ?? others.find((job) => !job.done) ?? others[0];

// --- the mark over a building: a progress ring around the goods, then "Pronto!" ---

interface Mark {
  element: HTMLElement;
  /** what it shows now, to redraw it only when that changes */
  text: string;
}
/** The marks, by building id. */
const marks = new Map<number, Mark>();

function updateMarks() {
  const seen = inPlay() && !inside.indoors;
  for (const b of buildings) {
    const def = defOf(b);
    const job = def && shownJob(b);
    if (!def || !job) continue;
    const mark = marks.get(b.id) ?? newMark(b.id);
    const at = seen ? toScreen(b.x, def.labelY ?? 2.7, b.z) : null;
    const there = !!at && isInView(at);
    hide(mark.element, !there);
    if (!there) continue;
    mark.element.style.transform = `translate(${at.x}px, ${at.y}px) translate(-50%, -100%)`;
    drawMark(mark, job);
  }
  if (marks.size) dropMarks();
}

function newMark(id: number): Mark {
  const element = document.createElement('div');
  element.className = 'station-mark';
  $('floaters')?.append(element);
  const mark = { element, text: '' };
  marks.set(id, mark);
  return mark;
}

function drawMark(mark: Mark, { done, t, total, out }: OtherJob) {
  const share = Math.floor(100 * Math.min(1, t / total));
  const text = done ? `${out.k}!` : `${out.k}${share}`;
  if (text === mark.text) return;
  mark.text = text;
  mark.element.classList.toggle('ready', done);
  mark.element.style.setProperty('--done', `${share}%`);
  render(html`<i>${ico(out.k)}</i>${done ? html`<b>Pronto!</b>` : ''}`, mark.element);
}

function dropMarks() {
  for (const [id, { element }] of marks) {
    const b = buildings.find((one) => one.id === id);
    if (b && defOf(b) && shownJob(b)) continue;
    element.remove();
    marks.delete(id);
  }
}
