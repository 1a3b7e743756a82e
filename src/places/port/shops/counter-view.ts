import './counter-view.css';
import { html } from 'lit-html';
import { fmtN } from '../../../engine/core/texts';
import { ico } from '../../../engine/icons/icons';
import { have } from '../../../farm/bag';
import { itemName } from '../../../farm/items';
import { card, itemDetails } from '../../../shell/board';
import { sellPrice } from '../../../shell/market/trade';

// Cards and details of the items in a shop away from the farm.

/**
 * Renders an item's card in a shop. `extraPricePercent`: by how many percent the shop pays more than the farm's market.
 */
export const shopItemCard = (
  item: string,
  price: number,
  extraPricePercent: number,
  { isSelected, onPress }: { isSelected: boolean; onPress(): void },
) =>
  card({
    key: item,
    icon: item,
    name: itemName(item),
    count: have(item) ? fmtN(have(item)) : undefined,
    isSelected,
    isDimmed: !have(item),
    subtitle: html`
      <span class="shop-line"><span>${ico('moeda', 's')}${fmtN(price)}</span><em>+${extraPricePercent}%</em></span>
    `,
    onPress,
  });

/** Renders the selected item's details and its sell buttons. `makeSellAction` returns a button's click handler. */
export function shopItemDetails(
  item: string,
  price: number,
  remainingDemand: number,
  sell: (count: number) => void,
) {
  const ownedCount = have(item);
  const maxCount = Math.min(ownedCount, remainingDemand);
  return itemDetails(
    {
      label: 'Sua venda',
      icon: item,
      name: itemName(item),
      subtitle: ownedCount ? `Você tem ${fmtN(ownedCount)}` : 'Você não tem',
      description: html`Aqui <b>${fmtN(price)}</b> cada. Na fazenda: ${fmtN(sellPrice(item))}`,
    },
    html`
      <button class="btn plain" data-n="all" ?disabled=${maxCount < 1} @click=${() => sell(Math.max(1, maxCount))}>
        Tudo · ${fmtN(maxCount * price)}
      </button>
    `,
    html`<button class="btn go" data-n="1" ?disabled=${maxCount < 1} @click=${() => sell(1)}>Vender 1</button>`,
  );
}
