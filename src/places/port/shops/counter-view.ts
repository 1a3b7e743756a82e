import './counter-view.css';
import { html } from 'lit-html';
import { fmtN } from '../../../engine/core/texts';
import { ico } from '../../../engine/icons/icons';
import { have } from '../../../farm/bag';
import { itemName } from '../../../farm/items';
import { card, side } from '../../../shell/board';
import { sellPrice } from '../../../shell/market/trade';

// Cards and details of the items in a shop away from the farm.

/** Card of an item: its price here, and by how many percent that exceeds the farm's. */
export const counterCard = (
  item: string,
  price: number,
  more: number,
  { on, press }: { on: boolean; press(): void },
) =>
  card({
    key: item,
    icon: item,
    name: itemName(item),
    count: have(item) ? fmtN(have(item)) : undefined,
    on,
    dim: !have(item),
    line: html`
      <span class="shop-line"><span>${ico('moeda', 's')}${fmtN(price)}</span><em>+${more}%</em></span>
    `,
    press,
  });

/** Details of the selected item; `sell(n)` returns the click handler that sells n of it. */
export function counterSide(
  item: string,
  price: number,
  takes: number,
  sell: (n: number) => () => void,
) {
  const n = have(item);
  const all = Math.min(n, takes);
  return side(
    {
      label: 'Sua venda',
      icon: item,
      name: itemName(item),
      line: n ? `Você tem ${fmtN(n)}` : 'Você não tem',
      text: html`Aqui <b>${fmtN(price)}</b> cada. Na fazenda: ${fmtN(sellPrice(item))}`,
    },
    html`
      <button class="btn plain" data-n="all" ?disabled=${all < 1} @click=${sell(Math.max(1, all))}>
        Tudo · ${fmtN(all * price)}
      </button>
    `,
    html`<button class="btn go" data-n="1" ?disabled=${all < 1} @click=${sell(1)}>Vender 1</button>`,
  );
}
