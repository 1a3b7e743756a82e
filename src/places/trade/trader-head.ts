import './trader-head.css';
import { html, nothing } from 'lit-html';
import { game } from '../../engine/core/game';
import { fmtN } from '../../engine/core/texts';
import { ico } from '../../engine/icons/icons';
import type { Look } from '../../engine/models/look';
import { portraitURL } from '../../shell/creator/portrait';

interface Trader {
  look: Partial<Look>;
  /** the trader's greeting, beside the portrait */
  greeting: string;
  /** number of items that the trader still buys */
  itemsLeft?: string;
  itemsLeftTooltip?: string;
}

/** Returns the head of a trader's window: portrait, greeting and the player's coins. */
export function traderHead({ look, greeting, itemsLeft, itemsLeftTooltip = '' }: Trader) {
  const portrait = portraitURL(look);
  return html`
    ${portrait ? html`<img class="trader-face" src=${portrait} alt="" />` : nothing}
    <p class="trader-says">${greeting}</p>
    <span class="coins">${ico('moeda')}${fmtN(game.coins)}</span>
    ${itemsLeft ? html`<span class="coins" title=${itemsLeftTooltip}>${ico('mochila')}${itemsLeft}</span>` : nothing}
  `;
}
