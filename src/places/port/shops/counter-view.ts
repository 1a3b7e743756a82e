import './counter-view.css';
import { html } from 'lit-html';
import { fmtN } from '../../../engine/core/texts';
import { ico } from '../../../engine/icons/icons';
import { have } from '../../../farm/bag';
import { itemName } from '../../../farm/items';
import { card, itemDetails } from '../../../shell/board';
import { sellPrice } from '../../../shell/market/trade';

// Cards and details of the items in a shop away from the farm.

/** Card of an item, with its price here and by how many percent that exceeds the farm's price. */
export const counterCard = (
  item: string,
  price: number,
  extraPercent: number,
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
      <span class="shop-line"><span>${ico('moeda', 's')}${fmtN(price)}</span><em>+${extraPercent}%</em></span>
    `,
    onPress,
  });

/** Details of the selected item. `makeSellAction` returns the click handler that sells a number of them. */
export function counterSide(
  item: string,
  price: number,
  remainingDemand: number,
  makeSellAction: (count: number) => () => void,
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
      <button class="btn plain" data-n="all" ?disabled=${maxCount < 1} @click=${makeSellAction(Math.max(1, maxCount))}>
        Tudo · ${fmtN(maxCount * price)}
      </button>
    `,
    html`<button class="btn go" data-n="1" ?disabled=${maxCount < 1} @click=${makeSellAction(1)}>Vender 1</button>`,
  );
}
