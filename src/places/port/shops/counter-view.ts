import './counter-view.css';
import { html, nothing } from 'lit-html';
import { game } from '../../../engine/core/game';
import { fmtN } from '../../../engine/core/texts';
import { ico } from '../../../engine/icons/icons';
import type { Look } from '../../../engine/models/look';
import { have } from '../../../farm/bag';
import { itemName } from '../../../farm/products';
import { card, side } from '../../../shell/board';
import { portraitURL } from '../../../shell/creator/portrait';
import { sellPrice } from '../../../shell/market/trade';

// How the panel of a shop away from the farm looks: who buys, the goods, and the one that is chosen.

interface Head {
  look: Partial<Look>;
  /** beside the face */
  says: string;
  /** how much is still bought, and what that means */
  takes: string;
  title: string;
}

export function counterHead({ look, says, takes, title }: Head) {
  const face = portraitURL(look);
  return html`
    ${face ? html`<img class="shop-face" src=${face} alt="" />` : nothing}
    <p class="shop-says">${says}</p>
    <span class="coins">${ico('moeda')}${fmtN(game.coins)}</span>
    <span class="coins" title=${title}>${ico('mochila')}${takes}</span>
  `;
}

/** A good with its price here, and how much more that is than on the farm, in percent. */
export const counterCard = (
  k: string,
  price: number,
  more: number,
  { on, press }: { on: boolean; press(): void },
) =>
  card({
    ...{ key: k, icon: k, name: itemName(k), count: have(k) || undefined, on, dim: !have(k) },
    line: html`${ico('moeda', 's')}${fmtN(price)} <em class="shop-more">+${more}%</em>`,
    press,
  });

/** The chosen good; `sell` gives what a button for n of it does. */
export function counterSide(
  k: string,
  price: number,
  takes: number,
  sell: (n: number) => () => void,
) {
  const n = have(k);
  const all = Math.min(n, takes);
  return side(
    {
      ...{ label: 'Sua venda', icon: k, name: itemName(k) },
      line: n ? `Você tem ${n}` : 'Você não tem',
      text: html`Aqui <b>${fmtN(price)}</b> cada. Na fazenda: ${fmtN(sellPrice(k))}`,
    },
    html`
      <button class="btn plain" data-n="all" ?disabled=${all < 1} @click=${sell(Math.max(1, all))}>
        Tudo · ${fmtN(all * price)}
      </button>
    `,
    html`<button class="btn go" data-n="1" ?disabled=${all < 1} @click=${sell(1)}>Vender 1</button>`,
  );
}
