import './tracker.css';
import { html, nothing, render } from 'lit-html';
import { repeat } from 'lit-html/directives/repeat.js';
import { game } from '../../engine/core/game';
import { $, setHidden } from '../../engine/core/page';
import { booleanSchema } from '../../engine/core/schemas';
import { everySeconds, FRAME_STEPS } from '../../engine/core/steps';
import { onLeaveFarm } from '../../engine/core/timers';
import { sfx } from '../../engine/sound/sfx';
import { showWay } from '../../farm/building/placing';
import { toast } from '../../farm/page';
import { inside } from '../../farm/player';
import { startOnline } from '../../online/room/playing';
import { AREA } from '../../places/inner/areas';
import { currentAreaIndex } from '../../places/inner/walk';
import { falaGuest } from '../../places/neighbours/tonico';
import { porto } from '../../places/port/port';
import {
  markMissionDestination,
  missaoRender,
  missionColumn,
} from '../../places/story/mission-box';
import { storedValue } from '../../shell/device';
import { pedConcluir } from '../orders/progress';
import { rtCartao } from './card';
import { hasAllGoods, rtMissao, rtPedidos, type TrackerCard } from './cards';
import { isDragClick, makeTrackerDraggable, rtPoe } from './place';

// The tracker shows a card for each mission and order that the player has accepted, in every place of the game.

/** True if the tracker is folded on this device. */
const savedIsFolded = storedValue('trv-rastro-min', booleanSchema, false);
/** Time in ms for which a new card slides in. */
const SLIDE_TIME = 700;
/** Time in ms for which a card pulses when it is ready. */
const READY_PULSE_TIME = 2200;
/** Time in ms for which a card pulses when it has a new step. */
const STEP_PULSE_TIME = 1600;

/** State of a card at the last update. */
interface CardState {
  isReady: boolean;
  step: number;
  /** Time in ms until which the card slides in. */
  slideEnd: number;
  /** Time in ms until which the card pulses. */
  pulseEnd: number;
}

const trackerState = {
  isFolded: savedIsFolded.read(),
  /** States by card id; null before the first update on a farm, so that its existing cards aren't announced as new. */
  cardStates: null as Map<string, CardState> | null,
};
onLeaveFarm(() => {
  trackerState.cardStates = null;
});

const trackerBox = document.createElement('section');
trackerBox.id = 'rastro';
trackerBox.className = 'at-home';
trackerBox.hidden = true;
trackerBox.setAttribute('aria-label', 'Missões');
const header = document.createElement('button');
header.className = 'rt-head';
const cardList = document.createElement('div');
cardList.className = 'rt-list';
trackerBox.append(header, cardList);
missionColumn.prepend(trackerBox);
makeTrackerDraggable(trackerBox, header);

function setFolded(isFolded: boolean) {
  trackerState.isFolded = isFolded;
  savedIsFolded.write(isFolded);
}
header.addEventListener('click', () => {
  if (isDragClick()) return;
  setFolded(!trackerState.isFolded);
  sfx.pickup();
  rtFrame();
});

// starts folded in multiplayer, because the screen is crowded there
startOnline.after(() => {
  trackerState.isFolded = true;
});

/** Shows the player where to go for a card: marks the destination, or names the person in a message. */
function rtMarca({ kind, recipient }: TrackerCard) {
  if (isDragClick()) return;
  if (kind === 'missao' && !inside.inMine) markMissionDestination();
  else if (kind === 'missao') {
    if (recipient)
      toast(
        `Procure ${recipient.article} ${recipient.name} ${recipient.location || 'perto da fazenda'}.`,
      );
  } else if (!inside.inMine && porto.boatPos) {
    showWay(porto.boatPos, 'Barco para o porto');
    toast('Marquei no mapa: o barco para o porto.');
  } else
    toast(
      `Procure ${recipient?.article} ${recipient?.name} ${currentAreaIndex() === AREA.porto ? 'aqui ' : ''}no porto.`,
    );
}

function announceReady({ title, recipient }: TrackerCard) {
  const location = recipient?.location ? ` ${recipient.location}` : '';
  toast(
    `Tudo pronto! ${title}${recipient ? `: entregue para ${recipient.article} ${recipient.name}${location}` : ''}.`,
  );
  sfx.level();
}

/**
 * Compares the cards with the last update: new ones slide in, and those with a new step pulse. If a card has become
 * ready, the player also gets a message. Returns the new state of each card.
 */
function updateCardStates(cards: TrackerCard[]): Map<string, CardState> {
  const now = performance.now();
  const previousStates = trackerState.cardStates;
  const cardStates = new Map<string, CardState>();
  for (const card of cards) {
    const isCardReady = hasAllGoods(card);
    const lastState = previousStates?.get(card.id);
    const state = {
      slideEnd: 0,
      pulseEnd: 0,
      ...lastState,
      isReady: isCardReady,
      step: card.progress[0],
    };
    cardStates.set(card.id, state);
    if (previousStates && !lastState) {
      state.slideEnd = now + SLIDE_TIME;
      setFolded(false);
    } else if (lastState && isCardReady && !lastState.isReady) {
      state.pulseEnd = now + READY_PULSE_TIME;
      announceReady(card);
    } else if (lastState && lastState.step !== state.step) state.pulseEnd = now + STEP_PULSE_TIME;
  }
  return cardStates;
}

/** False in the menu, while the HUD is hidden, and for a guest whose missions haven't arrived from the host yet. */
const canShowTracker = () => game.state !== 'menu' && !$('hud')?.hidden && !falaGuest();

/** The tracker's header. When folded, it shows the first card's title and the progress of the card's first item. */
function headerHtml(cards: TrackerCard[]) {
  const [firstCard] = cards;
  const [firstRow] = firstCard?.rows ?? [];
  return html`
    <span class="rt-name">Missões</span>
    <span class="h2-res">${firstCard?.title}</span>
    ${firstRow && 'need' in firstRow ? html`<b class="h2-prog">${firstRow.have}/${firstRow.need}</b>` : nothing}
    <b class="rt-n">${cards.length}</b>
    ${cards.some(hasAllGoods) ? html`<i class="rt-check">✓</i>` : nothing}
    <svg class="rt-arrow" viewBox="0 0 24 24" aria-hidden="true"><path d="m6 15 6-6 6 6" /></svg>
  `;
}

/**
 * Shows the cards of the running mission and the accepted orders, or hides the tracker ("rastreador") if there are
 * none.
 */
function rtFrame(): void {
  const canShow = canShowTracker();
  const cards = canShow ? [rtMissao() ?? [], rtPedidos()].flat() : [];
  const isAppearing = trackerBox.hidden && cards.length > 0;
  setHidden(trackerBox, !cards.length);
  if (!canShow) return;
  trackerState.cardStates = updateCardStates(cards);
  schedulePlacement(); // even without cards, because it also positions the mission sign, which shows offers
  if (!cards.length) return;
  trackerBox.classList.toggle('min', trackerState.isFolded);
  header.setAttribute('aria-expanded', `${!trackerState.isFolded}`);
  header.setAttribute('aria-label', `Missões: ${cards.length}`);
  render(headerHtml(cards), header);
  const now = performance.now();
  const renderCard = (card: TrackerCard) => {
    const { slideEnd = 0, pulseEnd = 0 } = trackerState.cardStates?.get(card.id) ?? {};
    return rtCartao(card, slideEnd > now, pulseEnd > now, () => rtMarca(card));
  };
  render(trackerState.isFolded ? nothing : repeat(cards, ({ id }) => id, renderCard), cardList);
  if (isAppearing) placeTracker();
}

/** Positions the tracker. Its list fades out at the bottom or the right if there is more to scroll to. */
function placeTracker(): void {
  rtPoe(trackerBox);
  const { scrollTop, scrollLeft, clientWidth, clientHeight, scrollWidth, scrollHeight } = cardList;
  cardList.classList.toggle('mais-baixo', scrollTop + clientHeight < scrollHeight - 2);
  cardList.classList.toggle('mais-lado', scrollLeft + clientWidth < scrollWidth - 2);
}

let placementTimer = 0;

/**
 * Positions the tracker once the current frame is done. Measuring elements during the frame would force the browser to
 * compute the page's layout twice.
 */
function schedulePlacement(): void {
  clearTimeout(placementTimer);
  placementTimer = window.setTimeout(placeTracker);
}

/** Seconds between two updates of the tracker. */
const UPDATE_INTERVAL = 0.25;
FRAME_STEPS.rastreador = everySeconds(UPDATE_INTERVAL, rtFrame);
missaoRender.after(rtFrame);
pedConcluir.after(rtFrame);
window.addEventListener('resize', schedulePlacement);
