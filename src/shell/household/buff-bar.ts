import './buff-bar.css';
import { html, render } from 'lit-html';
import { hasValueChanged } from '../../engine/core/page';
import { fmtCountdown } from '../../engine/core/texts';
import { ico } from '../../engine/icons/icons';
import { BUFFS, type BuffKey, buffs } from '../../farm/buffs';
import { updateHUD } from '../hud';

const buffBar = document.createElement('div');
buffBar.id = 'buffBar';
buffBar.className = 'buffbar';
buffBar.hidden = true;
document.querySelector('.hud-left')?.append(buffBar);

/** Remaining seconds below which the label of a buff pulses. */
const PULSE_TIME = 10;

function buffLabel(id: BuffKey, dish: string, secondsLeft: number) {
  const [name, effect] = BUFFS[id];
  return html`
    <span class="buff b-${id} ${secondsLeft <= PULSE_TIME ? 'ending' : ''}" title="${name}: ${effect}">
      ${ico(dish)}<b>${name}</b><time>${fmtCountdown(secondsLeft)}</time>
    </span>
  `;
}

/** Draws the active buffs, if they have changed. */
export function renderBuffs(): void {
  let content = '';
  for (const [id, { timeLeft, dish }] of buffs) content += `${id}${dish}${Math.ceil(timeLeft)}|`;
  if (!hasValueChanged(buffBar, content)) return;
  buffBar.hidden = !buffs.size;
  buffBar.parentElement?.classList.toggle('has-dishes', !buffBar.hidden);
  render(
    [...buffs].map(([id, { timeLeft, dish }]) => buffLabel(id, dish, Math.ceil(timeLeft))),
    buffBar,
  );
}

updateHUD.after(renderBuffs);
