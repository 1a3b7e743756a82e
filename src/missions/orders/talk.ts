import { html } from 'lit-html';
import { pick } from '../../engine/core/random';
import { have } from '../../farm/bag';
import { countOf } from '../../farm/items';
import { toast } from '../../farm/page';
import type { PortOrder } from '../../places/port/orders';
import { porto, portoArt, portoFala } from '../../places/port/port';
import { falaCard, shakeAnswers } from '../../places/speech/answers';
import type { Speaker } from '../../places/speech/lines';
import { falaSay } from '../../places/speech/say';
import { LISTENS, portSpeaker, portTalks } from '../chain/port-people';
import { pedidoDe, pedPronto, pedVez, recadoPara } from './asks';
import { pedAceita, pedAcerta, pedConcluir, pedEntrega } from './course';
import { pedCheio, pedGera } from './draw';
import { pedD, pedNome, pedQuem } from './residents';

// Conversations about the port's orders.

/** Returns the person as a speaker, with the voice that they use for orders. */
export const pedSpk = (i: number): Speaker | null => portSpeaker(i, pedD(i).voz);

/** Talks with the person about their order. Returns false if missions come first. */
export function pedFala(i: number): boolean {
  if (!pedVez(i)) return false;
  pedGera();
  const npc = porto.npcs[i];
  const s = pedSpk(i);
  if (!npc || !s) return false;
  npc.talk = LISTENS;
  if (portTalks(i)) {
    shakeAnswers();
    return true;
  }
  pedAcerta();
  const message = recadoPara(i);
  const own = pedidoDe(i);
  if (message) deliver(s, message, 'rec_ok');
  else if (own?.st) remind(s, own);
  else if (own) offer(s, own);
  else falaSay(s, porto.ped.livre > porto.ped.day ? 'amanha' : pick(['papo1', 'papo2']));
  return true;
}

function offer(s: Speaker, q: PortOrder) {
  falaSay(s, q.t === 'trazer' ? `of${q.v + 1}` : 'rec_of', () => pedCard(s, q));
}

function remind(s: Speaker, q: PortOrder) {
  if (q.t === 'trazer' && pedPronto(q)) {
    deliver(s, q, `fim${q.v + 1}`);
    return;
  }
  falaSay(s, 'lembra');
  toast(
    q.t === 'trazer'
      ? `Você tem ${have(q.k)} de ${countOf(q.n, q.k)}.`
      : `Leve o recado para ${pedQuem(q.to)}, aqui no porto.`,
  );
}

/** Hands over the order. It is paid after the person's thanks, even if the player cuts them short. */
function deliver(s: Speaker, { i }: PortOrder, thanks: string) {
  pedEntrega({ i });
  falaSay(
    s,
    thanks,
    () => falaSay(s, 'amanha'),
    () => pedConcluir(i),
  );
}

const cardText = (q: PortOrder) =>
  q.t === 'trazer'
    ? html`Traga <b>${countOf(q.n, q.k)}</b> para ${pedQuem(q.i)}.`
    : html`Leve o recado d${portoArt(q.i)} <b>${pedNome(q.i)}</b> para ${portoArt(q.to)}
        <b>${pedNome(q.to)}</b>, aqui no porto. É só conversar com ${portoArt(q.to) === 'a' ? 'ela' : 'ele'}.`;

/** Shows the card of an offered order. */
export function pedCard(s: Speaker, q: PortOrder): void {
  const { day } = porto.ped;
  falaCard(s, {
    rib: 'Pedido do porto',
    title: q.t === 'trazer' ? `Pedido de ${pedNome(q.i)}` : `Recado para ${pedNome(q.to)}`,
    text: cardText(q),
    reward: q.R,
    yes: () => {
      if (pedCheio()) {
        toast('Você já tem um pedido aceito. Termine antes de aceitar outro.');
        falaSay(s, 'recusa');
        return;
      }
      pedAceita({ i: q.i, day });
      falaSay(s, 'aceita');
    },
    no: () => falaSay(s, 'recusa'),
  });
}

portoFala.wrap((inner) => (i) => void (pedFala(i) || inner(i)));
