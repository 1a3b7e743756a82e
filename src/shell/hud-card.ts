import './hud-card.css';
import { html, render } from 'lit-html';
import { ico } from '../engine/icons/icons';
import { hush, speak, stand } from '../engine/page/says';

/** What stands on a card over the tools. */
interface Card {
  ribbon: unknown;
  /** an icon's key */
  icon: string;
  title: string;
  text: unknown;
  buttons: unknown;
  /** for so many seconds it stays, if nobody presses it; its foot shows them */
  seconds: number;
  close(): void;
}

/** A card that offers something over the tools, and goes by itself. Its place has the card's name. */
export function hudCard(name: 'lotCard' | 'adCard') {
  const box = document.createElement('div');
  box.id = name;
  box.className = 'hud-card at-home';
  box.hidden = true;
  // what one presses on the card isn't meant for the farm behind it
  for (const press of ['pointerdown', 'click']) {
    box.addEventListener(press, (e) => e.stopPropagation());
  }
  stand(box, 'saysLow', name);
  return {
    hide: () => hush(box),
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
      speak(box);
    },
  };
}
