import './boss-bar.css';
import { html, nothing, render } from 'lit-html';
import { game } from '../../engine/core/game';
import { hide } from '../../engine/core/page';
import { stand } from '../../engine/page/says';
import type { Slime } from '../../farm/haunts/haunt';
import { boss } from '../../farm/haunts/queen';
import { inside } from '../../farm/player';

/**
 * Creates the health bar of a haunt that comes alone. Returns the function that updates it, with an optional line about
 * what the haunt is doing; without a haunt, the bar is hidden.
 */
export function bossBar(kind: string) {
  const box = document.createElement('div');
  box.className = `bossbar ${kind}`;
  box.hidden = true;
  stand(box, 'saysTop', 'bossbar');
  return (s: Slime | null | undefined, name: string, line = ''): void => {
    hide(box, !s || inside.indoors || game.state === 'menu');
    if (!s || box.hidden) return;
    const share = ((100 * Math.max(0, s.hp)) / s.maxHp).toFixed(1);
    render(
      html`
        <b>${name}</b><span class="bb-track"><i style="width:${share}%"></i></span>
        ${line ? html`<small>${line}</small>` : nothing}
      `,
      box,
    );
  };
}

const werewolf = bossBar('lobisomem');
export const bossFrame = () => werewolf(boss(), 'Lobisomem');
