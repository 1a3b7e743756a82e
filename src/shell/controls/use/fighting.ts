import { hook } from '../../../engine/core/hook';
import { now as clock } from '../../../engine/core/later';
import { foeNear, LEAP } from '../../../farm/actions';
import { strokeHits } from '../../../farm/haunts/sword';
import { inside, player } from '../../../farm/player';
import { swordPress } from '../act';
import type { Use } from './spot-use';
import { atDoor } from './standing';

// During a fight, the phone's Use button attacks.

/** Seconds after a stroke in which the button still attacks, because the next haunt may be coming. */
const PAUSE = 0.8;
/** Time of the last stroke, in seconds since the page was opened. */
let struck = Number.NEGATIVE_INFINITY;

export const hasJustFought = () => clock() - struck < PAUSE;
export const noteStroke = () => {
  struck = clock();
};

/** True if a foe is near enough for the sword. */
const inReach = () => !!foeNear(LEAP);

/**
 * True if the button attacks instead of using what is near, such as the coop beside a fight. At the house's door, it
 * attacks only if the stroke would hit: a player who has fled there wants to go in.
 */
const fights = () =>
  player.tool === 'espada' &&
  !inside.indoors &&
  (hasJustFought() || (atDoor() ? strokeHits() : inReach()));

function fight() {
  noteStroke();
  swordPress();
}

/** Returns the attack that the button would do now, or null. */
export const strokeHere = hook((): Use | null =>
  fights() ? { verb: 'Atacar', held: true, idle: !strokeHits(), use: fight } : null,
);
