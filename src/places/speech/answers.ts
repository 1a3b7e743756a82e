import { html, nothing, render, type TemplateResult } from 'lit-html';
import { restartAnim } from '../../engine/core/page';
import { fmtN } from '../../engine/core/texts';
import { runLater } from '../../engine/core/timers';
import { ico } from '../../engine/icons/icons';
import { hideMessage, isMessageShown, placeBox, showMessage } from '../../engine/page/messages';
import { tone } from '../../engine/sound/audio';
import { sfx } from '../../engine/sound/sfx';
import type { Speaker } from './lines';

/** An answer that the player can choose. */
export interface FalaReply {
  label: string;
  /** key of the button's icon; a speech bubble if absent */
  icon?: string;
  /** CSS class for a button with another look, such as "sun" */
  buttonClass?: string;
  onChoose(): void;
}

/** A card that offers a mission. */
export interface FalaCardDef {
  title: string;
  text: TemplateResult | string;
  reward: { coins?: number; xp?: number; items?: Readonly<Record<string, number>> };
  /** text on the ribbon; "Nova missão" if absent */
  ribbon?: string;
  onAccept(): void;
  onDecline(): void;
  /** tells the story again */
  onRepeat?: (() => void) | undefined;
}

/** The character who waits for the player's answer. There is never a second one: a new line removes all answers. */
let waitingSpeaker: Speaker | null = null;

const answersBox = document.createElement('div');
answersBox.id = 'falaAnswers';
answersBox.hidden = true;

placeBox(answersBox, 'saysLow', 'falaAnswers'); // among the messages at the bottom of the screen

/** True if this character waits for an answer; without `speaker`, if any character does. */
export const isAwaitingAnswer = (speaker?: Speaker) =>
  waitingSpeaker !== null && (!speaker || waitingSpeaker === speaker);

/** Shows the answers to a character, or a mission's card. If `speaker` is null, removes them. */
function showAnswers(
  speaker: Speaker | null,
  content: TemplateResult | typeof nothing = nothing,
  isCard = false,
) {
  waitingSpeaker = speaker;
  render(content, answersBox);
  if (!speaker) hideMessage(answersBox);
  else if (!isMessageShown(answersBox)) showMessage(answersBox);
  // the style sheet moves hints and signs out of the way
  document.body.classList.toggle('fala-on', speaker !== null);
  document.body.classList.toggle('fala-card', isCard);
}

function chooseAnswer(action: () => void) {
  showAnswers(null);
  action();
}

const renderAnswerButton = (
  { label, onChoose, icon = 'fala', buttonClass = '' }: FalaReply,
  i: number,
) => html`
  <button
    class="btn ${buttonClass}"
    style="--i:${i}"
    @click=${() =>
      chooseAnswer(() => {
        sfx.pickup();
        onChoose();
      })}
  >
    ${ico(icon, 's')}${label}
  </button>
`;

const renderMissionCard = (
  { name }: Speaker,
  { title, text, reward, ribbon, onAccept, onDecline, onRepeat }: FalaCardDef,
) => html`
  <section class="fala-card-box" role="dialog" aria-label="Missão">
    <header>
      <span class="rib">${ribbon ?? 'Nova missão'}</span>
      <b>${name}</b>
      ${onRepeat ? html`<button class="link" @click=${() => chooseAnswer(onRepeat)}>Me conta de novo</button>` : nothing}
    </header>
    <h3>${title}</h3>
    <p>${text}</p>
    <footer>
      <p class="reward">
        <b>Recompensa</b>
        ${reward.coins ? html`<span>${ico('moeda')}+${fmtN(reward.coins)}</span>` : nothing}
        ${reward.xp ? html`<span>+${reward.xp} XP</span>` : nothing}
        ${Object.entries(reward.items ?? {}).map(([item, count]) => html`<span>${ico(item)}×${count}</span>`)}
      </p>
      <button class="btn plain" @click=${() => chooseAnswer(onDecline)}>Agora não</button>
      <button class="btn" @click=${() => chooseAnswer(onAccept)}>Aceitar</button>
    </footer>
  </section>
`;

/** Shows answers to choose from, with `introduction` above them. */
export function falaOpts(
  speaker: Speaker,
  choices: readonly FalaReply[],
  introduction: TemplateResult | null = null,
): void {
  showAnswers(
    speaker,
    html`
      ${introduction ?? nothing}
      <div class="replies" role="group" aria-label="Responder">${choices.map(renderAnswerButton)}</div>
    `,
  );
  tone(740, 0.07, 'triangle', 0.035, 990);
}

/** Shows a mission's card. */
export function falaCard(speaker: Speaker, def: FalaCardDef): void {
  showAnswers(speaker, renderMissionCard(speaker, def), true);
  tone(660, 0.08, 'triangle', 0.04, 880);
  runLater(0.09, () => tone(990, 0.1, 'triangle', 0.04, 1320));
}

/** Removes the answers to one character; without `speaker`, all. */
export function removeAnswers(speaker?: Speaker): void {
  if (isAwaitingAnswer(speaker)) showAnswers(null);
}

/** Shakes the answers to draw the player's attention. */
export const shakeAnswerButtons = () => restartAnim(answersBox, 'shake');
