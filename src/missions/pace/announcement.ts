import { game } from '../../engine/core/game';
import { $ } from '../../engine/core/page';
import { everySeconds, FRAME_STEPS } from '../../engine/core/steps';
import { onLeaveFarm } from '../../engine/core/timers';
import { isMessageAreaFree, isMessageShown } from '../../engine/page/messages';
import { bag } from '../../farm/bag';
import { currentDestination, showWay } from '../../farm/building/placing';
import { isNight } from '../../farm/clock';
import { deed } from '../../farm/deed';
import { toast } from '../../farm/page';
import { inside } from '../../farm/player';
import { isAnybodyTalking } from '../../places/speech/say';
import { campPendente, playerMissions } from '../../places/story/mission';
import { firstOfferDay, hasHeardOffer } from './pace';

/** Saves, in the field `a`, the day of the offer that the player was told about. */
const saveAnnouncement = deed('ritmoAviso', {}, () => {
  bag.missao.a = firstOfferDay();
});

/** Seconds between two checks whether there is an offer to announce. */
const CHECK_INTERVAL = 0.3;
/**
 * Day of the last offer that was announced on this device. The day is also saved, but a guest receives that from the
 * host too late to prevent a second announcement.
 */
let lastAnnouncedDay = -1;
onLeaveFarm(() => {
  lastAnnouncedDay = -1;
});

/** True if no other message is shown and nobody is talking, so that the player will notice a new message. */
function canMessageBeNoticed(): boolean {
  const toastBox = $('toast');
  return (
    isMessageAreaFree('saysTop') && !(toastBox && isMessageShown(toastBox)) && !isAnybodyTalking()
  );
}

/** Tells the player once that somebody has a new mission to offer, but only outdoors and by day. */
FRAME_STEPS.ritmo = everySeconds(CHECK_INTERVAL, () => {
  const offerDay = firstOfferDay();
  // no message is needed if the player hears about the offer from the giver
  if (isAnybodyTalking() && hasHeardOffer()) lastAnnouncedDay = offerDay;
  if (
    game.state !== 'playing' ||
    inside.isAwayFromFarm ||
    isNight() ||
    playerMissions.missao ||
    !canMessageBeNoticed()
  )
    return;
  // announces each offer only once: `a` is the saved day of the last one that was announced
  const offer = offerDay === bag.missao.a || offerDay === lastAnnouncedDay ? null : campPendente();
  if (!offer) return;
  lastAnnouncedDay = offerDay;
  saveAnnouncement({});
  toast(`${offer.text}. Veja o ícone no canto de cima.`);
  if (offer.destination && !offer.isDestinationSecret && !currentDestination())
    showWay(offer.destination, offer.label ?? 'Missão');
});
