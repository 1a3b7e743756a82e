import './boss-bar.css';
import { html, nothing, render } from 'lit-html';
import { game } from '../../engine/core/game';
import { setHidden } from '../../engine/core/page';
import { placeBox } from '../../engine/page/says';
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
  placeBox(box, 'saysTop', 'bossbar');
  return (haunt: Slime | null | undefined, name: string, line = ''): void => {
    setHidden(box, !haunt || inside.indoors || game.state === 'menu');
    if (!haunt || box.hidden) return;
    const share = ((100 * Math.max(0, haunt.hp)) / haunt.maxHp).toFixed(1);
    render(
      html`
        <b>${name}</b><span class="bb-track"><i style="width:${share}%"></i></span>
        ${line ? html`<small>${line}</small>` : nothing}
      `,
      box,
    );
  };
}

const updateWerewolfBar = bossBar('lobisomem');
export const updateBossBar = () => updateWerewolfBar(boss(), 'Lobisomem');
