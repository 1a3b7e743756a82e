import './rating.css';
import { html } from 'lit-html';
import * as v from 'valibot';
import { integer, orDefault } from '../../engine/core/outside';
import { toast } from '../../farm/page';
import { PLAY_PAGE } from '../../online/addresses';
import { fromPlay } from '../../online/app/shell';
import { storedValue } from '../../shell/device';
import { CALLERS, makeWindow } from '../windows';

// Asks players who have the app from the store for a rating: not on their first day, and once per start at most.

export const AVAL = {
  /** true if this start of the game may still ask; undefined until the player enters the farm */
  open: undefined as boolean | undefined,
  key: 'trv-avaliar',
  /** ms without a question after a refusal */
  wait: 3 * 24 * 3600_000,
  /** maximum number of refusals */
  most: 3,
  /** seconds of play between which the question may come */
  from: 4,
  until: 64,
};

const recordSchema = v.object({
  /** the last two days of play, in the player's time zone: "2026-12-5" */
  d: orDefault(v.array(v.string()), []),
  /** never ask again */
  f: orDefault(v.optional(v.literal(1)), undefined),
  /** number of refusals */
  v: orDefault(integer(), 0),
  /** when the player may be asked again, in ms since 1970 */
  p: orDefault(integer(), 0),
});
const savedRecord = storedValue(AVAL.key, recordSchema, v.parse(recordSchema, {}));
const saveRecord = (news: Partial<v.InferOutput<typeof recordSchema>>) =>
  void savedRecord.keep({ ...savedRecord.read(), ...news });

/** True in the app from the store. For tests on a computer, set `__avalTeste`. */
const isStoreApp = () => fromPlay() || !!(window as { __avalTeste?: unknown }).__avalTeste;

const today = () => {
  const now = new Date();
  return [now.getFullYear(), now.getMonth() + 1, now.getDate()].join('-');
};

/** Notes that the player plays today. True if they may be asked. */
function canAsk(): boolean {
  const { d, f, v: refused, p } = savedRecord.read();
  const days = d.includes(today()) ? d : [...d, today()].slice(-2);
  if (days !== d) saveRecord({ d: days });
  const peace = p - Date.now();
  // longer than any wait: the device's clock was ahead when this was saved
  return !f && days.length === 2 && refused < AVAL.most && (peace <= 0 || peace > AVAL.wait);
}

CALLERS.avaliar = {
  due(played, before = []) {
    AVAL.open ??= isStoreApp() && canAsk();
    const alone = before.every((name) => name === 'presente do dia'); // not after a letter or another window
    return AVAL.open && alone && played >= AVAL.from && played <= AVAL.until;
  },
  open() {
    AVAL.open = false;
    panel.open();
  },
};

function done(words: string) {
  saveRecord({ f: 1 });
  panel.close();
  toast(words);
}

function rate() {
  done('Obrigado! Sua avaliação ajuda muito a fazenda a crescer. 💚');
  if (PLAY_PAGE) location.assign(PLAY_PAGE); // the native app opens it in the store
}

function refuse() {
  saveRecord({ v: savedRecord.read().v + 1, p: Date.now() + AVAL.wait });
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
