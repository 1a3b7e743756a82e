import './rating.css';
import { html } from 'lit-html';
import * as v from 'valibot';
import { or, whole } from '../../engine/core/outside';
import { toast } from '../../farm/page';
import { PLAY_PAGE } from '../../online/addresses';
import { fromPlay } from '../../online/app/shell';
import { remembered } from '../../shell/device';
import { CALLERS, makeWindow } from '../windows';

// Players of the store's app are asked for their opinion: on another day than their first, once a start.

export const AVAL = {
  /** whether this start of the game may still ask; not known until the farm is entered */
  open: undefined as boolean | undefined,
  key: 'trv-avaliar',
  /** ms of peace after a "no", and how many there may be */
  wait: 3 * 24 * 3600_000,
  most: 3,
  /** seconds of play before it may be asked, and after which this start has had its chance */
  from: 4,
  until: 64,
};

const record = v.object({
  /** the last two days of play, as the player's clock has them: "2026-12-5" */
  d: or(v.array(v.string()), []),
  /** done for good */
  f: or(v.optional(v.literal(1)), undefined),
  /** refusals, and until when to leave him in peace */
  v: or(whole(), 0),
  p: or(whole(), 0),
});
const kept = remembered(AVAL.key, record, v.parse(record, {}));
const keep = (news: Partial<v.InferOutput<typeof record>>) =>
  void kept.keep({ ...kept.read(), ...news });

/** Set by hand, a computer is treated as the store's app. */
const inStore = () => fromPlay() || !!(window as { __avalTeste?: unknown }).__avalTeste;

const today = () => {
  const now = new Date();
  return [now.getFullYear(), now.getMonth() + 1, now.getDate()].join('-');
};

/** Notes that he plays today; whether he may be asked. */
function mayAsk(): boolean {
  const { d, f, v: refused, p } = kept.read();
  const days = d.includes(today()) ? d : [...d, today()].slice(-2);
  if (days !== d) keep({ d: days });
  const peace = p - Date.now();
  // longer than any peace lasts: the clock was ahead then
  return !f && days.length === 2 && refused < AVAL.most && (peace <= 0 || peace > AVAL.wait);
}

CALLERS.avaliar = {
  due(played, before = []) {
    AVAL.open ??= inStore() && mayAsk();
    const alone = before.every((name) => name === 'presente do dia'); // who has just read a letter is spared
    return AVAL.open && alone && played >= AVAL.from && played <= AVAL.until;
  },
  open() {
    AVAL.open = false;
    panel.open();
  },
};

function done(words: string) {
  keep({ f: 1 });
  panel.close();
  toast(words);
}

function rate() {
  done('Obrigado! Sua avaliação ajuda muito a fazenda a crescer. 💚');
  if (PLAY_PAGE) location.assign(PLAY_PAGE); // the phone's shell hands it to the store
}

function refuse() {
  keep({ v: kept.read().v + 1, p: Date.now() + AVAL.wait });
  panel.close();
}

const panel = makeWindow({
  id: 'avalJan',
  title: 'Está gostando da fazenda?',
  draw: () => html`
    <p class="aval-stars" aria-hidden="true">⭐⭐⭐⭐⭐</p>
    <p>
      Conta pra gente na Play Store! Sua avaliação ajuda outros fazendeiros a acharem o jogo e ajuda
      a gente a fazer mais novidades. Leva só um minutinho.
    </p>
    <button id="avalGo" class="btn go" @click=${rate}>⭐ Avaliar na Play Store</button>
    <footer>
      <button class="btn plain" @click=${refuse}>Agora não</button>
      <button class="btn plain" @click=${() => done('Obrigado pelo carinho! 💚')}>Já avaliei</button>
    </footer>
  `,
  focus: 'avalGo',
  pauses: true,
  refuse,
});
