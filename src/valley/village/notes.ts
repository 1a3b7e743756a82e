import './notes.css';
import { html } from 'lit-html';
import { countWithName } from '../../engine/core/texts';
import { bag } from '../../farm/bag';
import { VALE_MORADORES } from './residents';
import {
  deliveryProgress,
  type ResidentRequest,
  residentsMet,
  VALE_MISSOES,
  vvPedPreco,
} from './story';

// Notes about missions and orders, shown above a conversation's answers and on the board.

interface Note {
  title: string;
  lines?: readonly string[];
  /** True if the player can deliver what the note asks for, or has done so. */
  isReady?: boolean;
}
export const noteHtml = ({ title, lines = [], isReady = false }: Note) => html`
  <section class="vila-note ${isReady ? 'ready' : ''}">
    <b>${title}</b>
    ${lines.map((line) => html`<span>${line}</span>`)}
  </section>
`;

const rewardText = ({ coins, xp }: { coins: number; xp: number }) =>
  `Prêmio: ${countWithName(coins, 'moeda')} + ${xp} XP`;

/** Renders the note that a conversation shows: what the resident asks for. */
export function conversationNote({ mission, order, items, canFinish }: ResidentRequest) {
  const deliveryText = `Traga: ${deliveryProgress(items)}`;
  if (order) {
    const lines = [deliveryText, `Pago: ${countWithName(vvPedPreco(order), 'moeda')}`];
    return noteHtml({ title: 'Pedido de hoje', lines, isReady: canFinish });
  }
  const goalText = mission.items ? deliveryText : `Moradores: ${residentsMet()}/4`;
  return noteHtml({
    title: `Missão: ${mission.title}`,
    lines: [goalText, rewardText(mission.reward)],
    isReady: canFinish,
  });
}

/** Renders a resident's order or mission as a note for the village's notice board. */
export function boardNote({ mission, order, items, canFinish }: ResidentRequest) {
  if (order) {
    const title = `Pedido de ${VALE_MORADORES[order.quem]?.name}`;
    const lines = [
      `Traga: ${deliveryProgress(items)}`,
      `Paga: ${countWithName(vvPedPreco(order), 'moeda')}`,
    ];
    return noteHtml({ title, lines });
  }
  const goalText = mission.items
    ? `Leve para ${VALE_MORADORES[mission.giver]?.name}: ${deliveryProgress(items)}`
    : `Converse com os 4 moradores da vila (Seu Juca, Dona Cida, Tia Rosa e Mestre Otávio) e volte ao Lino. (${residentsMet()}/4)`;
  return html`
    <p>Missão ${bag.vila.m + 1} de ${VALE_MISSOES.length}</p>
    ${noteHtml({ title: mission.title, lines: [goalText, rewardText(mission.reward)], isReady: canFinish })}
  `;
}
