import { html, nothing } from 'lit-html';
import { hook } from '../../engine/core/hook';
import { capitalize, falta, fmtN, plural } from '../../engine/core/texts';
import { ico } from '../../engine/icons/icons';
import { have } from '../../farm/bag';
import { itemName } from '../../farm/items';
import { orderLine, renderOrders } from '../../shell/market/market';
import { renderGoal } from '../goal-row';
import { deliverOrder, type MarketOrder, market, orderReady, readyOrders } from './orders';

/** Cards that other modules add above the orders: the fair's contest, the friends' mission. */
export const extraOrderCards = hook((): unknown => nothing);

orderLine.answer(() => {
  const ready = readyOrders();
  const open = market.orders.filter(Boolean).length;
  if (!open) return 'Pedidos novos chegam amanhã';
  return ready
    ? `${plural(ready, 'pronto', 'prontos')} para entregar`
    : `${plural(open, 'pedido', 'pedidos')} dos vizinhos`;
});

const deadlineText = ({ left }: MarketOrder) =>
  left <= 1 ? 'Só hoje' : left === 2 ? 'Até amanhã' : `Mais ${left - 1} dias`;

const lowerFirst = (text: string) => text.charAt(0).toLowerCase() + text.slice(1);

const emptyRow = html`
  <article class="card goal none">
    ${ico('mural')}
    <div><h3>Espaço livre</h3><p>Um pedido novo chega amanhã</p></div>
  </article>
`;

function renderOrder(order: MarketOrder | null, i: number) {
  if (!order) return emptyRow;
  const { k, n, who, why, coins, xp, gift, left } = order;
  const got = Math.min(have(k), n);
  const end = orderReady(order)
    ? html`<button class="btn" data-order=${i} @click=${() => deliverOrder({ i })}>Entregar</button>`
    : html`<small>${capitalize(falta(fmtN(n - got)))}</small>`;
  return renderGoal({
    icon: k,
    tag: deadlineText(order),
    urgent: left <= 1,
    title: `${n} × ${itemName(k)}`,
    text: `${who}: ${lowerFirst(why)}`,
    got,
    goal: n,
    coins,
    xp,
    gift,
    end,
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
