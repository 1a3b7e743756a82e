import './card.css';
import { html } from 'lit-html';
import { adExiste, adVer } from '../../defence/tools/ad-fix';
import { game } from '../../engine/core/game';
import { nowSeconds, onLeaveFarm } from '../../engine/core/later';
import { set } from '../../engine/core/set';
import { isAreaFree } from '../../engine/page/says';
import { sfx } from '../../engine/sound/sfx';
import { actingGuest } from '../../farm/deed';
import { hudCard } from '../../shell/hud-card';
import { GIFT_ICON, OBRA_ICO_PLAY } from './art';
import { AD_CD, type AdOffer, ANUNCIO, adOcupado } from './state';

/** Maximum number of offer cards in an hour. */
const AD_HORA = 6;
/** Seconds for which a card is shown. */
const AD_CARTAO_S = 12;
/** Seconds between two cards of a kind that `AD_CD` doesn't list. */
const DEFAULT_INTERVAL = 120;

const card = hudCard('adCard');

isAreaFree.wrap((inner) => (place, me) => !adOcupado() && inner(place, me));

/** Shows an offer above the hotbar. False if this isn't the right moment, or if there were too many offers. */
export function adOferta(offer: AdOffer): boolean {
  if (actingGuest() !== undefined) return false; // the host acts for a guest, who gets offers on their own device
  if (!adExiste() || ANUNCIO.of || !(offer.urgent || isAreaFree('saysLow'))) return false;
  const t = nowSeconds();
  const last = ANUNCIO.cd[offer.tipo];
  if (last !== undefined && t - last < (AD_CD[offer.tipo] || DEFAULT_INTERVAL)) return false;
  ANUNCIO.hist = ANUNCIO.hist.filter((one) => t - one <= 3600);
  if (ANUNCIO.hist.length >= AD_HORA) return false;
  ANUNCIO.cd[offer.tipo] = t;
  ANUNCIO.hist.push(t);
  const { seconds = AD_CARTAO_S } = offer;
  set(ANUNCIO, { of: offer, fim: t + seconds });
  show(offer, seconds);
  return true;
}

function show({ ico: icon, tit: title, sub: text }: AdOffer, seconds: number) {
  const buttons = html`
    <button id="adVerBtn" class="btn ad-breathe" @click=${acceptOffer}>${OBRA_ICO_PLAY}Ver anúncio</button>
  `;
  const ribbon = html`${GIFT_ICON}Prêmio grátis`;
  card.show({ ribbon, icon, title, text, buttons, seconds, close: adFecha });
  sfx.pickup();
}

function acceptOffer() {
  const offer = ANUNCIO.of;
  adFecha();
  if (offer) adVer(offer.tipo, offer.premio);
}

export function adFecha(): void {
  if (!ANUNCIO.of) return;
  ANUNCIO.of = null;
  card.hide();
}
onLeaveFarm(adFecha);

/** Closes the card when its time is over or anything else opens. */
export function updateCard(): void {
  if (ANUNCIO.of && (game.state !== 'playing' || nowSeconds() > ANUNCIO.fim)) adFecha();
}
