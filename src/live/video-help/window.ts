import './window.css';
import { html, nothing } from 'lit-html';
import { adVer } from '../../defence/tools/ad-fix';
import { visita } from '../../social/visit/state';
import { OBRA_ICO_PLAY } from '../ads/art';
import { makeWindow } from '../windows';

/** Help that a visitor can give by watching a video. */
export interface HelpOffer {
  /** key of the icon */
  ico: string;
  tit: string;
  sub: string;
  /** text of the button that plays the video */
  bt: string;
  /** small text below it */
  peq: string;
  ver(): void;
  /** called if the visitor declines */
  nao?(): void;
}

const shown = { offer: null as HelpOffer | null };

const jan = makeWindow({
  id: 'ajJan',
  icon: () => shown.offer?.ico ?? 'racao',
  title: () => shown.offer?.tit,
  pauses: true,
  focus: 'ajVer',
  refuse: () => closeThen(shown.offer?.nao),
  draw: () =>
    shown.offer
      ? html`
          <p>${shown.offer.sub}</p>
          <button id="ajVer" class="btn ad-breathe" @click=${() => closeThen(shown.offer?.ver)}>
            ${OBRA_ICO_PLAY}<span>${shown.offer.bt}<small>${shown.offer.peq}</small></span>
          </button>
          <button id="ajNao" class="no-thanks" @click=${() => closeThen(shown.offer?.nao)}>Agora não</button>
        `
      : nothing,
});

function closeThen(to?: () => void) {
  jan.close();
  to?.();
}

/** Opens the offer. Does nothing on the player's own farm. */
export function ajJanAbre(offer: HelpOffer): void {
  if (jan.isOpen() || !visita.on) return;
  shown.offer = offer;
  jan.open();
}

/** Plays a video. The reward is given only if the player still visits the same owner. */
export function ajVideo(tipo: string, prize: () => void): void {
  const host = visita.dono?.id;
  adVer(tipo, () => {
    if (visita.on && visita.dono?.id === host) prize();
  });
}
