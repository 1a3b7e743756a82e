import './tutorial.css';
import { html, nothing, render } from 'lit-html';
import { game } from '../../engine/core/game';
import { clamp } from '../../engine/core/maths';
import { $, restartAnim, view } from '../../engine/core/page';
import { atEdge, toScreen } from '../../engine/core/stage';
import { ico } from '../../engine/icons/icons';
import { bold } from '../../engine/page/bold';
import { stand } from '../../engine/page/says';
import { navTarget } from '../../engine/world/gates';
import { wayOut } from '../../farm/building/pen';
import { swordLock } from '../../farm/haunts/sword';
import { player } from '../../farm/player';
import { listenKeys, nameOf } from '../../shell/controls/keys';
import { edgeMargins } from '../../shell/edge-arrow';
import { freeSpot } from '../../shell/free-spot';
import { hotbar } from '../../shell/hotbar';
import { forHands } from '../../shell/words';
import { type TutPhase, tutBtn, tutPhase, tutRun, tutStep } from './course';
import { arrowHeight, isSeen, uncover } from './covered';
import { tutMarksUpdate } from './marks';
import { meant } from './meant';
import { TUT_STEPS } from './steps';
import type { TutMark, TutStep } from './tut';

/** A part of the screen, in pixels. */
interface Box {
  x0: number;
  y0: number;
  x1: number;
  y1: number;
}

const root = document.createElement('div');
root.id = 'tut';
root.hidden = true;
const layer = (cls: string, inside?: Element | null) => {
  const part = document.createElement('div');
  part.className = cls;
  part.hidden = true;
  if (inside) part.append(inside);
  root.append(part);
  return part;
};
const shade = layer('tut-shade');
const ring = layer('tut-ring');
const hand = layer('tut-hand');
const bubble = layer('tut-bubble');
const edge = layer('tut-edge');
const card = layer('tut-card');
card.ariaLive = 'polite';
const pointer = html`
  <svg viewBox="0 0 32 32" aria-hidden="true">
    <path d="M11 3h10v12h7L16 29 4 15h7Z" fill="#ffd84a" stroke="#4a2a12" stroke-width="2.6" stroke-linejoin="round" />
  </svg>
`;
render(pointer, hand);
render(pointer, edge);
document.body.append(root);

const total = Math.max(...TUT_STEPS.map(({ n = 0 }) => n));
const read = (text: string | (() => string)) => (typeof text === 'string' ? text : text());

/** What was drawn last: each part of the page is touched only when it changes. */
const drawn = { phase: 'off' as TutPhase, card: '', found: 0 };

/** Seconds that a control may be missing before the screen is free again. */
const PATIENCE = 1;

/** Moves the tutorial on and draws it, each frame. */
export function tutFrame(dt: number): void {
  tutRun(dt);
  const step = tutStep();
  const phase = step && game.state !== 'menu' ? tutPhase(step) : 'off';
  const on = phase !== 'off';
  if (root.hidden === on) {
    root.hidden = !on;
    document.body.classList.toggle('tut-on', on);
  }
  if (phase !== drawn.phase) {
    document.body.classList.toggle('tut-asks', phase === 'modal');
    document.body.classList.toggle('tut-picks', phase === 'select');
  }
  if (!step || !on) {
    if (drawn.phase !== 'off') leave();
    return;
  }
  const isNew = phase !== drawn.phase;
  drawn.phase = phase;
  lock(step, phase);

  const target = targetOf(step, phase);
  if (target && isNew) target.scrollIntoView({ block: 'nearest', inline: 'center' });
  const soft = phase === 'world' || (phase === 'spot' && step.panel !== undefined);
  const hole = target ? grow(target, soft ? 4 : 6) : null;
  const blocks = phase === 'select' || phase === 'spot';
  drawn.found = hole ? 0 : drawn.found + dt;
  shade.hidden = !(phase === 'modal' || (blocks && (hole || drawn.found < PATIENCE)));
  shade.classList.toggle('tut-frame', phase === 'modal');
  shade.style.clipPath = hole && blocks ? around(hole) : '';
  place(ring, hole);
  const taken = union(point(step, phase, hole), target?.closest('.btile'));
  drawCard(step, phase, taken, isNew);
  card.classList.toggle('thin', phase === 'world' && coversFoe());
  pointThere(phase === 'world' ? (step.marks?.() ?? []) : [], dt);
}

/** The tutorial has ended, or the game shows something else. */
function leave() {
  drawn.phase = 'off';
  card.hidden = true;
  for (const control of document.querySelectorAll('[data-tut-lock]')) {
    control.removeAttribute('data-tut-lock');
  }
  meant.marks = [];
  tutMarksUpdate([]);
  uncover([], 0);
}

// --- what can be pressed ---

/** Takes the controls away that would lead a newcomer off his way: each frame, since some are drawn anew. */
function lock({ tool, allow }: TutStep, phase: TutPhase) {
  const free = phase !== 'world' && phase !== 'indoors';
  const set = (id: string, on: boolean) => $(id)?.toggleAttribute('data-tut-lock', on && !free);
  for (const [i, k] of hotbar.entries()) set(`slot${i}`, !!tool && !tool.is(k ?? ''));
  for (const id of ['buildHud', 'bagHud']) set(id, allow !== id);
  for (const id of ['profileBtn', 'lojaBtn']) set(id, true);
}

for (const kind of ['pointerdown', 'click'] as const) {
  window.addEventListener(
    kind,
    (e) => {
      if (root.hidden || !(e.target instanceof Element)) return;
      if (e.target.closest('[data-tut-lock]')) e.stopImmediatePropagation();
    },
    true,
  );
}

window.addEventListener(
  'wheel',
  (e) => {
    const { phase } = drawn;
    const held = phase === 'world' && !!tutStep()?.tool;
    if (held || phase === 'modal' || phase === 'select' || phase === 'spot') e.stopPropagation();
  },
  { capture: true, passive: true },
);

/** The item on the place of the hotbar that a figure names. */
const itemOf = (e: KeyboardEvent) => {
  const place = /^(?:Digit|Numpad)([1-9])$/.exec(e.code)?.[1] ?? /^[1-9]$/.exec(e.key)?.[0];
  return place ? (hotbar[Number(place) - 1] ?? '') : undefined;
};

/** Keys that lead elsewhere, and the button that must be allowed for them. */
const AWAY: Record<string, string> = { b: 'buildHud', tab: 'bagHud', p: '', l: '' };

listenKeys('tutorial', (e) => {
  const step = tutStep();
  const { phase } = drawn;
  // in a panel that isn't the lesson's, keys only reach its buttons
  if (!step || phase === 'off' || (phase === 'hidden' && game.state === 'panel')) return false;
  const key = nameOf(e);
  const item = itemOf(e);
  const wrong = item !== undefined && !!step.tool && !step.tool.is(item);
  const passes =
    phase === 'modal'
      ? false
      : phase === 'select'
        ? item !== undefined && !wrong
        : phase === 'spot'
          ? !!step.spot?.keys.includes(key) || shade.hidden
          : !wrong && !(Object.hasOwn(AWAY, key) && AWAY[key] !== step.allow);
  if (passes) return false;
  if (phase === 'modal' && !e.repeat && (key === 'enter' || key === ' ')) tutBtn();
  e.preventDefault();
  return true;
});

/** What is highlighted now. */
function targetOf({ tool, spot, soft }: TutStep, phase: TutPhase): Element | null {
  if (phase === 'spot') return spot?.hole() ?? null;
  if (phase === 'world') return soft?.() ?? null;
  if (phase !== 'select' || !tool) return null;
  const i = hotbar.findIndex((k) => k && tool.is(k));
  if (i >= 0) return $(`slot${i}`);
  // it lies in the backpack, where a newcomer wouldn't look for it
  const k = tool.find();
  if (k) player.tool = k;
  return null;
}

// --- where things are on the screen ---

function grow(element: Element, by: number): Box | null {
  const { left, top, right, bottom, width } = element.getBoundingClientRect();
  return width ? { x0: left - by, y0: top - by, x1: right + by, y1: bottom + by } : null;
}

/** Together with the card of the panel that a control stands on: that is what it is about. */
function union(box: Box | null, about: Element | null | undefined): Box | null {
  const more = about && grow(about, 0);
  if (!box || !more) return box;
  return {
    x0: Math.min(box.x0, more.x0),
    y0: Math.min(box.y0, more.y0),
    x1: Math.max(box.x1, more.x1),
    y1: Math.max(box.y1, more.y1),
  };
}

/** Radius of a hole's corners, as the ring around it has it, in pixels. */
const ROUND = 14;

/** The whole screen but a hole. */
function around({ x0, y0, x1, y1 }: Box): string {
  const w = x1 - x0 - 2 * ROUND;
  const h = y1 - y0 - 2 * ROUND;
  const r = ROUND;
  const corner = (x: number, y: number) => `a${r} ${r} 0 0 1 ${x} ${y}`;
  const hole = [
    `M${x0 + r} ${y0}h${w}${corner(r, r)}v${h}${corner(-r, r)}`,
    `h${-w}${corner(-r, -r)}v${-h}${corner(r, -r)}Z`,
  ];
  return `path(evenodd, "M0 0H${view.W}V${view.H}H0Z${hole.join('')}")`;
}

function place(part: HTMLElement, box: Box | null) {
  part.hidden = !box;
  if (!box) return;
  part.style.translate = `${box.x0}px ${box.y0}px`;
  part.style.width = `${box.x1 - box.x0}px`;
  part.style.height = `${box.y1 - box.y0}px`;
}

/** Lets the arrow point at what is highlighted. What must not be covered now. */
function point({ spot }: TutStep, phase: TutPhase, hole: Box | null): Box | null {
  const part = phase === 'spot' ? spot?.arrow?.() : null;
  const to = part ? grow(part, 2) : hole;
  hand.hidden = !to;
  const label = phase === 'spot' && to ? spot?.label?.() : undefined;
  bubble.hidden = !label;
  if (!to || !hole) return hole;
  const cx = (to.x0 + to.x1) / 2;
  const below = to.y0 < 76;
  const y = below ? to.y1 + 34 : to.y0 - 34;
  if (y > view.H - 20) hand.hidden = true; // so large a thing is seen by its ring
  hand.style.translate = `${cx}px ${y}px`;
  hand.classList.toggle('up', below);
  if (label) {
    bubble.textContent = label;
    // beside it, not over what the panel shows below
    const { offsetWidth: wide, offsetHeight: high } = bubble;
    const left = cx > view.W / 2 ? to.x0 - 8 - wide : to.x1 + 8;
    const top = clamp((to.y0 + to.y1 - high) / 2, 4, view.H - 4 - high);
    bubble.style.translate = `${left}px ${top}px`;
  }
  return {
    x0: Math.min(hole.x0, cx - 30),
    y0: Math.min(hole.y0, y - 30),
    x1: Math.max(hole.x1, cx + 30),
    y1: Math.max(hole.y1, y + 30),
  };
}

// --- the card ---

/** Whom the farmer should strike stands behind it. */
function coversFoe(): boolean {
  const foe = swordLock();
  if (!foe || card.hidden) return false;
  const { x, y } = toScreen(foe.pos.x, 1, foe.pos.z);
  const { left, right, top, bottom } = card.getBoundingClientRect();
  return x > left - ARROW && x < right + ARROW && y > top - ARROW && y < bottom + ARROW;
}

function content(step: TutStep, phase: TutPhase) {
  const { dialog, n, tool, progress } = step;
  const out = phase === 'indoors';
  const asks = phase === 'select';
  const title = out ? 'Saia de casa' : asks ? (tool?.title ?? '') : read(step.title);
  const text = out
    ? 'Ande até a <b>porta</b> para continuar o tutorial'
    : asks
      ? (tool?.text() ?? '')
      : read(step.text);
  const icon = out ? 'b_galinheiro' : asks ? (tool?.find() ?? '') : read(step.icon);
  const [now, most, label] = (!out && !asks && progress?.()) || [0, 0];
  const says = { title, text: forHands(text), icon };
  return { dialog: phase === 'modal' ? dialog : undefined, n, ...says, now, most, label };
}

function drawCard(step: TutStep, phase: TutPhase, taken: Box | null, isNew: boolean) {
  const what = content(step, phase);
  const show = !!what.title && phase !== 'hidden';
  card.hidden = !show;
  if (!show) return;
  const key = JSON.stringify(what);
  if (key !== drawn.card) {
    drawn.card = key;
    card.classList.toggle('modal', !!what.dialog);
    render(what.dialog ? dialogHtml(what) : stepHtml(what), card);
  }
  if (isNew || card.dataset.step !== step.id) restartAnim(card, 'pop');
  card.dataset.step = step.id;
  if (phase === 'world' || phase === 'indoors') {
    card.style.translate = card.style.width = '';
    stand(card, 'saysTop', 'tutorial');
    return;
  }
  // it speaks of a control: beside that, over the shade
  if (card.parentElement !== root) root.append(card);
  const at = tutPlaceCard(taken, !!what.dialog);
  card.hidden = !at;
  if (at) card.style.translate = `${Math.round(at.x)}px ${Math.round(at.y)}px`;
}

type Content = ReturnType<typeof content>;

const dialogHtml = ({ dialog, title, text }: Content) => html`
  <div class="tut-icons">${dialog?.icons.map((k) => ico(k))}</div>
  <div>
    <h2>${title}</h2>
    <p>${bold(text)}</p>
    ${dialog?.xp ? html`<p class="tut-xp">+${dialog.xp} de experiência</p>` : nothing}
  </div>
  <button id="tut-btn" class="btn big" @click=${tutBtn}>${dialog?.button}</button>
`;

const stepHtml = ({ n, title, text, icon, now, most, label }: Content) => {
  const got = clamp(now, 0, most);
  return html`
    ${ico(icon)}
    <div>
      <small><b>Tutorial</b>${n ? ` Passo ${n} de ${total}` : ''}</small>
      <h3>${title}</h3>
      <p>${bold(text)}</p>
      ${
        most
          ? html`
              <div class="tut-bar">
                <span><i style="width:${Math.round((100 * got) / most)}%"></i></span>
                <b>${label?.startsWith('%') ? got : `${got}/${most} `}${label}</b>
              </div>
            `
          : nothing
      }
    </div>
  `;
};

/** From the window's edge, in pixels. */
const MARGIN = 10;

/** How wide a question is, and a card: the smaller beside something large on a phone, in pixels. */
const QUESTION = 620;
const CARD = [440, 320];

/** Where the card covers neither the edge nor what it speaks of. */
function tutPlaceCard(taken: Box | null, dialog: boolean): Place {
  const sized = (width: number) => {
    const w = Math.min(width, view.W - 24);
    card.style.width = `${w}px`;
    return w;
  };
  if (!dialog) return CARD.reduce<Place>((at, width) => at ?? besides(taken, sized(width)), null);
  // a question is read in the tools' place, below the farmer
  const w = sized(QUESTION);
  return { x: (view.W - w) / 2, y: view.H - card.offsetHeight - MARGIN };
}

type Place = { x: number; y: number } | null;

/** The first place for a card of that width. */
function besides(taken: Box | null, w: number): Place {
  const { W, H } = view;
  const h = card.offsetHeight;
  const mid = (W - w) / 2;
  const under = Math.max(MARGIN, ($('saysTop')?.getBoundingClientRect().bottom ?? 0) + 4);
  const places = [{ x: mid, y: under }];
  if (taken) {
    const cy = (taken.y0 + taken.y1 - h) / 2;
    places.push(
      { x: mid, y: taken.y0 - 10 - h },
      { x: mid, y: taken.y1 + 10 },
      { x: taken.x1 + 12, y: cy },
      { x: taken.x0 - 12 - w, y: cy },
    );
  }
  const fits = ({ x, y }: { x: number; y: number }) =>
    x >= MARGIN &&
    y >= MARGIN - 2 &&
    x + w <= W - MARGIN &&
    y + h <= H - MARGIN &&
    !(taken && x < taken.x1 && x + w > taken.x0 && y < taken.y1 && y + h > taken.y0);
  return places.find(fits) ?? null;
}

// --- into the world ---

/** Marks places on the farm, by the opening if there is a fence between, and says where they are. */
function pointThere(marks: TutMark[], dt: number) {
  const [first] = marks;
  if (first && !first.comes) {
    const { x, z } = wayOut(player.pos, first) ?? navTarget(player.pos, first.x, first.z);
    if (Math.hypot(x - first.x, z - first.z) > 1) marks.unshift({ x, z, r: 1.5, h: 2.6 });
  }
  meant.marks = marks;
  tutMarksUpdate(
    marks.filter(({ marked }) => !marked),
    arrowHeight,
  );
  uncover(marks, dt);
  pointOff(marks[0]);
}

/** Half the side of the arrow at the screen's edge, in pixels. */
const ARROW = 30;

const about = (x: number, y: number) => ({
  left: x - ARROW,
  right: x + ARROW,
  top: y - ARROW,
  bottom: y + ARROW,
});

/** An arrow shows the way to what isn't seen: at the screen's edge, or on the farmer's way if controls cover it. */
function pointOff(mark: TutMark | undefined) {
  const at = mark && toScreen(mark.x, 0, mark.z);
  edge.hidden = !at || isSeen(at);
  if (!at || edge.hidden) return;
  const { sides, ends } = edgeMargins(view);
  const covered = at.ok && at.x > 0 && at.y > 0 && at.x < view.W && at.y < view.H;
  const end = atEdge(at, sides, ends);
  const from = covered ? halfway(at) : overTools(end) ? halfway(end) : end;
  const by = freeSpot('tutorial', about(from.x, from.y));
  edge.style.translate = `${from.x + by.x}px ${from.y + by.y}px`;
  edge.style.rotate = `${from.turn - Math.PI / 2}rad`;
}

/** There an arrow would ask for one of the tools. */
function overTools({ x, y }: { x: number; y: number }): boolean {
  const bar = $('hotbar')?.getBoundingClientRect();
  return !!bar && x > bar.left - ARROW && x < bar.right + ARROW && y > bar.top - 3 * ARROW;
}

/** Half the way from the farmer to a point of the window; beside that point the arrow would ask for the control over it. */
function halfway({ x, y }: { x: number; y: number }) {
  const me = toScreen(player.pos.x, 0, player.pos.z);
  return { x: (x + me.x) / 2, y: (y + me.y) / 2, turn: Math.atan2(y - me.y, x - me.x) };
}
