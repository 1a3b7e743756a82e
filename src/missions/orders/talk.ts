import { html } from 'lit-html';
import { pick } from '../../engine/core/random';
import { have } from '../../farm/bag';
import { itemCountText } from '../../farm/items';
import { toast } from '../../farm/page';
import type { PortOrder } from '../../places/port/orders';
import { porto, portoArticle, portoFala } from '../../places/port/port';
import { falaCard, shakeAnswerButtons } from '../../places/speech/answers';
import type { Speaker } from '../../places/speech/lines';
import { falaSay } from '../../places/speech/say';
import { isTalkingInPort, LISTENING_TIME, portSpeaker } from '../chain/port-people';
import {
  isOrderReady,
  messageOrderFor,
  orderGivenBy,
  shouldTalkAboutOrder,
} from './current-orders';
import { hasMaxOrders, pedGera } from './draw';
import { acceptOrder, handOverOrder, payDeliveredOrder, pedConcluir } from './progress';
import { nameWithArticle, pedD, pedNome } from './residents';

// Conversations about the port's orders.

/** Returns the person as a speaker, with the voice that they use for orders. */
export const pedSpk = (personIndex: number): Speaker | null =>
  portSpeaker(personIndex, pedD(personIndex).voice);

/** Lets the person talk about their order. Returns false if they have something else to say, such as a mission. */
export function pedFala(personIndex: number): boolean {
  if (!shouldTalkAboutOrder(personIndex)) return false;
  pedGera();
  const person = porto.people[personIndex];
  const speaker = pedSpk(personIndex);
  if (!person || !speaker) return false;
  person.talk = LISTENING_TIME;
  if (isTalkingInPort(personIndex)) {
    shakeAnswerButtons();
    return true;
  }
  payDeliveredOrder();
  const message = messageOrderFor(personIndex);
  const ownOrder = orderGivenBy(personIndex);
  if (message) deliverOrder(speaker, message, 'rec_ok');
  else if (ownOrder?.state) continueOrder(speaker, ownOrder);
  else if (ownOrder) offer(speaker, ownOrder);
  else
    falaSay(speaker, porto.ped.nextOrderDay > porto.ped.day ? 'amanha' : pick(['papo1', 'papo2']));
  return true;
}

function offer(speaker: Speaker, order: PortOrder) {
  falaSay(speaker, order.kind === 'trazer' ? `of${order.wishIndex + 1}` : 'rec_of', () =>
    pedCard(speaker, order),
  );
}

function continueOrder(speaker: Speaker, order: PortOrder) {
  if (order.kind === 'trazer' && isOrderReady(order)) {
    deliverOrder(speaker, order, `fim${order.wishIndex + 1}`);
    return;
  }
  falaSay(speaker, 'lembra');
  toast(
    order.kind === 'trazer'
      ? `Você tem ${have(order.item)} de ${itemCountText(order.count, order.item)}.`
      : `Leve o recado para ${nameWithArticle(order.recipientIndex)}, aqui no porto.`,
  );
}

/** Hands over the order. It is paid after the person's thanks, even if the player cuts them short. */
function deliverOrder(
  speaker: Speaker,
  { giverIndex: personIndex }: PortOrder,
  thanksLine: string,
) {
  handOverOrder({ i: personIndex });
  falaSay(
    speaker,
    thanksLine,
    () => falaSay(speaker, 'amanha'),
    () => pedConcluir(personIndex),
  );
}

const orderCardText = (order: PortOrder) =>
  order.kind === 'trazer'
    ? html`Traga <b>${itemCountText(order.count, order.item)}</b> para ${nameWithArticle(order.giverIndex)}.`
    : html`Leve o recado d${portoArticle(order.giverIndex)} <b>${pedNome(order.giverIndex)}</b> para ${portoArticle(order.recipientIndex)}
        <b>${pedNome(order.recipientIndex)}</b>, aqui no porto. É só conversar com ${portoArticle(order.recipientIndex) === 'a' ? 'ela' : 'ele'}.`;

/** Shows the card of an offered order. */
export function pedCard(speaker: Speaker, order: PortOrder): void {
  const { day: offerDay } = porto.ped;
  falaCard(speaker, {
    ribbon: 'Pedido do porto',
    title:
      order.kind === 'trazer'
        ? `Pedido de ${pedNome(order.giverIndex)}`
        : `Recado para ${pedNome(order.recipientIndex)}`,
    text: orderCardText(order),
    reward: order.reward,
    onAccept: () => {
      if (hasMaxOrders()) {
        toast('Você já tem um pedido aceito. Termine antes de aceitar outro.');
        falaSay(speaker, 'recusa');
        return;
      }
      acceptOrder({ i: order.giverIndex, day: offerDay });
      falaSay(speaker, 'aceita');
    },
    onDecline: () => falaSay(speaker, 'recusa'),
  });
}

portoFala.wrap((inner) => (personIndex) => void (pedFala(personIndex) || inner(personIndex)));
