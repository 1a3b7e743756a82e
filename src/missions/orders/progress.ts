import { game } from '../../engine/core/game';
import { hook } from '../../engine/core/hook';
import { pointAbove } from '../../engine/core/points';
import { setFields } from '../../engine/core/set';
import { floatText } from '../../engine/effects/floaters';
import { take } from '../../farm/bag';
import { deed, wholeNumberSchema } from '../../farm/deed';
import { itemCountText } from '../../farm/items';
import { earn, reward } from '../../farm/money';
import { closeAllPanels, saveGame, toast } from '../../farm/page';
import { player } from '../../farm/player';
import type { PortOrder } from '../../places/port/orders';
import { porto } from '../../places/port/port';
import { missaoConcluida } from '../../places/story/finished';
import { isOrderReady } from './current-orders';
import { hasMaxOrders } from './draw';
import { nameWithArticle, pedNome } from './residents';

// An order is offered (state 0), accepted (1), delivered (2) and paid, which removes it. Each action names the person
// who gave the order, and checks its state first, so an action that arrives twice or late changes nothing.

const findOrder = (personIndex: number, state: PortOrder['state']) =>
  porto.ped.list.find((order) => order.giverIndex === personIndex && order.state === state);

/** Accepts the order that the person `i` has offered on that day. */
export const acceptOrder = deed(
  'pedAceita',
  { i: wholeNumberSchema, day: wholeNumberSchema },
  ({ i: personIndex, day }) => {
    const order = findOrder(personIndex, 0);
    if (!order || day !== porto.ped.day || hasMaxOrders()) return;
    order.state = 1;
    toast(
      order.kind === 'trazer'
        ? `Pedido aceito: ${itemCountText(order.count, order.item)} para ${nameWithArticle(personIndex)}.`
        : `Recado aceito: fale com ${nameWithArticle(order.recipientIndex)}.`,
    );
    saveGame();
  },
);

/** Hands over the goods or the message of an accepted order. The reward follows after the person's thanks. */
export const handOverOrder = deed('pedEntrega', { i: wholeNumberSchema }, ({ i: personIndex }) => {
  const order = findOrder(personIndex, 1);
  if (!order || !isOrderReady(order)) return;
  order.state = 2;
  if (order.kind === 'trazer') {
    take(order.item, order.count);
    const handedOverText = `−${itemCountText(order.count, order.item)}`;
    floatText(pointAbove(player.pos, 2.3), handedOverText, 'info', 1.8);
  }
  saveGame();
});

const payOrder = deed('pedConcluir', { i: wholeNumberSchema }, ({ i: personIndex }) => {
  const order = findOrder(personIndex, 2);
  if (!order) return;
  const { ped } = porto;
  ped.list = ped.list.filter((one) => one !== order);
  setFields(ped, { nextOrderDay: game.day + 1, lastGiverIndex: personIndex });
  earn(order.reward.coins, 'missões');
  reward('pedidos', order.reward.xp);
  missaoConcluida(
    `${order.kind === 'trazer' ? 'Pedido' : 'Recado'} de ${pedNome(personIndex)}`,
    order.reward,
  );
  toast('Amanhã tem outro pedido no porto.');
  saveGame();
});

/** Gives the player the reward for the delivered order of the person with this index. */
export const pedConcluir = hook((personIndex: number): void => {
  closeAllPanels(); // the message about the reward appears only when no panel is open
  payOrder({ i: personIndex });
});

/** Gives the reward for a delivered order if the person's thanks were interrupted or the page was closed before. */
export function payDeliveredOrder(): void {
  const order = porto.ped.list.find(({ state }) => state === 2);
  if (order) pedConcluir(order.giverIndex);
}
