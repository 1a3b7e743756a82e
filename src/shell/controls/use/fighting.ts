import { hook } from '../../../engine/core/hook';
import { now as clock } from '../../../engine/core/later';
import { foeNear, LEAP } from '../../../farm/actions';
import { strokeHits } from '../../../farm/haunts/sword';
import { inside, player } from '../../../farm/player';
import { swordPress } from '../act';
import type { Use } from './spot-use';
import { atDoor } from './standing';

// The phone's one button is the sword's in a fight.

/** Seconds after a stroke in which the next haunt may come near: until then the sword stays what it was. */
const PAUSE = 0.8;
/** When he was last told to strike, in seconds since the page was opened. */
let struck = Number.NEGATIVE_INFINITY;

export const hasJustFought = () => clock() - struck < PAUSE;
export const noteStroke = () => {
  struck = clock();
};

/** Somebody is near enough for the sword. */
const inReach = () => !!foeNear(LEAP);

/**
 * It is not that of the coop beside which he fights. At his door it is only while a stroke hits: who
 * has fled there wants in.
 */
const fights = () =>
  player.tool === 'espada' &&
  !inside.indoors &&
  (hasJustFought() || (atDoor() ? strokeHits() : inReach()));

function fight() {
  noteStroke();
  swordPress();
}

/** The stroke that the button would do now. */
export const strokeHere = hook((): Use | null =>
  fights() ? { verb: 'Atacar', held: true, idle: !strokeHits(), use: fight } : null,
);
