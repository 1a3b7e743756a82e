import './orders-tab.css';
import { html, nothing, svg } from 'lit-html';
import { hook } from '../../engine/core/hook';
import { fmtN, plural } from '../../engine/core/texts';
import { ico } from '../../engine/icons/icons';
import { have } from '../../farm/bag';
import { orderLine, ordersReady, renderOrders } from '../../shell/market/market';
import {
  deliverOrder,
  type MarketOrder,
  market,
  orderName,
  orderReady,
  readyOrders,
} from './orders';

/** Beside an order's experience. */
export const ORDER_STAR = html`<svg class="order-star" viewBox="0 0 24 24" aria-hidden="true">${svg`
  <path d="M12 1.8l3.100 6.600 7.100 1-5.200 5 1.300 7.200L12 18.100l-6.300 3.500L7 14.400l-5.200-5 7.100-1Z"
    fill="#ffd84a" stroke="#4a2a12" stroke-width="1.600" stroke-linejoin="round" />`}</svg>`;

/** Cards of other rooms above the orders: the fair's contest, the friends' mission. */
export const moreOrders = hook((): unknown => nothing);

ordersReady.answer(readyOrders);

orderLine.answer(() => {
  const ready = readyOrders();
  const open = market.orders.filter(Boolean).length;
  if (!open) return 'Pedidos novos chegam amanhã';
  return ready
    ? `${plural(ready, 'pronto', 'prontos')} para entregar`
    : `${plural(open, 'pedido', 'pedidos')} dos vizinhos`;
});

const due = ({ left }: MarketOrder) =>
  left <= 1 ? 'Só hoje' : left === 2 ? 'Até amanhã' : `Mais ${left - 1} dias`;

const lower = (text: string) => text.charAt(0).toLowerCase() + text.slice(1);

const emptyRow = html`
  <article class="card order none">
    ${ico('mural')}
    <div><h3>Espaço livre</h3><p>Um pedido novo chega amanhã</p></div>
  </article>
`;

function row(o: MarketOrder | null, i: number) {
  if (!o) return emptyRow;
  const { k, n, who, why, coins, xp, gift } = o;
  const got = Math.min(have(k), n);
  const ready = orderReady(o);
  return html`
    <article class="card order ${ready ? 'ready' : ''}">
      ${ico(k)}
      <div>
        <h3><em class=${o.left <= 1 ? 'last' : ''}>${due(o)}</em> ${n} × ${orderName(k)}</h3>
        <p>${who}: ${lower(why)}</p>
        <div class="bar"><i style="width:${(100 * got) / n}%"></i><span>${got}/${n}</span></div>
      </div>
      <span class="pays">
        <b>${ico('moeda', 's')} ${fmtN(coins)}</b>
        <b>${ORDER_STAR} ${xp}</b>
        ${gift ? html`<b title="Presente">${ico(gift[0], 's')} ${gift[1]}</b>` : nothing}
      </span>
      ${
        ready
          ? html`<button class="btn" data-order=${i} @click=${() => deliverOrder({ i })}>Entregar</button>`
          : html`<small>Faltam ${n - got}</small>`
      }
    </article>
  `;
}

renderOrders.answer(
  () => html`
    ${moreOrders()} ${market.orders.map(row)}
    <p id="ordersFoot">
      ${
        market.done
          ? html`<b>${market.done}</b> ${market.done === 1 ? 'pedido entregue' : 'pedidos entregues'} ·
              pedido paga mais que vender no balcão`
          : 'Pedido paga mais que vender no balcão. Pedido vencido some no amanhecer.'
      }
    </p>
  `,
);
