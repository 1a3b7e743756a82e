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

/** A building that only has somebody at work there. */
export interface NpcOnlyDef {
  npc: Post;
  working(): boolean;
  /** where his steam rises, beside the pot */
  at?: { dx: number; dz: number };
}

export const NPC_ONLY: Record<string, NpcOnlyDef> = {};

/** Another job that is done at a station's building: a tool in repair, for one. */
export type OtherJob = Pick<StationJob, 'out' | 't' | 'total' | 'done'>;
const none: readonly OtherJob[] = [];
export const otherJobs = hook((_b: Building): readonly OtherJob[] => none);

/**
 * Whoever works at a building rests, or is on his way: another room moves him for this frame.
 * `busy`: there is work for him, or something of his waits for the player.
 */
export const elsewhere = hook(
  (_b: Building, _npc: Attendant, _busy: boolean, _dt: number): boolean => false,
);

export const postOf = (b: Building) => defOf(b)?.npc ?? NPC_ONLY[b.type]?.npc;

/** Puts the attendant of a building at his post, once its model stands. */
function attach(b: Building): Attendant | undefined {
  const post = postOf(b);
  if (!b.npc && post && b.group) {
    b.npc = npcMake(b.group, { ...post, seed: b.id * 31 + 7 * b.type.length });
    b.npc.seed = b.id * 1.7;
    defOf(b)?.refresh?.(b);
  }
  return b.npc;
}

/** The farmer hears what is done there. */
const inEarshot = (b: Building) => toPlayer(b) < 16;

/** Everybody who works at a building, each frame; a guest's device only shows it. */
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

/** The order, else what else is done there, the unfinished first. */
const shownJob = (b: Building, others = otherJobs(b)) =>
  b.job ?? others.find((job) => !job.done) ?? others[0];

// --- the mark over a building: a ring that fills around the goods, then "Pronto!" ---

interface Mark {
  element: HTMLElement;
  /** what it shows */
  text: string;
}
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
