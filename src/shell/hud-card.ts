import './hud-card.css';
import { html, render } from 'lit-html';
import { ico } from '../engine/icons/icons';
import { hideMessage, placeBox, showMessage } from '../engine/page/messages';

/** Content of a card over the hotbar. */
interface HudCardContent {
  ribbon: unknown;
  /** an icon's key */
  icon: string;
  title: string;
  text: unknown;
  buttons: unknown;
  /**
   * how long the offer lasts, in seconds. A bar at the card's foot shrinks in that time, but doesn't close the card:
   * the caller must call `hide`
   */
  offerSeconds: number;
  onClose(): void;
}

/**
 * Creates a card over the hotbar that makes the player an offer for a short time. `id`: `lotCard` for the card about an
 * overcrowded animal house, `adCard` for the one that offers a video.
 */
export function createHudCard(id: 'lotCard' | 'adCard') {
  const cardElement = document.createElement('div');
  cardElement.id = id;
  cardElement.className = 'hud-card at-home';
  cardElement.hidden = true;
  // presses on the card must not reach the farm behind it
  for (const eventName of ['pointerdown', 'click']) {
    cardElement.addEventListener(eventName, (e) => e.stopPropagation());
  }
  placeBox(cardElement, 'saysLow', id); // `saysLow`: the messages at the bottom of the screen
  return {
    hide: () => hideMessage(cardElement),
    show({ ribbon, icon, title, text, buttons, offerSeconds, onClose }: HudCardContent) {
      render(
        html`
          <em>${ribbon}</em>
          <span class="hc-face">${ico(icon)}</span>
          <div class="hc-says">
            <h3>${title}</h3>
            <p>${text}</p>
          </div>
          <div class="hc-do">${buttons}</div>
          <button class="cross" aria-label="Fechar" @click=${onClose}>✕</button>
          <i class="hc-time" style="--s:${offerSeconds}s"></i>
        `,
        cardElement,
      );
      showMessage(cardElement);
    },
  };
}
