import { nowSeconds as clock, onLeaveFarm } from '../../engine/core/later';
import { IMPACT } from '../../farm/actions';
import { netMode } from '../../farm/deed';
import { CLICK_REACH, distanceInScene, inside, player } from '../../farm/player';

type TargetPoint = { x: number; z: number } | undefined;

interface PendingAction {
  deed(): void;
  /** the point it is aimed at, if any */
  at: TargetPoint;
  /** the tool held when it was requested */
  tool: string;
  /** the place where it was requested: it is dropped once the player has left it */
  place: typeof inside.place;
  /**
   * for a square of the field: whether it was in reach when requested. Dropped if the player changes the tool or leaves
   * its reach
   */
  bed: 'near' | 'far' | null;
}

/** The action that was started last. */
let lastAction: PendingAction | null = null;
/** Actions that wait until the player is free: the latest one, or several squares of the field. */
const queue: PendingAction[] = [];

/** Maximum number of squares that can wait. */
const MAX_QUEUED_TILES = 6;

/** Seconds for which a guest waits for the host's answer. Until then, repeating the same action has no effect. */
const ANSWER_TIME = 0.35;
/** When the last action started, in seconds since the page was opened; -Infinity once the player starts acting. */
let startedAt = 0;

const isSamePlace = (a: TargetPoint, b: TargetPoint) => a?.x === b?.x && a?.z === b?.z;
const isAwaitingHost = () => netMode() === 'guest' && clock() - startedAt < ANSWER_TIME;
/** True while actions wait, or a guest waits for the host: automatic work pauses then. */
export const hasPendingAction = () => queue.length > 0 || isAwaitingHost();

/**
 * Runs an action now, or as soon as the player is free. Only the latest one waits, except for squares of the field, of
 * which several can wait. Repeating an action has no effect until the tool has landed, so a double click counts once.
 */
export function runWhenFree(deed: () => void, at?: TargetPoint, isBed = false): void {
  const { act, tool } = player;
  const again = isSamePlace(at, lastAction?.at) && tool === lastAction?.tool;
  if (act && again && act.t < act.dur * IMPACT) return;
  if (!act && at && isAwaitingHost() && again) return;
  const bed = isBed && at ? (distanceInScene(at) <= CLICK_REACH ? 'near' : 'far') : null;
  if (!bed || queue.some((action) => !action.bed || action.tool !== tool)) queue.length = 0;
  if (queue.length === MAX_QUEUED_TILES || queue.some((action) => isSamePlace(at, action.at)))
    return;
  queue.push({ deed, at, tool, place: inside.place, bed });
  runNextAction();
}

onLeaveFarm(() => {
  lastAction = null;
  queue.length = 0;
});

function isStillWanted({ at, tool, place, bed }: PendingAction): boolean {
  if (place !== inside.place) return false;
  const left = bed === 'near' && at && distanceInScene(at) > CLICK_REACH;
  return !bed || (tool === player.tool && !left);
}

/** Starts the next waiting action if the player is free. Runs every simulation step. */
export function runNextAction(): void {
  const [action] = queue;
  if (player.act) startedAt = Number.NEGATIVE_INFINITY;
  if (player.act || !action) return;
  // the host accepts a guest's next square only when the last one is done
  if (action.bed && lastAction?.bed && isAwaitingHost()) return;
  queue.shift();
  if (!isStillWanted(action)) return;
  lastAction = action;
  startedAt = clock();
  action.deed();
}
