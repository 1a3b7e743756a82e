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
   * seconds that the offer lasts, shown as a shrinking bar at the card's foot. The card stays open after them, until its
   * `hide` is called
   */
  offerSeconds: number;
  onClose(): void;
}

/**
 * Creates a card over the hotbar that makes the player an offer for a short time. `id` is that of its element, and of
 * its entry in the table of messages: `lotCard` is about an overcrowded animal house, `adCard` offers a video.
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
