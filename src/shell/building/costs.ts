import { html } from 'lit-html';
import { game } from '../../engine/core/game';
import { fmtN } from '../../engine/core/texts';
import { ico } from '../../engine/icons/icons';
import { have } from '../../farm/bag';
import { shortItemName } from '../../farm/items';

const renderChip = (
  item: string,
  text: string,
  hasEnough: boolean,
  tooltip = shortItemName(item),
) =>
  html`<span class="cost ${hasEnough ? '' : 'miss'}" title=${tooltip}>${ico(item, 's')}${text}</span>`;

/** Returns a chip for each material, and one for the coins if there are any to pay. */
export const costChips = (cost: Record<string, number>, coins = 0) => [
  ...Object.entries(cost).map(([item, count]) =>
    renderChip(item, fmtN(count), have(item) >= count),
  ),
  ...(coins > 0 ? [renderChip('moeda', fmtN(coins), game.coins >= coins, 'Moedas')] : []),
];

/**
 * Returns a chip for each material with the available and the needed amount, such as "5/20". For a building site,
 * `deliveredAmounts` contains the available amounts. Without it, the chips show what the player has.
 */
export const costProgressChips = (
  cost: Record<string, number>,
  deliveredAmounts?: Record<string, number>,
) =>
  Object.entries(cost).map(([item, count]) => {
    const available = deliveredAmounts ? (deliveredAmounts[item] ?? 0) : have(item);
    return renderChip(item, `${fmtN(available)}/${fmtN(count)}`, available >= count);
  });
