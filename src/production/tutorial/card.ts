import { html, nothing, render } from 'lit-html';
import { clamp } from '../../engine/core/maths';
import { $, restartAnim, setHidden, view } from '../../engine/core/page';
import { toScreen } from '../../engine/core/stage';
import { ico } from '../../engine/icons/icons';
import { bold } from '../../engine/page/bold';
import { placeBox } from '../../engine/page/says';
import { swordTarget } from '../../farm/haunts/sword';
import { textForControls } from '../../shell/words';
import { tutBtn } from './course';
import { card, root } from './layers';
import type { Area } from './spotlight';
import { TUT_STEPS } from './steps';
import { type TutStep, tut } from './tut';

// The card with the text of the current step.

/** Lesson numbers that the player sees: parts have the number of the lesson before, dialogs have none. */
const lessonNumbers = new Map<TutStep, number>();
/** Number of lessons. */
let lessonCount = 0;
for (const step of TUT_STEPS) {
  if (step.dialog) continue;
  if (!step.part) lessonCount++;
  lessonNumbers.set(step, lessonCount);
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

const textOf = (text: string | (() => string)) => (typeof text === 'string' ? text : text());

/** Returns the step's text, or what the player has to do first. */
function stepContent(step: TutStep): Content {
  const { tool, dialog, title, text, icon, progress } = step;
  const n = lessonNumbers.get(step);
  if (tut.phase === 'indoors') {
    const out = 'Ande até a <b>porta</b> para continuar o tutorial';
    return { n, title: 'Saia de casa', text: out, icon: 'b_galinheiro' };
  }
  if (tut.phase === 'select' && tool) {
    return { n, title: tool.title, text: tool.text(), icon: tool.find() ?? '' };
  }
  const content = { n, title: textOf(title), text: textOf(text), icon: textOf(icon) };
  return tut.phase === 'modal' ? { ...content, dialog } : { ...content, progress: progress?.() };
}

/** What the card showed last, to redraw it only when that changes. */
let drawnContent = '';

/** Shows the card, each frame, where it doesn't cover `about`: the part of the page that its text is about. */
export function showCard(step: TutStep, about: Area | null, isNew: boolean): void {
  const { phase } = tut;
  const content = stepContent(step);
  const shownContent = { ...content, text: textForControls(content.text) };
  setHidden(card, !shownContent.title || phase === 'hidden');
  if (card.hidden) return;
  const key = JSON.stringify(shownContent);
  if (key !== drawnContent) {
    drawnContent = key;
    card.classList.toggle('modal', !!shownContent.dialog);
    render(shownContent.dialog ? dialogHtml(shownContent) : stepHtml(shownContent), card);
  }
  if (isNew || card.dataset.step !== step.id) restartAnim(card, 'pop');
  card.dataset.step = step.id;
  if (phase === 'world' || phase === 'indoors') {
    card.style.translate = card.style.width = '';
    placeBox(card, 'saysTop', 'tutorial');
  } else {
    // the text is about a control: the card goes beside it, above the shade
    if (card.parentElement !== root) root.append(card);
    const at = tutPlaceCard(about, !!shownContent.dialog);
    setHidden(card, !at);
    if (at) card.style.translate = `${Math.round(at.x)}px ${Math.round(at.y)}px`;
  }
  card.classList.toggle('thin', phase === 'world' && coversEnemy());
}

/** Distance from an enemy's centre, in pixels, within which the card counts as covering them. */
const COVER_MARGIN = 30;

/** True if the card covers the enemy that the player should attack. */
function coversEnemy(): boolean {
  const enemy = swordTarget();
  if (!enemy) return false;
  const { x, y } = toScreen(enemy.pos.x, 1, enemy.pos.z);
  const { left, right, top, bottom } = card.getBoundingClientRect();
  return (
    x > left - COVER_MARGIN &&
    x < right + COVER_MARGIN &&
    y > top - COVER_MARGIN &&
    y < bottom + COVER_MARGIN
  );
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
  const [now, max, label] = progress ?? [0, 0];
  const got = clamp(now, 0, max);
  return html`
    ${ico(icon)}
    <div>
      <small><b>Tutorial</b>${n ? ` Passo ${n} de ${lessonCount}` : ''}</small>
      <h3>${title}</h3>
      <p>${bold(text)}</p>
      ${
        max
          ? html`
              <div class="tut-bar">
                <span><i style="width:${Math.round((100 * got) / max)}%"></i></span>
                <b>${label?.startsWith('%') ? got : `${got}/${max} `}${label}</b>
              </div>
            `
          : nothing
      }
    </div>
  `;
};

/** Minimum distance from the window's edge, in pixels. */
const EDGE_MARGIN = 10;

/** Width of a dialog, in pixels. */
const DIALOG_WIDTH = 620;
/** Widths of a card, in pixels: the second is used where the first doesn't fit, beside something large on a phone. */
const CARD_WIDTHS = [440, 320];

type CardPosition = { x: number; y: number } | null;

/** Returns a position where the card doesn't cover `about`; null if there is none. */
function tutPlaceCard(about: Area | null, dialog: boolean): CardPosition {
  const setWidth = (width: number) => {
    const w = Math.min(width, view.W - 24);
    card.style.width = `${w}px`;
    return w;
  };
  if (!dialog)
    return CARD_WIDTHS.reduce<CardPosition>(
      (at, width) => at ?? findCardPosition(about, setWidth(width)),
      null,
    );
  // a dialog takes the place of the hotbar, below the player
  const w = setWidth(DIALOG_WIDTH);
  return { x: (view.W - w) / 2, y: view.H - card.offsetHeight - EDGE_MARGIN };
}

/** Returns the first free position for a card of width `w`; null if there is none. */
function findCardPosition(taken: Area | null, w: number): CardPosition {
  const { W, H } = view;
  const h = card.offsetHeight;
  const mid = (W - w) / 2;
  const under = Math.max(EDGE_MARGIN, ($('saysTop')?.getBoundingClientRect().bottom ?? 0) + 4);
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
    x >= EDGE_MARGIN &&
    y >= EDGE_MARGIN - 2 &&
    x + w <= W - EDGE_MARGIN &&
    y + h <= H - EDGE_MARGIN &&
    !(taken && x < taken.x1 && x + w > taken.x0 && y < taken.y1 && y + h > taken.y0);
  return places.find(fits) ?? null;
}
