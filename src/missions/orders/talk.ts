import { html } from 'lit-html';
import { pick } from '../../engine/core/random';
import { have } from '../../farm/bag';
import { itemCountText } from '../../farm/items';
import { toast } from '../../farm/page';
import type { PortOrder } from '../../places/port/orders';
import { porto, portoArticle, portoFala } from '../../places/port/port';
import { falaCard, shakeAnswers } from '../../places/speech/answers';
import type { Speaker } from '../../places/speech/lines';
import { falaSay } from '../../places/speech/say';
import { isTalkingInPort, LISTENING_TIME, portSpeaker } from '../chain/port-people';
import { isOrderReady, isOrderTurn, messageFor, orderOf } from './asks';
import { acceptOrder, handOverOrder, payDeliveredOrder, pedConcluir } from './course';
import { hasMaxOrders, pedGera } from './draw';
import { nameWithArticle, pedD, pedNome } from './residents';

// Conversations about the port's orders.

/** Returns the person as a speaker, with the voice that they use for orders. */
export const pedSpk = (i: number): Speaker | null => portSpeaker(i, pedD(i).voz);

/** Talks with the person about their order. Returns false if missions come first. */
export function pedFala(i: number): boolean {
  if (!isOrderTurn(i)) return false;
  pedGera();
  const npc = porto.npcs[i];
  const speaker = pedSpk(i);
  if (!npc || !speaker) return false;
  npc.talk = LISTENING_TIME;
  if (isTalkingInPort(i)) {
    shakeAnswers();
    return true;
  }
  payDeliveredOrder();
  const message = messageFor(i);
  const own = orderOf(i);
  if (message) deliver(speaker, message, 'rec_ok');
  else if (own?.st) remind(speaker, own);
  else if (own) offer(speaker, own);
  else falaSay(speaker, porto.ped.livre > porto.ped.day ? 'amanha' : pick(['papo1', 'papo2']));
  return true;
}

function offer(speaker: Speaker, order: PortOrder) {
  falaSay(speaker, order.t === 'trazer' ? `of${order.v + 1}` : 'rec_of', () =>
    pedCard(speaker, order),
  );
}

function remind(speaker: Speaker, order: PortOrder) {
  if (order.t === 'trazer' && isOrderReady(order)) {
    deliver(speaker, order, `fim${order.v + 1}`);
    return;
  }
  falaSay(speaker, 'lembra');
  toast(
    order.t === 'trazer'
      ? `Você tem ${have(order.k)} de ${itemCountText(order.n, order.k)}.`
      : `Leve o recado para ${nameWithArticle(order.to)}, aqui no porto.`,
  );
}

/** Hands over the order. It is paid after the person's thanks, even if the player cuts them short. */
function deliver(speaker: Speaker, { i }: PortOrder, thanks: string) {
  handOverOrder({ i });
  falaSay(
    speaker,
    thanks,
    () => falaSay(speaker, 'amanha'),
    () => pedConcluir(i),
  );
}

const cardText = (order: PortOrder) =>
  order.t === 'trazer'
    ? html`Traga <b>${itemCountText(order.n, order.k)}</b> para ${nameWithArticle(order.i)}.`
    : html`Leve o recado d${portoArticle(order.i)} <b>${pedNome(order.i)}</b> para ${portoArticle(order.to)}
        <b>${pedNome(order.to)}</b>, aqui no porto. É só conversar com ${portoArticle(order.to) === 'a' ? 'ela' : 'ele'}.`;

/** Shows the card of an offered order. */
export function pedCard(speaker: Speaker, order: PortOrder): void {
  const { day } = porto.ped;
  falaCard(speaker, {
    rib: 'Pedido do porto',
    title:
      order.t === 'trazer' ? `Pedido de ${pedNome(order.i)}` : `Recado para ${pedNome(order.to)}`,
    text: cardText(order),
    reward: order.R,
    yes: () => {
      if (hasMaxOrders()) {
        toast('Você já tem um pedido aceito. Termine antes de aceitar outro.');
        falaSay(speaker, 'recusa');
        return;
      }
      acceptOrder({ i: order.i, day });
      falaSay(speaker, 'aceita');
    },
    no: () => falaSay(speaker, 'recusa'),
  });
}

portoFala.wrap((inner) => (i) => void (pedFala(i) || inner(i)));
