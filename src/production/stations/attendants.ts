import './marks.css';
import { html, render } from 'lit-html';
import { isPlayingOrInPanel } from '../../engine/core/game';
import { hook } from '../../engine/core/hook';
import { angDiff } from '../../engine/core/maths';
import { $, setHidden } from '../../engine/core/page';
import { isInView, toScreen } from '../../engine/core/stage';
import { ico } from '../../engine/icons/icons';
import { type Building, buildings } from '../../farm/buildings';
import { multiplayerRole } from '../../farm/deed';
import { distanceToPlayer, inside } from '../../farm/player';
import { type Attendant, npcGone, npcMake, npcWait, npcWork, type WorkPlace } from './attendant';
import { type StationDef, type StationJob, stationDefOf, updateOrder } from './station';

/** A building with an attendant but without orders, such as the workers' kitchen. */
export interface AttendantWithoutOrdersDef {
  workPlace: WorkPlace;
  /** true while the attendant is at work */
  isWorking(): boolean;
  /** where steam rises, relative to the tool, in metres */
  steamOffset?: { dx: number; dz: number };
}

/** Buildings with an attendant but without orders, by building type. */
export const NPC_ONLY: Record<string, AttendantWithoutOrdersDef> = {};

/** What the mark over a building shows of a job: an order, or the repair or upgrade of a tool. */
export type JobProgress = Pick<StationJob, 'goods' | 'workedTime' | 'total' | 'done'>;
const EMPTY_JOB_LIST: readonly JobProgress[] = [];
/** Returns the repairs and upgrades of the player's tools at a building, finished ones included. */
export const toolJobsOf = hook((_building: Building): readonly JobProgress[] => EMPTY_JOB_LIST);

/**
 * True if another module animates the attendant in this frame, because they are resting or walking. `_isBusy` is true
 * if they have work, or finished goods for the player.
 */
export const isAnimatedByOtherModule = hook(
  (_building: Building, _attendant: Attendant, _isBusy: boolean, _dt: number): boolean => false,
);

/** Where the attendant of a building works; undefined if it has none. */
export const defaultWorkPlaceOf = (building: Building) =>
  stationDefOf(building)?.workPlace ?? NPC_ONLY[building.type]?.workPlace;

/** Returns a building's attendant, creating them as soon as its model exists. */
function ensureAttendant(building: Building): Attendant | undefined {
  const workPlace = defaultWorkPlaceOf(building);
  if (!building.attendant && workPlace && building.model) {
    building.attendant = npcMake(building.model, {
      ...workPlace,
      seed: building.id * 31 + 7 * building.type.length,
    });
    building.attendant.animationTimeOffset = building.id * 1.7;
    stationDefOf(building)?.updateModel?.(building);
  }
  return building.attendant;
}

/** True if the player is near enough to hear the work. */
const isInEarshot = (building: Building) => distanceToPlayer(building) < 16;

/** Updates all orders and attendants each frame. Orders only advance on the device that simulates the farm. */
export function stationFrame(dt: number): void {
  const runsFarm = multiplayerRole() !== 'guest';
  for (const building of buildings) {
    const def = stationDefOf(building);
    if (def && runsFarm) updateOrder(building, def, dt);
    const attendant = ensureAttendant(building);
    if (!attendant) continue;
    if (def) updateStationAttendant(building, def, attendant, dt);
    else updateAttendantWithoutOrders(building, attendant, dt);
  }
  updateStationMarks();
}

function updateAttendantWithoutOrders(building: Building, attendant: Attendant, dt: number) {
  const def = NPC_ONLY[building.type];
  const isWorking = def?.isWorking() ?? false;
  if (isAnimatedByOtherModule(building, attendant, isWorking, dt)) return;
  attendant.rig.root.visible = isWorking;
  if (isWorking) npcWork(attendant, dt, isInEarshot(building), def?.steamOffset);
}

function updateStationAttendant(
  building: Building,
  def: StationDef,
  attendant: Attendant,
  dt: number,
) {
  const toolJobs = toolJobsOf(building);
  const hasOrder = !!building.job && !building.job.done;
  const isBusy = hasOrder || toolJobs.some((job) => !job.done);
  const currentJob = currentJobOf(building, toolJobs);
  def.animateBuilding?.(building, dt, hasOrder);
  if (isAnimatedByOtherModule(building, attendant, !!currentJob, dt)) return;
  if (!currentJob) {
    npcGone(attendant);
    return;
  }
  attendant.rig.root.visible = true;
  if (!isBusy) npcWait(attendant, dt, def.waitPos);
  else if (def.animateAttendant && hasOrder)
    def.animateAttendant(building, attendant, dt, isInEarshot(building));
  else {
    const { root } = attendant.rig;
    const moveShare = Math.min(1, 6 * dt);
    root.position.x += (def.workPlace.x - root.position.x) * moveShare;
    root.position.z += (def.workPlace.z - root.position.z) * moveShare;
    root.rotation.y += angDiff(root.rotation.y, def.workPlace.yaw ?? 0) * moveShare;
    npcWork(attendant, dt, isInEarshot(building));
  }
}

/**
 * The job that the mark over a building shows: the goods that are made there (`building.job`), or else the repair or
 * upgrade of a tool, unfinished ones first.
 */
const currentJobOf = (building: Building, toolJobs = toolJobsOf(building)) =>
  building.job ?? toolJobs.find((job) => !job.done) ?? toolJobs[0];

// --- the mark over a building: a progress ring around the goods, then "Pronto!" ---

interface StationMark {
  element: HTMLElement;
  /** key of what the mark shows now, to redraw it only when that changes */
  contentKey: string;
}
/** The marks over all stations that have a job, by building id. */
const stationMarks = new Map<number, StationMark>();

function updateStationMarks() {
  const isOutdoors = isPlayingOrInPanel() && !inside.isAwayFromFarm;
  for (const building of buildings) {
    const def = stationDefOf(building);
    const job = def && currentJobOf(building);
    if (!def || !job) continue;
    const mark = stationMarks.get(building.id) ?? createMark(building.id);
    const screenPoint = isOutdoors ? toScreen(building.x, def.markHeight ?? 2.7, building.z) : null;
    const isVisible = !!screenPoint && isInView(screenPoint);
    setHidden(mark.element, !isVisible);
    if (!isVisible) continue;
    mark.element.style.transform = `translate(${screenPoint.x}px, ${screenPoint.y}px) translate(-50%, -100%)`;
    drawMark(mark, job);
  }
  if (stationMarks.size) removeUnusedMarks();
}

function createMark(id: number): StationMark {
  const element = document.createElement('div');
  element.className = 'station-mark';
  $('floaters')?.append(element);
  const mark = { element, contentKey: '' };
  stationMarks.set(id, mark);
  return mark;
}

function drawMark(
  mark: StationMark,
  { done: isDone, workedTime, total: totalTime, goods }: JobProgress,
) {
  const percent = Math.floor(100 * Math.min(1, workedTime / totalTime));
  const contentKey = isDone ? `${goods.item}!` : `${goods.item}${percent}`;
  if (contentKey === mark.contentKey) return;
  mark.contentKey = contentKey;
  mark.element.classList.toggle('ready', isDone);
  mark.element.style.setProperty('--done', `${percent}%`);
  render(html`<i>${ico(goods.item)}</i>${isDone ? html`<b>Pronto!</b>` : ''}`, mark.element);
}

function removeUnusedMarks() {
  for (const [id, { element }] of stationMarks) {
    const building = buildings.find((building) => building.id === id);
    if (building && stationDefOf(building) && currentJobOf(building)) continue;
    element.remove();
    stationMarks.delete(id);
  }
}
