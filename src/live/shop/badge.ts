import './badge.css';
import { html } from 'lit-html';
import { ico } from '../../engine/icons/icons';
import { lojaPilha } from './contents';
import type { ShopProductDef } from './products';

/** Renders a product's badge: its pile of coins, or its two icons. */
export const lojaEmblema = ({ badgeColor, pileSize = 0, badgeIcons }: ShopProductDef) => html`
  <span class="lj-badge lj-${badgeColor}">
    ${
      badgeIcons
        ? html`${ico(badgeIcons[0])}${ico(badgeIcons[1], 's')}`
        : lojaPilha(pileSize).map(
            (coinCount) =>
              html`<i>${Array.from({ length: coinCount }, () => ico('moeda', 's'))}</i>`,
          )
    }
  </span>
`;
