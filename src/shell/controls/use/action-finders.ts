import { game } from '../../../engine/core/game';
import { hook } from '../../../engine/core/hook';
import { setFields } from '../../../engine/core/set';
import { nowSeconds } from '../../../engine/core/timers';
import { parseSpotId } from '../../../farm/use';
import { createTileAction, findMarkAction } from './bed';
import { findAttackAction } from './fighting';
import { findNearestAction } from './nearest';
import type { UseAction } from './spot-use';
import { findRockAction, findTreeAction } from './tool-actions';

// The Use action is what the E key and the phone's Use button do. For a spot, `SPOT_KINDS` (`farm/use.ts`) says what
// happens. Everything else that can be used has an entry in `USE_ACTION_FINDERS`.

const findNothingYet = (): UseAction | null => null;

/**
 * Functions that look for something to use, in order of priority. Each returns what it would do here, or null. The
 * module that knows the thing fills in its entry: `USE_ACTION_FINDERS.fishing = () => …`.
 */
export const USE_ACTION_FINDERS = {
  fishing: findNothingYet,
  /** a vein in the mine or the valley, for the pickaxe */
  vein: findNothingYet,
  /** a tree in the valley, for the axe */
  valleyTree: findNothingYet,
  /** things in the house, a mine or the valley */
  inside: findNothingYet,
  /** fishing in the valley, if the held tool has nothing to do there */
  shore: findNothingYet,
  /** away from the farm: a message that nothing is near. The search ends here and skips the farm's things below. */
  hint: findNothingYet,
  /** a burning piece of fence, for the watering can */
  fire: findNothingYet,
  /** a damaged piece of fence beside the player */
  mending: findNothingYet,
  /** the nearest spot, or animal with something to collect */
  near: findNearestAction,
  fence: findNothingYet,
  carcass: findNothingYet,
  tree: findTreeAction,
  rock: findRockAction,
  /** the spot whose mark on the ground the player stands on, if the held item is useless on the field */
  mark: findMarkAction,
  /** the square of the field ahead; there always is one, so this entry must be last */
  bed: createTileAction,
};

/** Returns the first action that is found, or null. */
export function findFirstAction(
  actionFinders: readonly (() => UseAction | null)[],
): UseAction | null {
  for (const findAction of actionFinders) {
    const action = findAction();
    if (action) return action;
  }
  return null;
}

/** Returns what the Use action would do here. */
export const findUseAction = hook((): UseAction | null =>
  findFirstAction(Object.values(USE_ACTION_FINDERS)),
);

/** Runs the Use action. */
export const interactNear = hook((): void => findUseAction()?.use());

/** Seconds after a press of Use in which another one does nothing if it would do something else. */
const DOUBLE_PRESS_TIME = 0.5;
/** The same in game time, for a second press that a slow phone only handles once it has shown the new place: two frames. */
const DOUBLE_PRESS_GAME_TIME = 0.11;
/** The last press that did something. */
const lastPress = { label: '', time: Number.NEGATIVE_INFINITY, gameTime: Number.NEGATIVE_INFINITY };

/** Remembers a press that did something, and the label of what it did. */
export const recordUse = (label: string) =>
  setFields(lastPress, { label, time: nowSeconds(), gameTime: game.time });

/** True if the next press may be the second one of a double press. */
export const isSoonAfterUse = (): boolean =>
  nowSeconds() - lastPress.time < DOUBLE_PRESS_TIME || // game time lags on slow phones: calm presses would do nothing
  game.time - lastPress.gameTime < DOUBLE_PRESS_GAME_TIME;

/** True for work on the farm, such as taking an egg or filling a trough, unlike doors, gates and panels. */
function isFarmWork({ buttonLabel, usesHeldItem, aimedTile, spotId }: UseAction): boolean {
  if (usesHeldItem || aimedTile) return true;
  if (!spotId) return buttonLabel === 'Pegar'; // from an animal
  const { kind } = parseSpotId(spotId);
  return !!kind?.changesFarm && buttonLabel === kind.buttonLabel; // a full trough opens a panel: its label differs
}

/**
 * Handles a press of the E key or the phone's Use button. Players often press twice: if the first press has changed what
 * Use does, the second one does nothing. Otherwise it would, for example, lead back through the door. Work on the farm
 * always counts, such as feeding the hens right after taking the last egg, and so does the first press at a door after
 * presses in vain on the way there.
 */
export function pressUse(): void {
  const action = findUseAction();
  const { buttonLabel, isDimmed } = action ?? {};
  if (isSoonAfterUse() && buttonLabel !== lastPress.label && !(action && isFarmWork(action)))
    return;
  if (buttonLabel && !isDimmed) recordUse(buttonLabel);
  interactNear();
}

/** Returns what the phone's Use button would do: the Use action, or an attack during a fight. */
export const findButtonAction = (): UseAction | null => findAttackAction() ?? findUseAction();

/** Returns the label of the phone's Use button, or null if its action has none. Such an action can still be run. */
export const nearVerb = (): string | null => findButtonAction()?.buttonLabel ?? null;
