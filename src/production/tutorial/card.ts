import { html, nothing, render } from 'lit-html';
import { clamp } from '../../engine/core/maths';
import { $, hide, restartAnim, view } from '../../engine/core/page';
import { toScreen } from '../../engine/core/stage';
import { ico } from '../../engine/icons/icons';
import { bold } from '../../engine/page/bold';
import { stand } from '../../engine/page/says';
import { swordLock } from '../../farm/haunts/sword';
import { forHands } from '../../shell/words';
import { tutBtn } from './course';
import { card, root } from './layers';
import type { Area } from './spotlight';
import { TUT_STEPS } from './steps';
import { type TutStep, tut } from './tut';

// The card with the text of the current step.

/** Lesson numbers that the player sees: parts have the number of the lesson before, dialogs have none. */
const numbers = new Map<TutStep, number>();
/** Number of lessons. */
let total = 0;
for (const step of TUT_STEPS) {
  if (step.dialog) continue;
  if (!step.part) total++;
  numbers.set(step, total);
}

/** What the card shows. */
interface Content extends Pick<TutStep, 'dialog'> {
  /** lesson number */
  n: number | undefined;
  title: string;
  text: string;
  icon: string;
  progress?: ReturnType<NonNullable<TutStep['progress']>>;
}

const read = (text: string | (() => string)) => (typeof text === 'string' ? text : text());

/** Returns the step's text, or what the player has to do first. */
function content(step: TutStep): Content {
  const { tool, dialog, title, text, icon, progress } = step;
  const n = numbers.get(step);
  if (tut.phase === 'indoors') {
    const out = 'Ande até a <b>porta</b> para continuar o tutorial';
    return { n, title: 'Saia de casa', text: out, icon: 'b_galinheiro' };
  }
  if (tut.phase === 'select' && tool) {
    return { n, title: tool.title, text: tool.text(), icon: tool.find() ?? '' };
  }
  const says = { n, title: read(title), text: read(text), icon: read(icon) };
  return tut.phase === 'modal' ? { ...says, dialog } : { ...says, progress: progress?.() };
}

/** What the card showed last, to redraw it only when that changes. */
let drawn = '';

/** Shows the card, each frame, where it doesn't cover `about`: the part of the page that its text is about. */
export function showCard(step: TutStep, about: Area | null, isNew: boolean): void {
  const { phase } = tut;
  const says = content(step);
  const what = { ...says, text: forHands(says.text) };
  hide(card, !what.title || phase === 'hidden');
  if (card.hidden) return;
  const key = JSON.stringify(what);
  if (key !== drawn) {
    drawn = key;
    card.classList.toggle('modal', !!what.dialog);
    render(what.dialog ? dialogHtml(what) : stepHtml(what), card);
  }
  if (isNew || card.dataset.step !== step.id) restartAnim(card, 'pop');
  card.dataset.step = step.id;
  if (phase === 'world' || phase === 'indoors') {
    card.style.translate = card.style.width = '';
    stand(card, 'saysTop', 'tutorial');
  } else {
    // the text is about a control: the card goes beside it, above the shade
    if (card.parentElement !== root) root.append(card);
    const at = tutPlaceCard(about, !!what.dialog);
    hide(card, !at);
    if (at) card.style.translate = `${Math.round(at.x)}px ${Math.round(at.y)}px`;
  }
  card.classList.toggle('thin', phase === 'world' && coversFoe());
}

/** Distance from an enemy's centre, in pixels, within which the card counts as covering them. */
const FOE = 30;

/** True if the card covers the enemy that the player should attack. */
function coversFoe(): boolean {
  const foe = swordLock();
  if (!foe) return false;
  const { x, y } = toScreen(foe.pos.x, 1, foe.pos.z);
  const { left, right, top, bottom } = card.getBoundingClientRect();
  return x > left - FOE && x < right + FOE && y > top - FOE && y < bottom + FOE;
}

const dialogHtml = ({ dialog, title, text }: Content) => html`
  <div class="tut-icons">${dialog?.icons.map((k) => ico(k))}</div>
  <div>
    <h2>${title}</h2>
    <p>${bold(text)}</p>
    ${dialog?.xp ? html`<p class="tut-xp">+${dialog.xp} de experiência</p>` : nothing}
  </div>
  <button id="tut-btn" class="btn big" @click=${tutBtn}>${dialog?.button}</button>
`;

const stepHtml = ({ n, title, text, icon, progress }: Content) => {
  const [now, most, label] = progress ?? [0, 0];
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

/** Minimum distance from the window's edge, in pixels. */
const MARGIN = 10;

/** Width of a dialog, in pixels. */
const QUESTION = 620;
/** Widths of a card, in pixels: the second is used where the first doesn't fit, beside something large on a phone. */
const CARD = [440, 320];

type Place = { x: number; y: number } | null;

/** Returns a position where the card doesn't cover `about`; null if there is none. */
function tutPlaceCard(about: Area | null, dialog: boolean): Place {
  const sized = (width: number) => {
    const w = Math.min(width, view.W - 24);
    card.style.width = `${w}px`;
    return w;
  };
  if (!dialog) return CARD.reduce<Place>((at, width) => at ?? besides(about, sized(width)), null);
  // a dialog takes the place of the hotbar, below the player
  const w = sized(QUESTION);
  return { x: (view.W - w) / 2, y: view.H - card.offsetHeight - MARGIN };
}

/** Returns the first free position for a card of width `w`; null if there is none. */
function besides(taken: Area | null, w: number): Place {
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
