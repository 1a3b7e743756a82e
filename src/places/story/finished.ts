import './finished.css';
import { html, nothing, render } from 'lit-html';
import { game } from '../../engine/core/game';
import { effectForActingPlayer } from '../../engine/core/player-effects';
import { fmtN } from '../../engine/core/texts';
import { onLeaveFarm, runLater } from '../../engine/core/timers';
import { banner } from '../../engine/effects/banner';
import { burst } from '../../engine/effects/particles';
import { ico } from '../../engine/icons/icons';
import { hideMessage, placeBox, showMessage } from '../../engine/page/messages';
import { sfx } from '../../engine/sound/sfx';
import { itemNameForCount } from '../../farm/items';
import { player } from '../../farm/player';

/** The part of a mission's reward that is shown. */
interface ShownReward {
  coins?: number;
  xp?: number;
  items?: Readonly<Record<string, number>>;
}

/** Seconds for which the box with a finished mission is shown. */
const DONE_BOX_DURATION = 5.2;
/** Seconds between two attempts to show that box, which has to wait while a panel is open. */
const RETRY_DELAY = 0.3;
const CONFETTI_COLOURS = [0xffd84a, 0x86dc5a, 0xff8a6e];

const missionDoneBox = document.createElement('div');
missionDoneBox.id = 'missaoDone';
missionDoneBox.className = 'at-home';
missionDoneBox.hidden = true;
missionDoneBox.setAttribute('role', 'status');
placeBox(missionDoneBox, 'saysTop', 'missaoDone'); // `saysTop`: the messages at the top of the screen

const starIcon = html`
  <svg class="ico" viewBox="0 0 24 24" aria-hidden="true">
    <path d="m12 2 3 6.6 7.2.8-5.4 4.8 1.6 7.1L12 17.6l-6.4 3.7 1.6-7.1L1.8 9.4 9 8.6z" />
  </svg>
`;

/** Shows a box with the finished mission and its reward, as soon as no panel is open. */
export const missaoConcluida = effectForActingPlayer(
  'missaoConcluida',
  function celebrate(title: string, reward: ShownReward, ribbon = 'Missão concluída!'): void {
    if (game.state === 'panel') {
      runLater(RETRY_DELAY, () => celebrate(title, reward, ribbon));
      return;
    }
    const { coins, xp, items = {} } = reward;
    render(
      html`
      <span class="rib">${ribbon}</span>
      <h2>${title}</h2>
      <p>
        ${coins ? html`<span>${ico('moeda')}<b>+${fmtN(coins)}</b> moedas</span>` : nothing}
        ${xp ? html`<span>${starIcon}<b>+${fmtN(xp)}</b> XP</span>` : nothing}
        ${Object.entries(items).map(
          ([item, count]) =>
            html`<span>${ico(item)}<b>×${count}</b> ${itemNameForCount(count, item)}</span>`,
        )}
      </p>
    `,
      missionDoneBox,
    );
    showMessage(missionDoneBox, DONE_BOX_DURATION);
    sfx.level();
    runLater(0.35, () => sfx.coin());
    runLater(0.6, () => sfx.pickup());
    CONFETTI_COLOURS.forEach((color, i) => {
      runLater(0.22 * i, () => {
        const { x, z } = player.pos;
        const dx = Math.random() - 0.5;
        const dz = Math.random() - 0.5;
        burst({ x: x + 2 * dx, y: 1.2 + 0.4 * i, z: z + 2 * dz }, color, 22, 3.5, 4.5, 1, 1.1);
      });
    });
  },
);
onLeaveFarm(() => hideMessage(missionDoneBox));

/** Shows a banner to the player whose mission it is, and to nobody else. */
export const showMissionBanner = effectForActingPlayer(
  'missaoAviso',
  (title: string, subtitle: string): void => banner(title, subtitle),
);
