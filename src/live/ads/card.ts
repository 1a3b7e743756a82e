import './card.css';
import { html, render } from 'lit-html';
import { lotLivre, lotShows } from '../../breeding/crowded/card';
import { adExiste, adVer } from '../../defence/tools/ad-fix';
import { game } from '../../engine/core/game';
import { hook } from '../../engine/core/hook';
import { now, whenLeaving } from '../../engine/core/later';
import { $ } from '../../engine/core/page';
import { ico } from '../../engine/icons/icons';
import { sfx } from '../../engine/sound/sfx';
import { doer } from '../../farm/deed';
import { aboveHotbar } from '../../shell/above-hotbar';
import { livre, sossego } from '../windows';
import { GIFT, OBRA_ICO_PLAY } from './art';
import { AD_CD, type AdOffer, ANUNCIO, adOcupado } from './state';

/** The most cards in an hour, the seconds for which one stays, and those between two of a kind without a row. */
const AD_HORA = 6;
const AD_CARTAO_S = 12;
const USUAL = 120;
/** Milliseconds in which it goes away. */
const LEAVES = 220;

const box = document.createElement('div');
box.id = 'adCard';
box.hidden = true;
// what one presses on the card isn't meant for the farm behind it
for (const name of ['pointerdown', 'click']) {
  box.addEventListener(name, (e) => e.stopPropagation());
}

/** An offer may pop up now. */
export const adLivre = hook((): boolean => sossego() && !adOcupado() && !lotShows());

// one card at a time, and no window over it
lotLivre.wrap((inner) => () => !ANUNCIO.of && !adOcupado() && inner());
livre.wrap((inner) => () => !ANUNCIO.of && !adOcupado() && inner());

/** Shows an offer over the hotbar, if it isn't the wrong moment and there weren't too many. */
export function adOferta(offer: AdOffer): boolean {
  if (doer() !== undefined) return false; // what befalls a guest is his own matter
  if (!adExiste() || ANUNCIO.of || !(offer.livre ?? adLivre)()) return false;
  const t = now();
  const last = ANUNCIO.cd[offer.tipo];
  if (last !== undefined && t - last < (AD_CD[offer.tipo] || USUAL)) return false;
  ANUNCIO.hist = ANUNCIO.hist.filter((one) => t - one <= 3600);
  if (ANUNCIO.hist.length >= AD_HORA) return false;
  ANUNCIO.cd[offer.tipo] = t;
  ANUNCIO.hist.push(t);
  Object.assign(ANUNCIO, { of: offer, fim: t + AD_CARTAO_S });
  show(offer);
  return true;
}

function show({ ico: icon, tit, sub }: AdOffer) {
  if (!box.isConnected) $('hud')?.append(box);
  render(
    html`
      <em>${GIFT}Prêmio grátis</em>
      <span class="ad-face">${ico(icon)}</span>
      <div class="ad-says">
        <h3>${tit}</h3>
        <p>${sub}</p>
      </div>
      <button id="adVerBtn" class="btn ad-breathe" @click=${take}>${OBRA_ICO_PLAY}Ver anúncio</button>
      <button class="cross" aria-label="Fechar" @click=${adFecha}>✕</button>
      <i class="ad-time" style="--s:${AD_CARTAO_S}s"></i>
    `,
    box,
  );
  box.hidden = false;
  box.classList.add('on');
  for (const run of box.querySelector('.ad-time')?.getAnimations() ?? []) {
    run.cancel();
    run.play();
  }
  aboveHotbar(box, 10);
  sfx.pickup();
}

function take() {
  const offer = ANUNCIO.of;
  adFecha();
  if (offer) adVer(offer.tipo, offer.premio);
}

export function adFecha(): void {
  if (!ANUNCIO.of) return;
  ANUNCIO.of = null;
  box.classList.remove('on');
  setTimeout(() => {
    if (!ANUNCIO.of) box.hidden = true;
  }, LEAVES);
}
whenLeaving(adFecha);

/** Keeps the card in its place, for as long as it may stay. */
export function cardFrame(): void {
  if (!ANUNCIO.of) return;
  if (game.state !== 'playing' || now() > ANUNCIO.fim) adFecha();
  else aboveHotbar(box, 10);
}
