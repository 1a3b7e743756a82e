import './tracker.css';
import { html, nothing, render } from 'lit-html';
import { repeat } from 'lit-html/directives/repeat.js';
import { game } from '../../engine/core/game';
import { whenLeaving } from '../../engine/core/later';
import { flag } from '../../engine/core/outside';
import { $, hide } from '../../engine/core/page';
import { every, STEPS } from '../../engine/core/steps';
import { sfx } from '../../engine/sound/sfx';
import { showWay } from '../../farm/building/placing';
import { toast } from '../../farm/page';
import { inside } from '../../farm/player';
import { startOnline } from '../../online/room/playing';
import { AREA } from '../../places/inner/areas';
import { hereArea } from '../../places/inner/walk';
import { falaGuest } from '../../places/neighbours/tonico';
import { porto } from '../../places/port/port';
import { missaoMarca, missaoRender, trilha } from '../../places/story/sign';
import { remembered } from '../../shell/device';
import { pedConcluir } from '../orders/course';
import { rtCartao } from './card';
import { isReady, rtMissao, rtPedidos, type TrackerCard } from './cards';
import { rtArrasta, rtPoe, rtSolto } from './place';

// One card for each mission and order that the player has accepted, wherever he is.

/** On this device the tracker is folded. */
const keptFold = remembered('trv-rastro-min', flag, false);
/** ms for which a card slides in, and pulses when it is ready or has a new step. */
const SLIDES = 700;
const READY = 2200;
const STEP = 1600;

/** What is known of a card from the last look. */
interface Seen {
  pronto: boolean;
  passo: number;
  /** until when it slides in, and pulses, in ms */
  nova: number;
  pulsa: number;
}

const rt = {
  min: keptFold.read(),
  /** the cards by their id; none before the first look at a farm, whose cards are no news */
  seen: null as Map<string, Seen> | null,
};
whenLeaving(() => {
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
rtArrasta(box, head);

function fold(min: boolean) {
  rt.min = min;
  keptFold.keep(min);
}
head.addEventListener('click', () => {
  if (rtSolto()) return;
  fold(!rt.min);
  sfx.pickup();
  rtFrame();
});

// among friends the screen is full enough
startOnline.after(() => {
  rt.min = true;
});

/** The player wants to know where a card leads. */
function rtMarca({ tipo, alvo }: TrackerCard) {
  if (rtSolto()) return;
  if (tipo === 'missao' && !inside.inMine) missaoMarca();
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

function ready({ titulo, alvo }: TrackerCard) {
  const where = alvo?.onde ? ` ${alvo.onde}` : '';
  toast(`Tudo pronto! ${titulo}${alvo ? `: entregue para ${alvo.art} ${alvo.nome}${where}` : ''}.`);
  sfx.level();
}

/** Compares the cards with the last look, and tells what is new. */
function news(cards: TrackerCard[]): Map<string, Seen> {
  const now = performance.now();
  const known = rt.seen;
  const seen = new Map<string, Seen>();
  for (const c of cards) {
    const pronto = isReady(c);
    const last = known?.get(c.id);
    const is = { nova: 0, pulsa: 0, ...last, pronto, passo: c.etapa[0] };
    seen.set(c.id, is);
    if (known && !last) {
      is.nova = now + SLIDES;
      fold(false);
    } else if (last && pronto && !last.pronto) {
      is.pulsa = now + READY;
      ready(c);
    } else if (last && last.passo !== is.passo) is.pulsa = now + STEP;
  }
  return seen;
}

/** Nobody plays missions of his own here, or they are none of this moment. */
export const rtLigado = () => game.state !== 'menu' && !$('hud')?.hidden && !falaGuest();

/** What a folded tracker says in one line: the first card, and how far its first goods are. */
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

/** Brings the tracker up to date. */
function rtFrame(): void {
  const on = rtLigado();
  const cards = on ? [rtMissao() ?? [], rtPedidos()].flat() : [];
  // the mission's card says it all: the sign is left for offers
  document.body.classList.toggle('rt-missao', cards[0]?.tipo === 'missao');
  const appears = box.hidden && cards.length > 0;
  hide(box, !cards.length);
  if (!on) return;
  rt.seen = news(cards);
  layLater(); // without a card, too: the sign of an offer hangs there
  if (!cards.length) return;
  box.classList.toggle('min', rt.min);
  head.setAttribute('aria-expanded', `${!rt.min}`);
  head.setAttribute('aria-label', `Missões: ${cards.length}`);
  render(headHtml(cards), head);
  const now = performance.now();
  const draw = (c: TrackerCard) => {
    const { nova = 0, pulsa = 0 } = rt.seen?.get(c.id) ?? {};
    return rtCartao(c, nova > now, pulsa > now, () => rtMarca(c));
  };
  render(rt.min ? nothing : repeat(cards, ({ id }) => id, draw), list);
  if (appears) lay();
}

/** Lays the tracker where it belongs, and shows whether there is more to scroll to. */
function lay(): void {
  rtPoe(box);
  const { scrollTop, scrollLeft, clientWidth, clientHeight, scrollWidth, scrollHeight } = list;
  list.classList.toggle('mais-baixo', scrollTop + clientHeight < scrollHeight - 2);
  list.classList.toggle('mais-lado', scrollLeft + clientWidth < scrollWidth - 2);
}

let waits = 0;

/** Once the frame is drawn: measured in its middle, the whole page would be laid out twice. */
function layLater(): void {
  clearTimeout(waits);
  waits = window.setTimeout(lay);
}

/** Seconds between two looks. */
const EVERY = 0.25;
STEPS.rastreador = every(EVERY, rtFrame);
missaoRender.after(rtFrame);
pedConcluir.after(rtFrame);
window.addEventListener('resize', layLater);
