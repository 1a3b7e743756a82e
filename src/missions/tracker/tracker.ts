import './tracker.css';
import { html, nothing, render } from 'lit-html';
import { repeat } from 'lit-html/directives/repeat.js';
import { game } from '../../engine/core/game';
import { onLeaveFarm } from '../../engine/core/later';
import { flag } from '../../engine/core/outside';
import { $, setHidden } from '../../engine/core/page';
import { everySeconds, STEPS } from '../../engine/core/steps';
import { sfx } from '../../engine/sound/sfx';
import { showWay } from '../../farm/building/placing';
import { toast } from '../../farm/page';
import { inside } from '../../farm/player';
import { startOnline } from '../../online/room/playing';
import { AREA } from '../../places/inner/areas';
import { hereArea } from '../../places/inner/walk';
import { falaGuest } from '../../places/neighbours/tonico';
import { porto } from '../../places/port/port';
import { markMissionGoal, missaoRender, trilha } from '../../places/story/sign';
import { storedValue } from '../../shell/device';
import { pedConcluir } from '../orders/course';
import { rtCartao } from './card';
import { isReady, rtMissao, rtPedidos, type TrackerCard } from './cards';
import { isDragClick, makeDraggable, rtPoe } from './place';

// The tracker shows a card for each mission and order that the player has accepted, wherever they are.

/** True if the tracker is folded on this device. */
const savedFold = storedValue('trv-rastro-min', flag, false);
/** Time in ms for which a new card slides in. */
const SLIDE_TIME = 700;
/** Time in ms for which a card pulses when it is ready. */
const READY_PULSE_TIME = 2200;
/** Time in ms for which a card pulses when it has a new step. */
const STEP_PULSE_TIME = 1600;

/** State of a card at the last update. */
interface CardState {
  pronto: boolean;
  passo: number;
  /** Time in ms until which the card slides in. */
  nova: number;
  /** Time in ms until which the card pulses. */
  pulsa: number;
}

/** State of the tracker ("rastreador"). */
const rt = {
  min: savedFold.read(),
  /** Cards by id; null before the first update on a farm, so that its existing cards aren't announced as new. */
  seen: null as Map<string, CardState> | null,
};
onLeaveFarm(() => {
  rt.seen = null;
});

const box = document.createElement('section');
box.id = 'rastro';
box.className = 'at-home';
box.hidden = true;
box.setAttribute('aria-label', 'Missões');
const head = document.createElement('button');
head.className = 'rt-head';
const list = document.createElement('div');
list.className = 'rt-list';
box.append(head, list);
trilha.prepend(box);
makeDraggable(box, head);

function fold(min: boolean) {
  rt.min = min;
  savedFold.keep(min);
}
head.addEventListener('click', () => {
  if (isDragClick()) return;
  fold(!rt.min);
  sfx.pickup();
  rtFrame();
});

// starts folded in multiplayer, where the screen is full enough
startOnline.after(() => {
  rt.min = true;
});

/** Shows the player where a card leads. */
function rtMarca({ tipo, alvo }: TrackerCard) {
  if (isDragClick()) return;
  if (tipo === 'missao' && !inside.inMine) markMissionGoal();
  else if (tipo === 'missao') {
    if (alvo) toast(`Procure ${alvo.art} ${alvo.nome} ${alvo.onde || 'por aqui'}.`);
  } else if (!inside.inMine && porto.dock) {
    showWay(porto.dock, 'Barco para o porto');
    toast('Marquei no mapa: o barco para o porto.');
  } else
    toast(
      `Procure ${alvo?.art} ${alvo?.nome} ${hereArea() === AREA.porto ? 'aqui ' : ''}no porto.`,
    );
}

function announceReady({ titulo, alvo }: TrackerCard) {
  const where = alvo?.onde ? ` ${alvo.onde}` : '';
  toast(`Tudo pronto! ${titulo}${alvo ? `: entregue para ${alvo.art} ${alvo.nome}${where}` : ''}.`);
  sfx.level();
}

/** Compares the cards with the last update and announces what is new. */
function announceNews(cards: TrackerCard[]): Map<string, CardState> {
  const now = performance.now();
  const known = rt.seen;
  const seen = new Map<string, CardState>();
  for (const card of cards) {
    const pronto = isReady(card);
    const last = known?.get(card.id);
    const state = { nova: 0, pulsa: 0, ...last, pronto, passo: card.etapa[0] };
    seen.set(card.id, state);
    if (known && !last) {
      state.nova = now + SLIDE_TIME;
      fold(false);
    } else if (last && pronto && !last.pronto) {
      state.pulsa = now + READY_PULSE_TIME;
      announceReady(card);
    } else if (last && last.passo !== state.passo) state.pulsa = now + STEP_PULSE_TIME;
  }
  return seen;
}

/** False in the menu, while the HUD is hidden, and for a guest whose missions haven't arrived from the host yet. */
export const isTrackerOn = () => game.state !== 'menu' && !$('hud')?.hidden && !falaGuest();

/** The head of the tracker. Folded, it shows the first card's title and the progress of its first item. */
function headHtml(cards: TrackerCard[]) {
  const [first] = cards;
  const [row] = first?.rows ?? [];
  return html`
    <span class="rt-name">Missões</span>
    <span class="h2-res">${first?.titulo}</span>
    ${row && 'need' in row ? html`<b class="h2-prog">${row.have}/${row.need}</b>` : nothing}
    <b class="rt-n">${cards.length}</b>
    ${cards.some(isReady) ? html`<i class="rt-check">✓</i>` : nothing}
    <svg class="rt-arrow" viewBox="0 0 24 24" aria-hidden="true"><path d="m6 15 6-6 6 6" /></svg>
  `;
}

/** Updates the tracker. */
function rtFrame(): void {
  const isOn = isTrackerOn();
  const cards = isOn ? [rtMissao() ?? [], rtPedidos()].flat() : [];
  // the card shows everything about a mission, so the mission sign is needed only for offers
  document.body.classList.toggle('rt-missao', cards[0]?.tipo === 'missao');
  const appears = box.hidden && cards.length > 0;
  setHidden(box, !cards.length);
  if (!isOn) return;
  rt.seen = announceNews(cards);
  scheduleLayout(); // even without cards, because the mission sign for offers is in the same area
  if (!cards.length) return;
  box.classList.toggle('min', rt.min);
  head.setAttribute('aria-expanded', `${!rt.min}`);
  head.setAttribute('aria-label', `Missões: ${cards.length}`);
  render(headHtml(cards), head);
  const now = performance.now();
  const draw = (card: TrackerCard) => {
    const { nova = 0, pulsa = 0 } = rt.seen?.get(card.id) ?? {};
    return rtCartao(card, nova > now, pulsa > now, () => rtMarca(card));
  };
  render(rt.min ? nothing : repeat(cards, ({ id }) => id, draw), list);
  if (appears) updateLayout();
}

/** Moves the tracker to its position, and marks whether there is more to scroll to. */
function updateLayout(): void {
  rtPoe(box);
  const { scrollTop, scrollLeft, clientWidth, clientHeight, scrollWidth, scrollHeight } = list;
  list.classList.toggle('mais-baixo', scrollTop + clientHeight < scrollHeight - 2);
  list.classList.toggle('mais-lado', scrollLeft + clientWidth < scrollWidth - 2);
}

let layoutTimer = 0;

/** Waits until the frame is done: measuring in the middle of it would force a second layout of the page. */
function scheduleLayout(): void {
  clearTimeout(layoutTimer);
  layoutTimer = window.setTimeout(updateLayout);
}

/** Seconds between two updates. */
const UPDATE_INTERVAL = 0.25;
STEPS.rastreador = everySeconds(UPDATE_INTERVAL, rtFrame);
missaoRender.after(rtFrame);
pedConcluir.after(rtFrame);
window.addEventListener('resize', scheduleLayout);
