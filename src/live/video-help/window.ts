import './window.css';
import { html, nothing } from 'lit-html';
import { adVer } from '../../defence/tools/ad-fix';
import { visita } from '../../social/visit/state';
import { OBRA_ICO_PLAY } from '../ads/art';
import { makeWindow } from '../windows';

/** Something that a visitor may do for a video. */
export interface HelpOffer {
  /** an icon's key */
  ico: string;
  tit: string;
  sub: string;
  /** what the video's button says, and the small line under it */
  bt: string;
  peq: string;
  ver(): void;
  /** he doesn't want to */
  nao?(): void;
}

const shown = { offer: null as HelpOffer | null };

const jan = makeWindow({
  id: 'ajJan',
  icon: () => shown.offer?.ico ?? 'racao',
  title: () => shown.offer?.tit,
  pauses: true,
  focus: 'ajVer',
  refuse: () => leave(shown.offer?.nao),
  draw: () =>
    shown.offer
      ? html`
          <p>${shown.offer.sub}</p>
          <button id="ajVer" class="btn ad-breathe" @click=${() => leave(shown.offer?.ver)}>
            ${OBRA_ICO_PLAY}<span>${shown.offer.bt}<small>${shown.offer.peq}</small></span>
          </button>
          <button id="ajNao" class="no-thanks" @click=${() => leave(shown.offer?.nao)}>Agora não</button>
        `
      : nothing,
});

function leave(to?: () => void) {
  jan.close();
  to?.();
}

/** Opens the offer, on another's farm only. */
export function ajJanAbre(offer: HelpOffer): void {
  if (jan.isOpen() || !visita.on) return;
  shown.offer = offer;
  jan.open();
}

/** Plays a video; what it brings comes only while the visitor is still with the same owner. */
export function ajVideo(tipo: string, prize: () => void): void {
  const host = visita.dono?.id;
  adVer(tipo, () => {
    if (visita.on && visita.dono?.id === host) prize();
  });
}
