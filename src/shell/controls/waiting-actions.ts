import { nowSeconds as clock } from '../../engine/core/timers';
import { IMPACT } from '../../farm/actions';
import { multiplayerRole } from '../../farm/deed';
import {
  CLICK_REACH,
  distanceToPlayerInScene,
  inside,
  player,
  stopPlayer,
} from '../../farm/player';

type TargetPoint = { x: number; z: number } | undefined;

interface PendingAction {
  run(): void;
  /** the point that the action is aimed at, if any */
  target: TargetPoint;
  /** the tool held when it was requested */
  tool: string;
  /** the place where the action was requested: if the player leaves it, the action is dropped */
  place: typeof inside.place;
  /**
   * for work on a square of the field: whether the square was in reach when the player clicked it. The work is dropped
   * if the player changes the tool, or walks away from a square that was in reach. Null for other actions
   */
  tileDistance: 'near' | 'far' | null;
}

/** The action that was started last. */
let lastAction: PendingAction | null = null;
/**
 * Actions that wait until the player is free: only the latest one, or several if they are work on the field's squares.
 */
const waitingActions: PendingAction[] = [];

/** Maximum number of squares of the field that can wait. */
const MAX_QUEUED_TILES = 6;

/** Seconds for which a guest waits for the host's answer. Until then, repeating the same action has no effect. */
const ANSWER_TIME = 0.35;
/**
 * When the last action started, in seconds since the page was opened. It becomes -Infinity once the player's character
 * moves: a guest then no longer waits for the host.
 */
let lastStartTime = 0;

const isSamePoint = (a: TargetPoint, b: TargetPoint) => a?.x === b?.x && a?.z === b?.z;
const isAwaitingHost = () => multiplayerRole() === 'guest' && clock() - lastStartTime < ANSWER_TIME;
/** True while actions wait, or a guest waits for the host: automatic work pauses then. */
export const hasPendingAction = () => waitingActions.length > 0 || isAwaitingHost();

/**
 * Runs an action at once, or as soon as the player is free. Only the latest one waits, except for squares of the field,
 * of which several can wait. Repeating an action has no effect until the tool hits, so a double click counts once.
 */
export function runWhenPlayerIsFree(
  run: () => void,
  target?: TargetPoint,
  isTileAction = false,
): void {
  const { act, tool } = player;
  const isRepeated = isSamePoint(target, lastAction?.target) && tool === lastAction?.tool;
  if (act && isRepeated && act.elapsedTime < act.duration * IMPACT) return;
  if (!act && target && isAwaitingHost() && isRepeated) return;
  const tileDistance =
    isTileAction && target
      ? distanceToPlayerInScene(target) <= CLICK_REACH
        ? 'near'
        : 'far'
      : null;
  if (
    !tileDistance ||
    waitingActions.some((action) => !action.tileDistance || action.tool !== tool)
  )
    waitingActions.length = 0;
  if (
    waitingActions.length === MAX_QUEUED_TILES ||
    waitingActions.some((action) => isSamePoint(target, action.target))
  )
    return;
  waitingActions.push({ run, target, tool, place: inside.place, tileDistance });
  runNextAction();
}

stopPlayer.after(() => {
  lastAction = null;
  waitingActions.length = 0;
});

function isStillWanted({ target, tool, place, tileDistance }: PendingAction): boolean {
  if (place !== inside.place) return false;
  const hasLeftReach =
    tileDistance === 'near' && target && distanceToPlayerInScene(target) > CLICK_REACH;
  return !tileDistance || (tool === player.tool && !hasLeftReach);
}

/** Starts the next waiting action if the player is free. Runs every simulation step. */
export function runNextAction(): void {
  const [action] = waitingActions;
  if (player.act) lastStartTime = Number.NEGATIVE_INFINITY;
  if (player.act || !action) return;
  // the host accepts a guest's work on the next square only when that on the last one is done (only work on squares has
  // a `tileDistance`)
  if (action.tileDistance && lastAction?.tileDistance && isAwaitingHost()) return;
  waitingActions.shift();
  if (!isStillWanted(action)) return;
  lastAction = action;
  lastStartTime = clock();
  action.run();
}
