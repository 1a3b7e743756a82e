import './buff-bar.css';
import { html, render } from 'lit-html';
import { fmtClock } from '../../engine/core/texts';
import { ico } from '../../engine/icons/icons';
import { BUFFS, type BuffKey, buffs } from '../../farm/buffs';
import { updateHUD } from '../hud';

const bar = document.createElement('div');
bar.id = 'buffBar';
bar.className = 'buffbar';
bar.hidden = true;
document.querySelector('.hud-left')?.append(bar);

/** Remaining seconds from which a buff's pill pulses. */
const PULSE_TIME = 10;

/** Buffs and their remaining seconds, as they were last drawn. */
let shown = '';

function pill(id: BuffKey, dish: string, left: number) {
  const [name, does] = BUFFS[id];
  return html`
    <span class="buff b-${id} ${left <= PULSE_TIME ? 'ending' : ''}" title="${name}: ${does}">
      ${ico(dish)}<b>${name}</b><time>${fmtClock(left)}</time>
    </span>
  `;
}

/** Draws the active buffs, if they have changed. */
export function renderBuffs(): void {
  let now = '';
  for (const [id, { t, dish }] of buffs) now += `${id}${dish}${Math.ceil(t)}|`;
  if (now === shown) return;
  shown = now;
  bar.hidden = !buffs.size;
  bar.parentElement?.classList.toggle('has-dishes', !bar.hidden);
  render(
    [...buffs].map(([id, { t, dish }]) => pill(id, dish, Math.ceil(t))),
    bar,
  );
}

updateHUD.after(renderBuffs);
