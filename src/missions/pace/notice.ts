import { game } from '../../engine/core/game';
import { whenLeaving } from '../../engine/core/later';
import { STEPS } from '../../engine/core/steps';
import { bag } from '../../farm/bag';
import { showWay, wayOn } from '../../farm/building/placing';
import { isNight } from '../../farm/clock';
import { deed } from '../../farm/deed';
import { toast } from '../../farm/page';
import { inside } from '../../farm/player';
import { campPendente, story } from '../../places/story/mission';
import { ritmoLivre } from './pace';

/** Keeps that the player was told of the offer that is due. */
const told = deed('ritmoAviso', {}, () => {
  bag.missao.a = ritmoLivre();
});

/** Seconds between two looks. */
const EVERY = 0.3;
const next = {
  look: 0,
  /** the last offer that this device has told of: a guest's word to the host takes a while */
  told: -1,
};
whenLeaving(() => {
  next.told = -1;
});

/** Once for each rest that is over, in the daylight of the farm: somebody has a mission to offer. */
STEPS.ritmo = (dt) => {
  next.look -= dt;
  if (next.look > 0) return;
  next.look = EVERY;
  if (game.state !== 'playing' || inside.indoors || isNight() || story.missao) return;
  const free = ritmoLivre();
  const offer = free === bag.missao.a || free === next.told ? null : campPendente();
  if (!offer) return;
  next.told = free;
  told({});
  toast(`${offer.text}. Veja o ícone no canto de cima.`);
  if (offer.to && !offer.secret && !wayOn()) showWay(offer.to, offer.label ?? 'Missão');
};
