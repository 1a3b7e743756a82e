import { game } from '../../engine/core/game';
import { whenLeaving } from '../../engine/core/later';
import { $ } from '../../engine/core/page';
import { every, STEPS } from '../../engine/core/steps';
import { placeFree, speaks } from '../../engine/page/says';
import { bag } from '../../farm/bag';
import { showWay, wayOn } from '../../farm/building/placing';
import { isNight } from '../../farm/clock';
import { deed } from '../../farm/deed';
import { toast } from '../../farm/page';
import { inside } from '../../farm/player';
import { inTalk } from '../../places/speech/say';
import { campPendente, story } from '../../places/story/mission';
import { isTold, ritmoLivre } from './pace';

/** Saves that the player was told about the offer. */
const told = deed('ritmoAviso', {}, () => {
  bag.missao.a = ritmoLivre();
});

/** Seconds between two checks. */
const EVERY = 0.3;
/** Day of the last offer that this device has announced. A guest needs it until the host has saved the same. */
let last = -1;
whenLeaving(() => {
  last = -1;
});

/** True if nothing else is shown or said: of two messages at the same time, neither is read. */
function heard(): boolean {
  const line = $('toast');
  return placeFree('saysTop') && !(line && speaks(line)) && !inTalk();
}

/** Tells the player once after each rest that somebody has a mission to offer, outdoors and by day. */
STEPS.ritmo = every(EVERY, () => {
  const free = ritmoLivre();
  if (inTalk() && isTold()) last = free; // the player hears about the offer from the giver
  if (game.state !== 'playing' || inside.indoors || isNight() || story.missao || !heard()) return;
  const offer = free === bag.missao.a || free === last ? null : campPendente();
  if (!offer) return;
  last = free;
  told({});
  toast(`${offer.text}. Veja o ícone no canto de cima.`);
  if (offer.to && !offer.secret && !wayOn()) showWay(offer.to, offer.label ?? 'Missão');
});
STEPS.ritmo.visit = 'home';
