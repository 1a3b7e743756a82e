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
  /** says how many more items the trader buys today */
  demandText?: string;
  demandTooltip?: string;
}

/** Returns the head of a trader's window: portrait, greeting and the player's coins. */
export function renderTraderHeader({ look, greeting, demandText, demandTooltip = '' }: Trader) {
  const portrait = portraitURL(look);
  return html`
    ${portrait ? html`<img class="trader-face" src=${portrait} alt="" />` : nothing}
    <p class="trader-says">${greeting}</p>
    <span class="coins">${ico('moeda')}${fmtN(game.coins)}</span>
    ${demandText ? html`<span class="coins" title=${demandTooltip}>${ico('mochila')}${demandText}</span>` : nothing}
  `;
}
