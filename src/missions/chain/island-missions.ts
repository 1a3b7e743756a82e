import { html } from 'lit-html';
import { goodsText } from '../../farm/items';
import { addMission, type Items } from './chain';

// The missions on the island of Tonico's grandfather: the first journey there, and five repairs, for which the player
// brings Tonico the materials.

addMission('ilha', {
  title: 'A ilha do vovô',
  giver: 'tonico',
  after: 'capitao',
  reward: { coins: 500, xp: 300, items: { ouro: 3 } },
  offer: ['ilha_of1', 'ilha_of2'],
  acceptLine: 'ilha_segue',
  declineLine: 'sem_pressa',
  offerText: html`Siga o Tonico até o cais escondido e navegue com ele até a <b>ilha do vovô</b>.`,
  steps: [
    { kind: 'seguir', text: 'Siga o Tonico: ele mostra o caminho' },
    { kind: 'barco', text: 'Suba no barco do vovô com o Tonico' },
    { kind: 'bau', text: 'Abra o baú do vovô, perto da cabana' },
  ],
});

interface Repair {
  title: string;
  items: Items;
  workDuration: number;
  coins: number;
  xp: number;
  /** Text on the card with which Tonico offers the repair. */
  offerText: ReturnType<typeof html>;
  /** Text on the mission sign while Tonico is building. */
  workText: string;
}

/** What Tonico repairs on the island ("reparo"), in this order. Each repair is a mission of its own. */
const REPARO: readonly Repair[] = [
  {
    title: 'Telhado da cabana',
    items: { madeira: 20, gosma: 10 },
    workDuration: 25,
    coins: 150,
    xp: 100,
    workText: 'O Tonico está fazendo o telhado',
    offerText: html`Leve <b>20 madeiras</b> e <b>10 palhas</b> para o Tonico fazer o telhado da cabana do
      vovô.`,
  },
  {
    title: 'Paredes e porta',
    items: { madeira: 30, ferro: 6 },
    workDuration: 30,
    coins: 200,
    xp: 120,
    workText: 'O Tonico está levantando as paredes',
    offerText: html`Leve <b>30 madeiras</b> e <b>6 ferros</b> para levantar as paredes e pôr a porta.`,
  },
  {
    title: 'O cais da ilha',
    items: { madeira: 25, cobre: 4 },
    workDuration: 30,
    coins: 220,
    xp: 130,
    workText: 'O Tonico está consertando o cais',
    offerText: html`Leve <b>25 madeiras</b> e <b>4 cobres</b> para deixar o cais da ilha firme.`,
  },
  {
    title: 'Fogão e cisterna',
    items: { pedra: 15, cobre: 3 },
    workDuration: 25,
    coins: 220,
    xp: 140,
    workText: 'O Tonico está fazendo o fogão e a cisterna',
    offerText: html`Leve <b>15 pedras</b> e <b>3 cobres</b> para o fogão de pedra e a cisterna.`,
  },
  {
    title: 'Ranchinho de pesca',
    items: { madeira: 20, ouro: 2 },
    workDuration: 35,
    coins: 300,
    xp: 200,
    workText: 'O Tonico está fazendo o ranchinho de pesca',
    offerText: html`Leve <b>20 madeiras</b> e <b>2 ouros</b> para o ranchinho de pesca. Com ele dá para
      pegar caranguejo com rede!`,
  },
];

REPARO.forEach(({ title, items, workDuration, coins, xp, offerText, workText }, i) => {
  const stage = i + 1;
  addMission(`reparo${stage}`, {
    title,
    offerText: offerText,
    giver: 'tonico_ilha',
    after: i ? `reparo${i}` : 'ilha',
    reward: { coins, xp },
    offer: [`rep${stage}_of`],
    declineLine: 'sem_pressa',
    steps: [
      {
        kind: 'entregar',
        recipient: 'tonico_ilha',
        items,
        text: `Leve ${goodsText(Object.entries(items))} para o Tonico, na ilha`,
        reminderLine: 'rep_lembra',
        thanksLine: 'rep_obra',
      },
      { kind: 'obra', text: workText, stage, workDuration },
    ],
  });
});
