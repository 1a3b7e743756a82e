import './hud-card.css';
import { html, render } from 'lit-html';
import { ico } from '../engine/icons/icons';
import { hideMessage, placeBox, showMessage } from '../engine/page/says';

/** Content of a card over the hotbar. */
interface Card {
  ribbon: unknown;
  /** an icon's key */
  icon: string;
  title: string;
  text: unknown;
  buttons: unknown;
  /** seconds until the card closes if nobody presses it, shown at its foot; the caller closes it */
  seconds: number;
  close(): void;
}

/**
 * Creates a card that offers something over the hotbar for a while. `name` is its element's id, and its place among the
 * messages.
 */
export function hudCard(name: 'lotCard' | 'adCard') {
  const box = document.createElement('div');
  box.id = name;
  box.className = 'hud-card at-home';
  box.hidden = true;
  // presses on the card must not reach the farm behind it
  for (const press of ['pointerdown', 'click']) {
    box.addEventListener(press, (e) => e.stopPropagation());
  }
  placeBox(box, 'saysLow', name);
  return {
    hide: () => hideMessage(box),
    show({ ribbon, icon, title, text, buttons, seconds, close }: Card) {
      render(
        html`
          <em>${ribbon}</em>
          <span class="hc-face">${ico(icon)}</span>
          <div class="hc-says">
            <h3>${title}</h3>
            <p>${text}</p>
          </div>
          <div class="hc-do">${buttons}</div>
          <button class="cross" aria-label="Fechar" @click=${close}>✕</button>
          <i class="hc-time" style="--s:${seconds}s"></i>
        `,
        box,
      );
      showMessage(box);
    },
  };
}
