import { html, render } from 'lit-html';
import { game } from '../../../engine/core/game';
import { once } from '../../../engine/core/once';
import { hide } from '../../../engine/core/page';
import { stand } from '../../../engine/page/says';
import { inside } from '../../../farm/player';
import { mulaForca, mulaOut } from './kind';

const bar = once(() => {
  const box = document.createElement('div');
  box.className = 'bossbar mula';
  box.hidden = true;
  stand(box, 'saysTop', 'bossbar');
  return box;
});

let shown = '';

/** Shows how much of her still stands. */
export function mulaBar(): void {
  const s = mulaOut();
  const box = bar();
  hide(box, !s || inside.indoors || game.state === 'menu');
  if (box.hidden || !s) return;
  const { n } = mulaForca();
  const name = `Mula sem cabeça${n ? ` · força ${n + 1}` : ''}`;
  const share = ((100 * Math.max(0, s.hp)) / s.maxHp).toFixed(1);
  if (shown === name + share) return;
  shown = name + share;
  render(html`<b>${name}</b><span class="bb-track"><i style="width:${share}%"></i></span>`, box);
}
