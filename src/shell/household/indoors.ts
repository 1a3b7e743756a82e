import { hook } from '../../engine/core/hook';
import { nearest } from '../../engine/core/maths';
import type { Pos } from '../../engine/core/points';
import { runLater } from '../../engine/core/timers';
import type { Spot } from '../../engine/world/spots';
import { moveCameraToPlayer } from '../../farm/doors';
import { prepareHouse } from '../../farm/interior/room';
import { toast } from '../../farm/page';
import { distanceToPlayerInScene, inside } from '../../farm/player';
import { parseSpotId } from '../../farm/use';
import { snapCamera } from '../camera';
import { act } from '../controls/act';
import { showAim, showRing } from '../controls/aim';
import {
  findSpotUnderPointer,
  type PointerPosition,
  TARGET_FINDERS,
  type Target,
} from '../controls/targets';
import { USE_ACTION_FINDERS } from '../controls/use/action-finders';
import { createSpotAction } from '../controls/use/spot-use';
import { runWhenPlayerIsFree } from '../controls/waiting-actions';
import { gameStarted } from '../home/begin';

moveCameraToPlayer.answer(snapCamera);

/**
 * Seconds after the start of a game at which the house is furnished, so that the player can enter it without waiting.
 * Doing this earlier would slow down the first frames.
 */
const PREPARE_HOUSE_DELAY = 4;
gameStarted.after(() => void runLater(PREPARE_HOUSE_DELAY, prepareHouse));

/** Distance in metres from a spot's edge within which the Use action reaches it indoors. */
const INDOOR_REACH = 1.6;

const indoorSpots = () => inside.place?.getSpots() ?? [];

function indoorSpotTarget({ id, x, z, radius, label, hint }: Spot): Target {
  const detail = typeof hint === 'function' ? hint() : hint;
  return {
    kind: 'spot',
    id,
    x,
    z,
    ringRadius: 0.8 * radius,
    // the distance is measured from the spot's edge; indoors, the player must be one metre nearer than on the farm
    extraReach: radius - 1,
    label,
    detail,
  };
}

/**
 * Returns what the player aims at indoors. Modules wrap it to add the targets of their places. `point` is on the floor;
 * `pointer` is on the screen, to find tall things by what is visible of them.
 */
export const roomTarget = hook((point: Pos, pointer?: PointerPosition): Target | null => {
  const spotUnderPointer = pointer && findSpotUnderPointer(pointer, indoorSpots());
  const spot =
    spotUnderPointer ??
    indoorSpots().find(({ x, z, radius }) => Math.hypot(x - point.x, z - point.z) < radius);
  return spot ? indoorSpotTarget(spot) : null;
});

TARGET_FINDERS.inside = (point, pointer) =>
  inside.isAwayFromFarm
    ? (roomTarget(point, pointer) ?? { kind: 'ground', x: point.x, z: point.z })
    : null;

const distanceToEdge = (s: Spot) => distanceToPlayerInScene(s) - s.radius;

/** Metres added to the distance of exits, so that a player who wants to use the bed doesn't leave the house. */
const EXIT_HANDICAP = 1.1;

/** Returns the spot that the Use action would use. */
const nearestUsableSpot = () =>
  nearest(
    indoorSpots(),
    (s) => distanceToEdge(s) + (parseSpotId(s.id).kind?.isExit ? EXIT_HANDICAP : 0),
    INDOOR_REACH,
  );

USE_ACTION_FINDERS.inside = () => {
  const spot = nearestUsableSpot();
  if (!spot) return null;
  const { buttonLabel = null } = parseSpotId(spot.id).kind ?? {};
  return {
    ...createSpotAction(spot, () => runWhenPlayerIsFree(() => act(indoorSpotTarget(spot)), spot)),
    buttonLabel,
  };
};
USE_ACTION_FINDERS.hint = () => {
  const { place } = inside;
  return place && { buttonLabel: null, use: () => toast(place.nothingNearbyText) };
};

// on touch screens, the ring marks what the Use button would use
showAim.wrap((inner) => () => {
  if (!inside.isAwayFromFarm) {
    inner();
    return;
  }
  const spot = nearestUsableSpot();
  if (spot) showRing(spot, 0.8 * spot.radius, true);
});
