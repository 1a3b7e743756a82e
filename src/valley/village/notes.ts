import './notes.css';
import { html } from 'lit-html';
import { count } from '../../engine/core/texts';
import { bag } from '../../farm/bag';
import { VALE_MORADORES } from './residents';
import { deliveryProgress, residentsMet, VALE_MISSOES, type ValleyAsk, vvPedPreco } from './story';

// Notes about missions and orders, shown above a conversation's answers and on the board.

interface Note {
  title: string;
  lines?: readonly string[];
  /** True if it can be delivered, or has been. */
  ready?: boolean;
}
export const note = ({ title, lines = [], ready = false }: Note) => html`
  <section class="vila-note ${ready ? 'ready' : ''}">
    <b>${title}</b>
    ${lines.map((line) => html`<span>${line}</span>`)}
  </section>
`;

const prizeText = ({ coins, xp }: { coins: number; xp: number }) =>
  `Prêmio: ${count(coins, 'moeda')} + ${xp} XP`;

/** Renders what a person asks for, in a conversation with them. */
export function askNote({ missao, pedido, itens, ready }: ValleyAsk) {
  const bring = `Traga: ${deliveryProgress(itens)}`;
  if (pedido) {
    const lines = [bring, `Pago: ${count(vvPedPreco(pedido), 'moeda')}`];
    return note({ title: 'Pedido de hoje', lines, ready });
  }
  if (!missao) return null;
  const goal = missao.itens ? bring : `Moradores: ${residentsMet()}/4`;
  return note({
    title: `Missão: ${missao.titulo}`,
    lines: [goal, prizeText(missao.premio)],
    ready,
  });
}

/** Renders what a person asks for, on the board. */
export function boardNote({ missao, pedido, itens, ready }: ValleyAsk) {
  if (pedido) {
    const title = `Pedido de ${VALE_MORADORES[pedido.quem]?.name}`;
    const lines = [
      `Traga: ${deliveryProgress(itens)}`,
      `Paga: ${count(vvPedPreco(pedido), 'moeda')}`,
    ];
    return note({ title, lines });
  }
  if (!missao) return null;
  const goal = missao.itens
    ? `Leve para ${VALE_MORADORES[missao.quem]?.name}: ${deliveryProgress(itens)}`
    : `Converse com os 4 moradores da vila (Seu Juca, Dona Cida, Tia Rosa e Mestre Otávio) e volte ao Lino. (${residentsMet()}/4)`;
  return html`
    <p>Missão ${bag.vila.m + 1} de ${VALE_MISSOES.length}</p>
    ${note({ title: missao.titulo, lines: [goal, prizeText(missao.premio)], ready })}
  `;
}
