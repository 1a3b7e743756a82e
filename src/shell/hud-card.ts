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
  /** seconds until the card closes by itself, shown as a bar at its foot. The caller must close it then. */
  seconds: number;
  onClose(): void;
}

/**
 * Creates a card that offers something over the hotbar for a while. `name` is its element's id, and its place among the
 * messages.
 */
export function createHudCard(name: 'lotCard' | 'adCard') {
  const cardElement = document.createElement('div');
  cardElement.id = name;
  cardElement.className = 'hud-card at-home';
  cardElement.hidden = true;
  // presses on the card must not reach the farm behind it
  for (const eventName of ['pointerdown', 'click']) {
    cardElement.addEventListener(eventName, (e) => e.stopPropagation());
  }
  placeBox(cardElement, 'saysLow', name);
  return {
    hide: () => hideMessage(cardElement),
    show({ ribbon, icon, title, text, buttons, seconds, onClose }: HudCardContent) {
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
          <i class="hc-time" style="--s:${seconds}s"></i>
        `,
        cardElement,
      );
      showMessage(cardElement);
    },
  };
}
