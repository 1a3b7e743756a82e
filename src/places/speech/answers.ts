import { html, nothing, render, type TemplateResult } from 'lit-html';
import { later } from '../../engine/core/later';
import { restartAnim } from '../../engine/core/page';
import { set } from '../../engine/core/set';
import { fmtN } from '../../engine/core/texts';
import { ico } from '../../engine/icons/icons';
import { hush, speak, speaks, stand } from '../../engine/page/says';
import { tone } from '../../engine/sound/audio';
import { sfx } from '../../engine/sound/sfx';
import type { Speaker } from './lines';

/** One answer that the player can give. */
export interface FalaReply {
  label: string;
  /** a speech bubble if absent */
  icon?: string;
  /** a class of buttons: "sun", "plain" */
  kind?: string;
  go(): void;
}

/** What somebody asks of the player, with what he gives for it. */
export interface FalaCardDef {
  title: string;
  text: TemplateResult | string;
  reward: { coins?: number; xp?: number; items?: Readonly<Record<string, number>> };
  /** its ribbon; "Nova missão" if absent */
  rib?: string;
  yes(): void;
  no(): void;
  /** tells it all again */
  more?: (() => void) | undefined;
}

const shown = {
  opts: null as { w: Speaker; list: readonly FalaReply[]; about: TemplateResult | null } | null,
  card: null as { w: Speaker; def: FalaCardDef } | null,
};

const layer = document.createElement('div');
layer.id = 'falaAnswers';
layer.hidden = true;

stand(layer, 'saysLow', 'falaAnswers');

/** Somebody waits for an answer, or this one does. */
export const hasAnswers = (w?: Speaker) =>
  [shown.opts, shown.card].some((one) => one !== null && (!w || one.w === w));

function press(work: () => void) {
  set(shown, { opts: null, card: null });
  paint();
  work();
}

const answer = ({ label, go, icon = 'fala', kind = '' }: FalaReply, i: number) => html`
  <button
    class="btn ${kind}"
    style="--i:${i}"
    @click=${() =>
      press(() => {
        sfx.pickup();
        go();
      })}
  >
    ${ico(icon, 's')}${label}
  </button>
`;

const card = ({ nome }: Speaker, { title, text, reward, rib, yes, no, more }: FalaCardDef) => html`
  <section class="fala-card-box" role="dialog" aria-label="Missão">
    <header>
      <span class="rib">${rib ?? 'Nova missão'}</span>
      <b>${nome}</b>
      ${more ? html`<button class="link" @click=${() => press(more)}>Me conta de novo</button>` : nothing}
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
      <button class="btn plain" @click=${() => press(no)}>Agora não</button>
      <button class="btn" @click=${() => press(yes)}>Aceitar</button>
    </footer>
  </section>
`;

function paint() {
  const { opts, card: ask } = shown;
  render(
    html`
      ${ask ? card(ask.w, ask.def) : nothing}
      ${opts?.about ?? nothing}
      ${opts ? html`<div class="replies" role="group" aria-label="Responder">${opts.list.map(answer)}</div>` : nothing}
    `,
    layer,
  );
  if (!hasAnswers()) hush(layer);
  else if (!speaks(layer)) speak(layer);
  // hints and signs make room for them
  document.body.classList.toggle('fala-on', hasAnswers());
  document.body.classList.toggle('fala-card', ask !== null);
}

/** Offers answers to what somebody said; `about` stands over them. */
export function falaOpts(
  w: Speaker,
  list: readonly FalaReply[],
  about: TemplateResult | null = null,
): void {
  shown.opts = list.length ? { w, list, about } : null;
  paint();
  if (list.length) tone(740, 0.07, 'triangle', 0.035, 990);
}

/** Offers a mission. */
export function falaCard(w: Speaker, def: FalaCardDef): void {
  shown.card = { w, def };
  paint();
  tone(660, 0.08, 'triangle', 0.04, 880);
  later(0.09, () => tone(990, 0.1, 'triangle', 0.04, 1320));
}

/** Takes away what waits for an answer, all of it or only what belongs to somebody. */
export function forgetAnswers(w?: Speaker): void {
  if (!hasAnswers(w)) return;
  if (!w || shown.opts?.w === w) shown.opts = null;
  if (!w || shown.card?.w === w) shown.card = null;
  paint();
}

/** Draws the eye to what waits. */
export const shakeAnswers = () => restartAnim(layer, 'shake');
