import { html } from 'lit-html';
import { game } from '../../engine/core/game';
import { fmtN } from '../../engine/core/texts';
import { ico } from '../../engine/icons/icons';
import { have } from '../../farm/bag';
import { RES_LABEL, RES_NAME } from '../../farm/catalogue';
import { itemName } from '../../farm/items';

const label = (k: string) => RES_LABEL[k] ?? itemName(k);

const chip = (k: string, text: string, enough: boolean, title = label(k)) =>
  html`<span class="cost ${enough ? '' : 'miss'}" title=${title}>${ico(k, 's')}${text}</span>`;

/** One chip for each material, and for the coins if there are any to pay. */
export const costChips = (cost: Record<string, number>, coins = 0) => [
  ...Object.entries(cost).map(([k, n]) => chip(k, fmtN(n), have(k) >= n)),
  ...(coins > 0 ? [chip('moeda', fmtN(coins), game.coins >= coins, 'Moedas')] : []),
];

/** The same with what is there: "5/20"; `got` is what a site has been brought. */
export const needChips = (cost: Record<string, number>, got?: Record<string, number>) =>
  Object.entries(cost).map(([k, n]) => {
    const there = got ? (got[k] ?? 0) : have(k);
    return chip(k, `${there}/${n}`, there >= n);
  });

/** "12 madeira, 3 pedra": what the player still lacks; nothing when he has all. */
export const missingList = (cost: Record<string, number>) =>
  Object.entries(cost)
    .filter(([k, n]) => have(k) < n)
    .map(([k, n]) => `${n - have(k)} ${RES_NAME[k] ?? k}`)
    .join(', ');
