import { html, nothing } from 'lit-html';
import { hook } from '../../engine/core/hook';
import { capitalize, falta, fmtN, lowerFirst, plural } from '../../engine/core/texts';
import { ico } from '../../engine/icons/icons';
import { have } from '../../farm/bag';
import { itemName } from '../../farm/items';
import { ordersSummary, renderOrders } from '../../shell/market/market';
import { renderGoal } from '../goal-row';
import {
  deliverOrder,
  type MarketOrder,
  market,
  orderCoins,
  orderReady,
  readyOrders,
} from './orders';

/** Cards that other modules add above the orders: the fair's contest, the friends' mission. */
export const extraOrderCards = hook((): unknown => nothing);

ordersSummary.answer(() => {
  const readyCount = readyOrders();
  const openCount = market.orders.filter(Boolean).length;
  if (!openCount) return 'Pedidos novos chegam amanhã';
  return readyCount
    ? `${plural(readyCount, 'pronto', 'prontos')} para entregar`
    : `${plural(openCount, 'pedido', 'pedidos')} dos vizinhos`;
});

const deadlineText = ({ left }: MarketOrder) =>
  left <= 1 ? 'Só hoje' : left === 2 ? 'Até amanhã' : `Mais ${left - 1} dias`;

const emptyRow = html`
  <article class="card goal none">
    ${ico('mural')}
    <div><h3>Espaço livre</h3><p>Um pedido novo chega amanhã</p></div>
  </article>
`;

function renderOrder(order: MarketOrder | null, i: number) {
  if (!order) return emptyRow;
  const { k: item, n: wantedCount, who, why, xp, gift, left } = order;
  const availableCount = Math.min(have(item), wantedCount);
  const buttonOrNote = orderReady(order)
    ? html`<button class="btn" data-order=${i} @click=${() => deliverOrder({ i })}>Entregar</button>`
    : html`<small>${capitalize(falta(fmtN(wantedCount - availableCount)))}</small>`;
  return renderGoal({
    icon: item,
    tag: deadlineText(order),
    isUrgent: left <= 1,
    title: `${wantedCount} × ${itemName(item)}`,
    text: `${who}: ${lowerFirst(why)}`,
    progress: availableCount,
    goal: wantedCount,
    coins: orderCoins(order),
    xp,
    gift,
    buttonOrNote,
  });
}

renderOrders.answer(
  () => html`
    ${extraOrderCards()} ${market.orders.map(renderOrder)}
    <p class="goals-foot" id="ordersFoot">
      ${
        market.done
          ? html`<b>${market.done}</b> ${market.done === 1 ? 'pedido entregue' : 'pedidos entregues'} ·
              pedido paga mais que vender no balcão`
          : 'Pedido paga mais que vender no balcão. Pedido vencido some no amanhecer.'
      }
    </p>
  `,
);
