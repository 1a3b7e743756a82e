import { html, nothing, render, type TemplateResult } from 'lit-html';
import { runLater } from '../../engine/core/later';
import { restartAnim } from '../../engine/core/page';
import { set } from '../../engine/core/set';
import { fmtN } from '../../engine/core/texts';
import { ico } from '../../engine/icons/icons';
import { hideMessage, isMessageShown, placeBox, showMessage } from '../../engine/page/says';
import { tone } from '../../engine/sound/audio';
import { sfx } from '../../engine/sound/sfx';
import type { Speaker } from './lines';

/** An answer that the player can choose. */
export interface FalaReply {
  label: string;
  /** a speech bubble if absent */
  icon?: string;
  /** CSS class of the button: "sun", "plain" */
  kind?: string;
  go(): void;
}

/** A card that offers a mission. */
export interface FalaCardDef {
  title: string;
  text: TemplateResult | string;
  reward: { coins?: number; xp?: number; items?: Readonly<Record<string, number>> };
  /** text on the ribbon; "Nova missão" if absent */
  rib?: string;
  yes(): void;
  no(): void;
  /** tells the story again */
  more?: (() => void) | undefined;
}

const shown = {
  opts: null as { w: Speaker; list: readonly FalaReply[]; about: TemplateResult | null } | null,
  card: null as { w: Speaker; def: FalaCardDef } | null,
};

const answersBox = document.createElement('div');
answersBox.id = 'falaAnswers';
answersBox.hidden = true;

placeBox(answersBox, 'saysLow', 'falaAnswers');

/** True if a character waits for an answer: this one, or any. */
export const isAwaitingAnswer = (speaker?: Speaker) =>
  [shown.opts, shown.card].some((one) => one !== null && (!speaker || one.w === speaker));

function chooseAnswer(work: () => void) {
  set(shown, { opts: null, card: null });
  renderAnswers();
  work();
}

const answerButton = ({ label, go, icon = 'fala', kind = '' }: FalaReply, i: number) => html`
  <button
    class="btn ${kind}"
    style="--i:${i}"
    @click=${() =>
      chooseAnswer(() => {
        sfx.pickup();
        go();
      })}
  >
    ${ico(icon, 's')}${label}
  </button>
`;

const missionCard = (
  { nome }: Speaker,
  { title, text, reward, rib, yes, no, more }: FalaCardDef,
) => html`
  <section class="fala-card-box" role="dialog" aria-label="Missão">
    <header>
      <span class="rib">${rib ?? 'Nova missão'}</span>
      <b>${nome}</b>
      ${more ? html`<button class="link" @click=${() => chooseAnswer(more)}>Me conta de novo</button>` : nothing}
    </header>
    <h3>${title}</h3>
    <p>${text}</p>
    <footer>
      <p class="reward">
        <b>Recompensa</b>
        ${reward.coins ? html`<span>${ico('moeda')}+${fmtN(reward.coins)}</span>` : nothing}
        ${reward.xp ? html`<span>+${reward.xp} XP</span>` : nothing}
        ${Object.entries(reward.items ?? {}).map(([k, n]) => html`<span>${ico(k)}×${n}</span>`)}
      </p>
      <button class="btn plain" @click=${() => chooseAnswer(no)}>Agora não</button>
      <button class="btn" @click=${() => chooseAnswer(yes)}>Aceitar</button>
    </footer>
  </section>
`;

function renderAnswers() {
  const { opts, card: ask } = shown;
  render(
    html`
      ${ask ? missionCard(ask.w, ask.def) : nothing}
      ${opts?.about ?? nothing}
      ${opts ? html`<div class="replies" role="group" aria-label="Responder">${opts.list.map(answerButton)}</div>` : nothing}
    `,
    answersBox,
  );
  if (!isAwaitingAnswer()) hideMessage(answersBox);
  else if (!isMessageShown(answersBox)) showMessage(answersBox);
  // the style sheet moves hints and signs out of the way
  document.body.classList.toggle('fala-on', isAwaitingAnswer());
  document.body.classList.toggle('fala-card', ask !== null);
}

/** Shows answers to choose from, with `about` above them. */
export function falaOpts(
  speaker: Speaker,
  list: readonly FalaReply[],
  about: TemplateResult | null = null,
): void {
  shown.opts = list.length ? { w: speaker, list, about } : null;
  renderAnswers();
  if (list.length) tone(740, 0.07, 'triangle', 0.035, 990);
}

/** Shows a mission's card. */
export function falaCard(speaker: Speaker, def: FalaCardDef): void {
  shown.card = { w: speaker, def };
  renderAnswers();
  tone(660, 0.08, 'triangle', 0.04, 880);
  runLater(0.09, () => tone(990, 0.1, 'triangle', 0.04, 1320));
}

/** Removes open answers: all, or only those to one character. */
export function removeAnswers(speaker?: Speaker): void {
  if (!isAwaitingAnswer(speaker)) return;
  if (!speaker || shown.opts?.w === speaker) shown.opts = null;
  if (!speaker || shown.card?.w === speaker) shown.card = null;
  renderAnswers();
}

/** Shakes the answers to draw the player's attention. */
export const shakeAnswers = () => restartAnim(answersBox, 'shake');
