import './head.css';
import { html, nothing } from 'lit-html';
import { game } from '../../engine/core/game';
import { fmtN } from '../../engine/core/texts';
import { ico } from '../../engine/icons/icons';
import type { Look } from '../../engine/models/look';
import { portraitURL } from '../../shell/creator/portrait';

interface Trader {
  look: Partial<Look>;
  /** the trader's greeting, beside the portrait */
  says: string;
  /** how many items the trader still buys; `title` is its tooltip */
  takes?: string;
  title?: string;
}

/** Head of a trader's window: portrait, greeting and the player's coins. */
export function traderHead({ look, says, takes, title = '' }: Trader) {
  const face = portraitURL(look);
  return html`
    ${face ? html`<img class="trader-face" src=${face} alt="" />` : nothing}
    <p class="trader-says">${says}</p>
    <span class="coins">${ico('moeda')}${fmtN(game.coins)}</span>
    ${takes ? html`<span class="coins" title=${title}>${ico('mochila')}${takes}</span>` : nothing}
  `;
}
