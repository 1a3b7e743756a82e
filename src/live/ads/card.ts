import './card.css';
import { html } from 'lit-html';
import { adExiste, adVer } from '../../defence/tools/ad-fix';
import { game } from '../../engine/core/game';
import { setFields } from '../../engine/core/set';
import { nowSeconds, onLeaveFarm } from '../../engine/core/timers';
import { isMessageAreaFree } from '../../engine/page/messages';
import { sfx } from '../../engine/sound/sfx';
import { actingGuest } from '../../farm/deed';
import { createHudCard } from '../../shell/hud-card';
import { GIFT_ICON, OBRA_ICO_PLAY } from './art';
import { AD_CD, type AdOffer, ANUNCIO } from './state';

/** Maximum number of offer cards in an hour. */
const AD_HORA = 6;
/** Seconds for which a card is shown. */
const AD_CARTAO_S = 12;
/** Minimum interval between two cards of the same kind, in seconds, for kinds that `AD_CD` doesn't list. */
const DEFAULT_OFFER_INTERVAL = 120;

const offerCard = createHudCard('adCard');

isMessageAreaFree.wrap(
  (inner) => (messageArea, newMessageBox) => !ANUNCIO.video && inner(messageArea, newMessageBox),
);

/**
 * Offers a video, on a card above the hotbar. Returns false if no card can be shown now, for example because another
 * message is in the way, or because there were too many offers.
 */
export function adOferta(offer: AdOffer): boolean {
  // while the host runs a guest's action, the offer is shown on the guest's own device
  if (actingGuest() !== undefined) return false;
  if (!adExiste() || ANUNCIO.offer || !(offer.isUrgent || isMessageAreaFree('saysLow')))
    return false;
  const now = nowSeconds();
  const lastOfferTime = ANUNCIO.lastOfferTimes[offer.kind];
  if (
    lastOfferTime !== undefined &&
    now - lastOfferTime < (AD_CD[offer.kind] || DEFAULT_OFFER_INTERVAL)
  )
    return false;
  ANUNCIO.recentOfferTimes = ANUNCIO.recentOfferTimes.filter((time) => now - time <= 3600);
  if (ANUNCIO.recentOfferTimes.length >= AD_HORA) return false;
  ANUNCIO.lastOfferTimes[offer.kind] = now;
  ANUNCIO.recentOfferTimes.push(now);
  const { cardSeconds = AD_CARTAO_S } = offer;
  setFields(ANUNCIO, { offer, offerEndsAt: now + cardSeconds });
  showCard(offer, cardSeconds);
  return true;
}

function showCard({ icon, title, text }: AdOffer, offerSeconds: number) {
  const buttons = html`
    <button id="adVerBtn" class="btn ad-breathe" @click=${acceptOffer}>${OBRA_ICO_PLAY}Ver anúncio</button>
  `;
  const ribbon = html`${GIFT_ICON}Prêmio grátis`;
  offerCard.show({ ribbon, icon, title, text, buttons, offerSeconds, onClose: adFecha });
  sfx.pickup();
}

function acceptOffer() {
  const offer = ANUNCIO.offer;
  adFecha();
  if (offer) adVer(offer.kind, offer.giveReward);
}

/** Closes the offer card. */
export function adFecha(): void {
  if (!ANUNCIO.offer) return;
  ANUNCIO.offer = null;
  offerCard.hide();
}
onLeaveFarm(adFecha);

/** Closes the offer card when its time is over, or when a panel or window opens. */
export function updateOfferCard(): void {
  if (ANUNCIO.offer && (game.state !== 'playing' || nowSeconds() > ANUNCIO.offerEndsAt)) adFecha();
}
