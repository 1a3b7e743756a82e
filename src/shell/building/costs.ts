import { html } from 'lit-html';
import { game } from '../../engine/core/game';
import { fmtN } from '../../engine/core/texts';
import { ico } from '../../engine/icons/icons';
import { have } from '../../farm/bag';
import { materialName } from '../../farm/items';

const chip = (k: string, text: string, enough: boolean, title = materialName(k)) =>
  html`<span class="cost ${enough ? '' : 'miss'}" title=${title}>${ico(k, 's')}${text}</span>`;

/** Returns a chip for each material, and one for the coins if there are any to pay. */
export const costChips = (cost: Record<string, number>, coins = 0) => [
  ...Object.entries(cost).map(([k, n]) => chip(k, fmtN(n), have(k) >= n)),
  ...(coins > 0 ? [chip('moeda', fmtN(coins), game.coins >= coins, 'Moedas')] : []),
];

/** The same with the available amount, such as "5/20". `got` is what has been delivered to a site. */
export const needChips = (cost: Record<string, number>, got?: Record<string, number>) =>
  Object.entries(cost).map(([k, n]) => {
    const there = got ? (got[k] ?? 0) : have(k);
    return chip(k, `${fmtN(there)}/${fmtN(n)}`, there >= n);
  });
