import './marks.css';
import { html, render } from 'lit-html';
import { inPlay } from '../../engine/core/game';
import { hook } from '../../engine/core/hook';
import { angDiff } from '../../engine/core/maths';
import { $, setHidden } from '../../engine/core/page';
import { isInView, toScreen } from '../../engine/core/stage';
import { ico } from '../../engine/icons/icons';
import { type Building, buildings } from '../../farm/buildings';
import { netMode } from '../../farm/deed';
import { distanceToPlayer, inside } from '../../farm/player';
import { type Attendant, npcGone, npcMake, npcWait, npcWork, type Post } from './attendant';
import { type StationDef, type StationJob, stationDefOf, updateOrder } from './station';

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
const NO_JOBS: readonly OtherJob[] = [];
/** Returns the jobs at a building that aren't orders. */
export const otherJobs = hook((_b: Building): readonly OtherJob[] => NO_JOBS);

/**
 * True if another module animates the attendant in this frame, because they are resting or walking. `busy` is true if
 * they have work, or finished goods for the player.
 */
export const animatedElsewhere = hook(
  (_b: Building, _npc: Attendant, _busy: boolean, _dt: number): boolean => false,
);

/** Where the attendant of a building works; undefined if it has none. */
export const postOf = (b: Building) => stationDefOf(b)?.npc ?? NPC_ONLY[b.type]?.npc;

/** Returns a building's attendant, creating them as soon as its model exists. */
function ensureAttendant(building: Building): Attendant | undefined {
  const post = postOf(building);
  if (!building.npc && post && building.group) {
    building.npc = npcMake(building.group, {
      ...post,
      seed: building.id * 31 + 7 * building.type.length,
    });
    building.npc.seed = building.id * 1.7;
    stationDefOf(building)?.refresh?.(building);
  }
  return building.npc;
}

/** True if the player is near enough to hear the work. */
const isInEarshot = (b: Building) => distanceToPlayer(b) < 16;

/** Updates all attendants each frame. Orders only advance on the device that runs the farm. */
export function stationFrame(dt: number): void {
  const runsFarm = netMode() !== 'guest';
  for (const building of buildings) {
    const def = stationDefOf(building);
    if (def && runsFarm) updateOrder(building, def, dt);
    const npc = ensureAttendant(building);
    if (!npc) continue;
    if (def) updateStationAttendant(building, def, npc, dt);
    else updateNpcOnly(building, npc, dt);
  }
  updateMarks();
}

function updateNpcOnly(building: Building, npc: Attendant, dt: number) {
  const def = NPC_ONLY[building.type];
  const isWorking = def?.working() ?? false;
  if (animatedElsewhere(building, npc, isWorking, dt)) return;
  npc.r.root.visible = isWorking;
  if (isWorking) npcWork(npc, dt, isInEarshot(building), def?.at);
}

function updateStationAttendant(building: Building, def: StationDef, npc: Attendant, dt: number) {
  const others = otherJobs(building);
  const hasOrder = !!building.job && !building.job.done;
  const isBusy = hasOrder || others.some((job) => !job.done);
  const shown = shownJob(building, others);
  def.spin?.(building, dt, hasOrder);
  if (animatedElsewhere(building, npc, !!shown, dt)) return;
  if (!shown) {
    npcGone(npc);
    return;
  }
  npc.r.root.visible = true;
  if (!isBusy) npcWait(npc, dt, def.waitAt);
  else if (def.work && hasOrder) def.work(building, npc, dt, isInEarshot(building));
  else {
    const { root } = npc.r;
    const k = Math.min(1, 6 * dt);
    root.position.x += (def.npc.x - root.position.x) * k;
    root.position.z += (def.npc.z - root.position.z) * k;
    root.rotation.y += angDiff(root.rotation.y, def.npc.yaw ?? 0) * k;
    npcWork(npc, dt, isInEarshot(building));
  }
}

/** The job that is shown: the order if there is one, otherwise another job, unfinished ones first. */
const shownJob = (building: Building, others = otherJobs(building)) =>
  building.job ?? others.find((job) => !job.done) ?? others[0];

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
  for (const building of buildings) {
    const def = stationDefOf(building);
    const job = def && shownJob(building);
    if (!def || !job) continue;
    const mark = marks.get(building.id) ?? newMark(building.id);
    const at = seen ? toScreen(building.x, def.labelY ?? 2.7, building.z) : null;
    const isVisible = !!at && isInView(at);
    setHidden(mark.element, !isVisible);
    if (!isVisible) continue;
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
    const building = buildings.find((building) => building.id === id);
    if (building && stationDefOf(building) && shownJob(building)) continue;
    element.remove();
    marks.delete(id);
  }
}
