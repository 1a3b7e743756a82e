import './goal-row.css';
import { html, nothing, svg } from 'lit-html';
import { fmtN } from '../engine/core/texts';
import { ico } from '../engine/icons/icons';
import { adaptTextToControls } from '../shell/words';

/** Icon shown next to an amount of experience. */
export const XP_ICON = html`<svg class="xp-star" viewBox="0 0 24 24" aria-hidden="true">${svg`
  <path d="M12 1.8l3.1 6.6 7.1 1-5.2 5 1.3 7.2L12 18.1l-6.3 3.5L7 14.4l-5.2-5 7.1-1Z"
    fill="#ffd84a" stroke="#4a2a12" stroke-width="1.6" stroke-linejoin="round" />`}</svg>`;

/** A goal with its progress and reward, as the lists of orders and tasks show it. */
export interface GoalRow {
  icon: string;
  /** label before the title */
  tag?: string;
  /** highlights the label */
  isUrgent?: boolean;
  title: string;
  text: string;
  progress: number;
  goal: number;
  coins: number;
  xp: number;
  /** extra reward: an icon's key, and how many */
  gift?: readonly [string, number] | null;
  /** the button that claims a reached goal, or a note on what is missing */
  buttonOrNote: unknown;
}

/** Renders a goal as a row in a list of orders or tasks. */
export function renderGoal(row: GoalRow) {
  const { icon, tag, isUrgent, title, text, progress, goal, coins, xp, gift, buttonOrNote } = row;
  return html`
    <article class="card goal ${progress >= goal ? 'ready' : ''}">
      ${ico(icon)}
      <div>
        <h3>${tag ? html`<em class=${isUrgent ? 'last' : ''}>${tag}</em> ` : nothing}${title}</h3>
        <p>${adaptTextToControls(text)}</p>
        <div class="bar">
          <i style="width:${Math.round((100 * progress) / goal)}%"></i><span>${fmtN(progress)}/${fmtN(goal)}</span>
        </div>
      </div>
      <span class="pays">
        ${coins ? html`<b>${ico('moeda', 's')} ${fmtN(coins)}</b>` : nothing}
        <b>${XP_ICON} ${xp}</b>
        ${gift ? html`<b title="Presente">${ico(gift[0], 's')} ${gift[1]}</b>` : nothing}
      </span>
      ${buttonOrNote}
    </article>
  `;
}
