import { hook } from '../../../engine/core/hook';
import { nowSeconds as clock } from '../../../engine/core/timers';
import { foeNear, MAX_LEAP_DISTANCE } from '../../../farm/actions';
import { wouldStrokeHit } from '../../../farm/haunts/sword';
import { inside, player } from '../../../farm/player';
import { pressSwordButton } from '../act';
import { isAtHouseDoor } from './player-position';
import type { UseAction } from './spot-use';

// During a fight, the phone's Use button attacks.

/** Seconds after a stroke of the sword during which the button still attacks: the next enemy may be coming. */
const FIGHT_TIME = 0.8;
/** Time of the sword's last stroke, in seconds since the page was opened. */
let lastStrokeAt = Number.NEGATIVE_INFINITY;

export const hasJustFought = () => clock() - lastStrokeAt < FIGHT_TIME;
export const recordSwordStroke = () => {
  lastStrokeAt = clock();
};

/** True if an enemy is near enough for the player to leap at it with a sword stroke. */
const isFoeInReach = () => !!foeNear(MAX_LEAP_DISTANCE);

/**
 * True if the phone's Use button attacks, even if the player is also near something to use, such as a coop. At the
 * house's door, it attacks only if the stroke would hit: a player who has fled there wants to go in.
 */
const doesButtonAttack = () =>
  player.tool === 'espada' &&
  !inside.isAwayFromFarm &&
  (hasJustFought() || (isAtHouseDoor() ? wouldStrokeHit() : isFoeInReach()));

function fight() {
  recordSwordStroke();
  pressSwordButton();
}

/** Returns the attack that the phone's Use button does during a fight; otherwise null. */
export const findAttackAction = hook((): UseAction | null =>
  doesButtonAttack()
    ? { buttonLabel: 'Atacar', usesHeldItem: true, isDimmed: !wouldStrokeHit(), use: fight }
    : null,
);
