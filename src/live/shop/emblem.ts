import './emblem.css';
import { html } from 'lit-html';
import { ico } from '../../engine/icons/icons';
import { lojaPilha } from './contents';
import type { ShopProductDef } from './products';

/** A product's badge: its pile of coins, or its two icons. */
export const lojaEmblema = ({ cor, pilha = 0, ic }: ShopProductDef) => html`
  <span class="lj-badge lj-${cor}">
    ${
      ic
        ? html`${ico(ic[0])}${ico(ic[1], 's')}`
        : lojaPilha(pilha).map(
            (n) => html`<i>${Array.from({ length: n }, () => ico('moeda', 's'))}</i>`,
          )
    }
  </span>
`;
