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

// What a step says.

/** The lessons as the player counts them, parts with the one before; a question has no number. */
const numbers = new Map<TutStep, number>();
let total = 0;
for (const step of TUT_STEPS) {
  if (step.dialog) continue;
  if (!step.part) total++;
  numbers.set(step, total);
}

interface Content extends Pick<TutStep, 'dialog'> {
  n: number | undefined;
  title: string;
  text: string;
  icon: string;
  progress?: ReturnType<NonNullable<TutStep['progress']>>;
}

const read = (text: string | (() => string)) => (typeof text === 'string' ? text : text());

/** The step's own words, or what has to be done before. */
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

/** What was drawn last: it is touched only when it changes. */
let drawn = '';

/** Shows it, each frame, where it covers none of what it speaks of. */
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
    // it speaks of a control: beside that, over the shade
    if (card.parentElement !== root) root.append(card);
    const at = tutPlaceCard(about, !!what.dialog);
    hide(card, !at);
    if (at) card.style.translate = `${Math.round(at.x)}px ${Math.round(at.y)}px`;
  }
  card.classList.toggle('thin', phase === 'world' && coversFoe());
}

/** So far around a foe's middle he is covered, in pixels. */
const FOE = 30;

/** Whom the farmer should strike stands behind it. */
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

/** From the window's edge, in pixels. */
const MARGIN = 10;

/** How wide a question is, and a card: the smaller beside something large on a phone, in pixels. */
const QUESTION = 620;
const CARD = [440, 320];

type Place = { x: number; y: number } | null;

/** Where the card covers neither the edge nor what it speaks of. */
function tutPlaceCard(about: Area | null, dialog: boolean): Place {
  const sized = (width: number) => {
    const w = Math.min(width, view.W - 24);
    card.style.width = `${w}px`;
    return w;
  };
  if (!dialog) return CARD.reduce<Place>((at, width) => at ?? besides(about, sized(width)), null);
  // a question is read in the tools' place, below the farmer
  const w = sized(QUESTION);
  return { x: (view.W - w) / 2, y: view.H - card.offsetHeight - MARGIN };
}

/** The first place for a card of that width. */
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
