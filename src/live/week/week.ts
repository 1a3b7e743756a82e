import './week.css';
import { html, nothing } from 'lit-html';
import { game, isPlayingOrInPanel } from '../../engine/core/game';
import { FRAME_STEPS } from '../../engine/core/steps';
import { fmtN, plural } from '../../engine/core/texts';
import { nowSeconds } from '../../engine/core/timers';
import { ico } from '../../engine/icons/icons';
import { have } from '../../farm/bag';
import { multiplayerRole } from '../../farm/deed';
import { itemName } from '../../farm/items';
import { isTutorialOn, saveGame } from '../../farm/page';
import { HUD_BUTTONS } from '../../shell/hud-buttons';
import { H2 } from '../../shell/layout';
import { visita } from '../../social/visit/state';
import { MUNDO } from '../../social/world/state';
import { itemKeyForDisplay, type Prize } from '../prizes';
import { AUTO_OPENING_WINDOWS, makeWindow } from '../windows';
import { semDegraus, semEstado, semMetas, type WeekRecord } from './record';
import { SEM_DEGRAU, SEM_MEDALHA, semEntrega, semPaga, semPremios } from './steps';
import { semFaltam, semFaltaTx, semPlanta, themeOf } from './themes';

/** Seconds of play before the week's window opens. */
const WINDOW_OPEN_DELAY = 5;
/** Seconds between two checks for new prizes. */
const PRIZE_CHECK_INTERVAL = 1;

/** Closes the week's window, and saves that the player has seen it. */
function semFecha() {
  weekWindow.close();
  const week = semEstado();
  if (week.visto) return;
  week.visto = true;
  saveGame();
}

const isGuest = () => multiplayerRole() === 'guest';

function renderOrder(
  { k: item, n: count, ok: isDelivered }: NonNullable<WeekRecord['enc']>[number],
  orderIndex: number,
) {
  const ownedCount = Math.min(have(item), count);
  return html`
    <li class="card">
      ${ico(item)}<b>${count} × ${itemName(item)}</b>
      ${
        isDelivered
          ? html`<span>Entregue ✓</span>`
          : html`
              <span>Você tem ${ownedCount}/${count}</span>
              <button class="btn small" ?hidden=${isGuest()} ?disabled=${ownedCount < count} @click=${() => {
                semEntrega(orderIndex);
                weekWindow.refresh();
              }}>Entregar</button>
            `
      }
    </li>
  `;
}

function renderProgressBar(week: WeekRecord) {
  const goals = semMetas(week);
  const goldGoal = goals[2] ?? 1;
  const percentOf = (amount: number) => `${Math.min(100, (100 * amount) / goldGoal).toFixed(1)}%`;
  return html`
    <div class="sem-bar">
      <i style="width:${percentOf(week.p)}"></i>
      ${goals.slice(0, 2).map((goal) => html`<em style="left:${percentOf(goal)}"></em>`)}
      <b>${fmtN(Math.min(week.p, goldGoal))} / ${fmtN(goldGoal)}</b>
    </div>
  `;
}

function renderGoal(prize: Prize, goalIndex: number, week: WeekRecord) {
  const reachedGoalCount = semDegraus(week);
  const [unitName, unitNamePlural] = themeOf(week.ev).unitNames;
  const isPaid = goalIndex < reachedGoalCount && !isGuest();
  return html`
    <li class="card ${goalIndex < reachedGoalCount ? 'reached' : ''} ${goalIndex === reachedGoalCount ? 'next' : ''}">
      <span class="medal">${SEM_MEDALHA[goalIndex]}${isPaid ? html`<i aria-label="Ganho">✓</i>` : nothing}</span>
      <b>${SEM_DEGRAU[goalIndex]} · ${plural(semMetas(week)[goalIndex] ?? 0, unitName, unitNamePlural)}</b>
      <p>${isPaid ? 'Prêmio recebido' : prize.map(([item, count]) => html`<span>${ico(itemKeyForDisplay(item), 's')}${fmtN(count)}</span>`)}</p>
    </li>
  `;
}

function renderWeek() {
  const week = semEstado();
  const { taskText, bonusText } = themeOf(week.ev);
  return html`
    <p>${taskText}</p>
    <p class="sem-bonus">✨ ${bonusText(week.planta ?? semPlanta())}</p>
    ${week.enc ? html`<ul class="sem-orders">${week.enc.map(renderOrder)}</ul>` : renderProgressBar(week)}
    ${isGuest() ? html`<p>${week.enc ? 'Só quem cuida da fazenda entrega para a cidade e ganha os prêmios.' : 'Os prêmios desta semana são de quem cuida da fazenda.'}</p>` : nothing}
    <ol>${semPremios().map((prize, i) => renderGoal(prize, i, week))}</ol>
    <button id="semOk" class="btn go" @click=${semFecha}>${week.visto ? 'Fechar' : 'Bora!'}</button>
  `;
}

const weekWindow = makeWindow({
  id: 'semJan',
  title: () => `${themeOf(semEstado().ev).name}!`,
  icon: () => themeOf(semEstado().ev).icon,
  ribbon: () => `⭐ Evento da semana · ${semFaltaTx(semFaltam())}`,
  draw: renderWeek,
  focusId: 'semOk',
  pausesGame: true,
  onDismiss: semFecha,
});

AUTO_OPENING_WINDOWS.semana = {
  // on day 1 there is enough to do; guests see the window when they are on their own farm again
  isDue: (secondsPlayed) =>
    secondsPlayed >= WINDOW_OPEN_DELAY && game.day > 1 && !isGuest() && !semEstado().visto,
  open: () => weekWindow.open(),
};

/** When to check again for new prizes, in seconds since the page was loaded. */
let nextPrizeCheckAt = 0;
FRAME_STEPS.semana = () => {
  if (!isPlayingOrInPanel() || isTutorialOn() || nowSeconds() < nextPrizeCheckAt) return;
  nextPrizeCheckAt = nowSeconds() + PRIZE_CHECK_INTERVAL;
  semPaga();
};

HUD_BUTTONS.push({
  id: 'semBtn',
  label: 'Evento',
  title: 'Evento da semana',
  get icon() {
    return themeOf(semEstado().ev).icon;
  },
  isShown: () => H2.on && !isTutorialOn() && !visita.on && !MUNDO.isOpen,
  badge() {
    const week = semEstado();
    return week.visto ? (SEM_MEDALHA[semDegraus(week) - 1] ?? 0) : '!';
  },
  progress() {
    const week = semEstado();
    return Math.min(1, week.p / (semMetas(week)[2] ?? 1));
  },
  onPress: () => weekWindow.open(),
});
