import './head.css';
import { html, nothing } from 'lit-html';
import { game } from '../../engine/core/game';
import { fmtN } from '../../engine/core/texts';
import { ico } from '../../engine/icons/icons';
import type { Look } from '../../engine/models/look';
import { portraitURL } from '../../shell/creator/portrait';

interface Trader {
  look: Partial<Look>;
  /** beside the face */
  says: string;
  /** how much is still bought, and what that means */
  takes?: string;
  title?: string;
}

/** Who trades here, with his face and words, and the player's coins: the head of his window. */
export function traderHead({ look, says, takes, title = '' }: Trader) {
  const face = portraitURL(look);
  return html`
    ${face ? html`<img class="trader-face" src=${face} alt="" />` : nothing}
    <p class="trader-says">${says}</p>
    <span class="coins">${ico('moeda')}${fmtN(game.coins)}</span>
    ${takes ? html`<span class="coins" title=${title}>${ico('mochila')}${takes}</span>` : nothing}
  `;
}
