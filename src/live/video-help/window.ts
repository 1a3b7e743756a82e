import './window.css';
import { html, nothing } from 'lit-html';
import { adVer } from '../../defence/tools/ad-fix';
import { visita } from '../../social/visit/state';
import { OBRA_ICO_PLAY } from '../ads/art';
import { makeWindow } from '../windows';

/** Content of the window that offers a visitor a reward for a video, such as feed for the animals of the farm. */
export interface HelpOffer {
  /** key of the icon */
  icon: string;
  title: string;
  text: string;
  /** text of the button that plays the video */
  buttonText: string;
  /** small text below `buttonText` */
  buttonHint: string;
  onAccept(): void;
  /** called if the visitor declines */
  onDecline?(): void;
}

/** What `helpWindow` offers the visitor at present. */
const currentHelp = { offer: null as HelpOffer | null };

const helpWindow = makeWindow({
  id: 'ajJan',
  icon: () => currentHelp.offer?.icon ?? 'racao',
  title: () => currentHelp.offer?.title,
  pausesGame: true,
  focusId: 'ajVer', // the button that plays the video
  onDismiss: () => closeThen(currentHelp.offer?.onDecline),
  draw: () =>
    currentHelp.offer
      ? html`
          <p>${currentHelp.offer.text}</p>
          <button id="ajVer" class="btn ad-breathe" @click=${() => closeThen(currentHelp.offer?.onAccept)}>
            ${OBRA_ICO_PLAY}<span>${currentHelp.offer.buttonText}<small>${currentHelp.offer.buttonHint}</small></span>
          </button>
          <button id="ajNao" class="no-thanks" @click=${() => closeThen(currentHelp.offer?.onDecline)}>Agora não</button>
        `
      : nothing,
});

function closeThen(action?: () => void) {
  helpWindow.close();
  action?.();
}

/** Opens a window with the offer. Does nothing on the player's own farm. */
export function ajJanAbre(offer: HelpOffer): void {
  if (helpWindow.isOpen() || !visita.on) return;
  currentHelp.offer = offer;
  helpWindow.open();
}

/** Plays a video. Gives the reward only if the player is still visiting the same farm when the video ends. */
export function playHelpVideo(kind: string, giveReward: () => void): void {
  const ownerId = visita.owner?.id;
  adVer(kind, () => {
    if (visita.on && visita.owner?.id === ownerId) giveReward();
  });
}
