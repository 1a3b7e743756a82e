import { html } from 'lit-html';
import { goodsText, itemCountText } from '../../farm/items';
import { addMission } from './chain';

// The missions between the forest and the island: the player brings Tonico materials for a new fishing net, takes a
// parcel to the port, and gets nails for the boat to the island.

/** Returns the goods that a mission asks for, as items, as plain text, and in bold for its card. */
function goodsForMission(items: Readonly<Record<string, number>>) {
  const goods = Object.entries(items);
  const boldText = goods.map(
    ([item, count], i) => html`${i ? ' e ' : ''}<b>${itemCountText(count, item)}</b>`,
  );
  return { items, text: goodsText(goods), boldText };
}
const NET_GOODS = goodsForMission({ madeira: 12, gosma: 4 });
const PARCEL_GOODS = goodsForMission({ ovo: 6, cenoura: 4 });
const NAIL_GOODS = goodsForMission({ ferro: 5, ouro: 1 });

addMission('rede', {
  title: 'A rede furada',
  giver: 'tonico',
  after: 'bosque',
  reward: { coins: 180, xp: 90, items: { adubo: 3 } },
  offer: ['rede_of1', 'rede_of2'],
  declineLine: 'sem_pressa',
  offerText: html`Leve ${NET_GOODS.boldText} para o Tonico fazer uma rede nova.`,
  steps: [
    {
      kind: 'entregar',
      recipient: 'tonico',
      items: NET_GOODS.items,
      text: `Leve ${NET_GOODS.text} para o Tonico`,
      reminderLine: 'rede_lembra',
      thanksLine: 'rede_fim',
    },
  ],
});

addMission('encomenda', {
  title: 'Encomenda para o porto',
  giver: 'tonico',
  after: 'rede',
  reward: { coins: 250, xp: 120 },
  offer: ['enc_of1', 'enc_of2'],
  declineLine: 'sem_pressa',
  offerText: html`Leve ${PARCEL_GOODS.boldText} para a <b>Dona Lourdes</b>, no porto. O Tonico
    leva você de barco: o píer fica na praia, atrás do sítio dele.`,
  steps: [
    {
      kind: 'entregar',
      recipient: 'porto:3',
      items: PARCEL_GOODS.items,
      text: `Leve ${PARCEL_GOODS.text} para a Dona Lourdes, no porto`,
      reminderLine: 'lou_espera',
      thanksLine: 'lou_fim',
      tonicoLine: 'enc_lembra',
      followUpId: 'capitao',
    },
  ],
});

addMission('capitao', {
  title: 'Os pregos do capitão',
  giver: 'porto:0',
  after: 'encomenda',
  reward: { coins: 200, xp: 150 },
  offer: ['cap_of1', 'cap_of2'],
  repeatLine: 'cap_volta',
  acceptLine: 'cap_aceita',
  declineLine: 'cap_recusa',
  offerText: html`Traga ${NAIL_GOODS.boldText} da mina para o Capitão Bento forjar pregos novos
    para o barco do vovô.`,
  steps: [
    {
      kind: 'entregar',
      recipient: 'porto:0',
      items: NAIL_GOODS.items,
      give: { pregos: 1 },
      text: `Traga ${NAIL_GOODS.text} da mina para o Capitão Bento, no porto`,
      reminderLine: 'cap_lembra',
      thanksLine: 'cap_fim',
      alreadyHasLine: 'cap_ja_tem',
    },
    {
      kind: 'entregar',
      recipient: 'tonico',
      items: { pregos: 1 },
      followUpId: 'ilha',
      text: 'Leve os pregos do capitão para o Tonico',
      reminderLine: 'cap_tonico',
      thanksLine: 'cap_tonico',
    },
  ],
});
