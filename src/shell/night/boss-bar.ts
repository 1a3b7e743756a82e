import './boss-bar.css';
import { html, render } from 'lit-html';
import { game } from '../../engine/core/game';
import { once } from '../../engine/core/once';
import { $, hide } from '../../engine/core/page';
import { stand } from '../../engine/page/says';
import { boss } from '../../farm/haunts/queen';
import { inside } from '../../farm/player';

const bar = once(() => {
  const box = document.createElement('div');
  box.id = 'bossBar';
  box.className = 'bossbar';
  box.hidden = true;
  render(html`<b>Lobisomem</b><span class="bb-track"><i id="bossFill"></i></span>`, box);
  stand(box, 'saysTop', 'bossbar');
  return box;
});

/** Shows how much the boss still stands, while it is about. */
export function bossFrame(): void {
  const s = game.state === 'menu' || inside.indoors ? null : boss();
  const box = bar();
  if (!s && box.hidden) return;
  hide(box, !s);
  const fill = $('bossFill');
  if (s && fill) fill.style.width = `${(100 * Math.max(0, s.hp / s.maxHp)).toFixed(1)}%`;
}
