import './gift.css';
import { html, nothing } from 'lit-html';
import { dateText } from '../../engine/core/days';
import { setFields } from '../../engine/core/set';
import { fmtN } from '../../engine/core/texts';
import { ico } from '../../engine/icons/icons';
import { sfx } from '../../engine/sound/sfx';
import { multiplayerRole } from '../../farm/deed';
import { saveGame, toast } from '../../farm/page';
import { givePrize, prizeText } from '../prizes';
import { AUTO_OPENING_WINDOWS, makeWindow } from '../windows';
import {
  currentStreak,
  type DailyGift,
  diaEstado,
  diaPremios,
  diaProximo,
  type StreakStatus,
} from './streak';

/** Seconds of play before the gift window opens. */
const WINDOW_OPEN_DELAY = 3;
/** Seconds for which the window still shows the gift that was taken. */
const WINDOW_CLOSE_DELAY = 1.5;

/**
 * What the gift window shows. It is set when the window opens, and stays the same after midnight: the player gets the
 * gift that was shown.
 */
const DIA = {
  streak: null as StreakStatus | null,
  giftDay: '',
  gifts: [] as readonly DailyGift[],
  /** the gift has been taken, and the window is about to close */
  isTaken: false,
};

/** Opens the window with today's gift. */
function diaMostra(): boolean {
  const streak = diaProximo();
  if (!streak.canTakeGift) return false;
  setFields(DIA, { streak, giftDay: dateText(), gifts: diaPremios(), isTaken: false });
  return giftWindow.open();
}

/** Gives the shown gift to the player, and closes the window a little later. */
function diaPega() {
  if (DIA.isTaken) return;
  const { streak, giftDay, gifts } = DIA;
  if (!streak || !diaProximo().canTakeGift) return giftWindow.close();
  const { prize } = gifts[streak.giftIndex] as DailyGift;
  DIA.isTaken = true;
  givePrize(prize, 'Presente do dia');
  const previousStreak = currentStreak();
  const giftRecord = diaEstado();
  const { dayCount } = streak;
  setFields(giftRecord, {
    u: giftDay,
    s: dayCount,
    a: previousStreak,
    m: Math.max(giftRecord.m, dayCount),
    t: giftRecord.t + 1,
  });
  sfx.coin();
  saveGame();
  giftWindow.refresh();
  window.setTimeout(() => {
    giftWindow.close();
    toast(`Você ganhou ${prizeText(prize)}!`);
  }, WINDOW_CLOSE_DELAY * 1000);
}

function renderCard(
  { icon, isChest, prize }: DailyGift,
  giftIndex: number,
  { giftIndex: todayIndex }: StreakStatus,
) {
  const isTaken = giftIndex < todayIndex || (giftIndex === todayIndex && DIA.isTaken);
  const [, amount] = prize[0] ?? ['', 0];
  return html`
    <li class="card ${isChest ? 'chest' : ''} ${giftIndex === todayIndex ? 'today' : ''} ${isTaken ? 'taken' : ''}">
      <small>Dia ${giftIndex + 1}</small>${ico(icon)}<b>${isChest ? 'Baú' : fmtN(amount)}</b>
      ${isTaken ? html`<i aria-label="Já pego">✓</i>` : nothing}
    </li>
  `;
}

function buttonText({ giftIndex }: StreakStatus) {
  if (!DIA.isTaken) return 'Pegar o presente';
  return giftIndex === 6
    ? 'Semana completa! Amanhã começa outra'
    : `Volte amanhã para o Dia ${giftIndex + 2}!`;
}

function renderGifts() {
  const { streak, gifts } = DIA;
  if (!streak) return nothing;
  return html`
    <p class=${streak.wasBroken ? 'lost' : ''}>
      ${
        streak.wasBroken
          ? 'A sequência recomeçou: hoje é o Dia 1 outra vez!'
          : 'Entre todo dia: o presente cresce até o baú do Dia 7. Se faltar um dia, volta para o Dia 1.'
      }
    </p>
    <ol>${gifts.map((gift, i) => renderCard(gift, i, streak))}</ol>
    <p>Hoje você ganha: <b>${prizeText(gifts[streak.giftIndex]?.prize ?? [])}.</b></p>
    <button id="diaOk" class="btn go" ?disabled=${DIA.isTaken} @click=${diaPega}>${buttonText(streak)}</button>
  `;
}

const giftWindow = makeWindow({
  id: 'diaJan',
  title: 'Presente do dia!',
  ribbon: () =>
    (DIA.streak?.dayCount ?? 0) > 1
      ? `🔥 ${DIA.streak?.dayCount} dias seguidos`
      : '🎁 Presente do dia',
  draw: renderGifts,
  focusId: 'diaOk',
  pausesGame: true,
  requiresAnswer: true,
  onDismiss: diaPega,
});

AUTO_OPENING_WINDOWS['presente do dia'] = {
  // The gift belongs to the farm, like its streak. So the host takes it, even if a friend hosts the owner's farm.
  isDue: (secondsPlayed) =>
    secondsPlayed >= WINDOW_OPEN_DELAY && multiplayerRole() !== 'guest' && diaProximo().canTakeGift,
  open: diaMostra,
};
