import './boss-bar.css';
import { html, nothing, render } from 'lit-html';
import { game } from '../../engine/core/game';
import { setHidden } from '../../engine/core/page';
import { onLeaveFarm } from '../../engine/core/timers';
import { placeBox } from '../../engine/page/messages';
import type { Slime } from '../../farm/haunts/haunt';
import { livingQueen } from '../../farm/haunts/queen';
import { inside } from '../../farm/player';

/**
 * Creates the health bar of a boss, such as the werewolf. Returns a function that updates the bar, with an optional
 * text about what the boss is doing. Without a boss, the bar is hidden.
 */
export function bossBar(className: string) {
  const barElement = document.createElement('div');
  barElement.className = `bossbar ${className}`;
  barElement.hidden = true;
  placeBox(barElement, 'saysTop', 'bossbar'); // `saysTop`: the messages at the top of the screen
  onLeaveFarm(() => setHidden(barElement, true)); // on a visit, the steps that update some bars pause
  return (boss: Slime | null | undefined, name: string, stateText = ''): void => {
    setHidden(barElement, !boss || inside.isAwayFromFarm || game.state === 'menu');
    if (!boss || barElement.hidden) return;
    const healthPercent = ((100 * Math.max(0, boss.hp)) / boss.maxHp).toFixed(1);
    render(
      html`
        <b>${name}</b><span class="bb-track"><i style="width:${healthPercent}%"></i></span>
        ${stateText ? html`<small>${stateText}</small>` : nothing}
      `,
      barElement,
    );
  };
}

const updateWerewolfBar = bossBar('lobisomem');
export const updateBossBar = () => updateWerewolfBar(livingQueen(), 'Lobisomem');
