import './rating.css';
import { html } from 'lit-html';
import * as v from 'valibot';
import { integer, orDefault } from '../../engine/core/schemas';
import { toast } from '../../farm/page';
import { GOOGLE_PLAY_URL } from '../../online/addresses';
import { fromPlay } from '../../online/app/shell';
import { storedValue } from '../../shell/device';
import { AUTO_OPENING_WINDOWS, makeWindow } from '../windows';

// Asks players for a rating if they have the app from the store: not on their first day, and once per start at most.

/** Settings and state of the question. */
export const AVAL = {
  /** true if this start of the game may still ask; undefined until the player enters the farm */
  canAskNow: undefined as boolean | undefined,
  storageKey: 'trv-avaliar',
  /** ms without a question after a refusal */
  pauseAfterRefusal: 3 * 24 * 3600_000,
  /** maximum number of refusals */
  maxRefusals: 3,
  /** the question may come between these two times, in seconds of play */
  earliestTime: 4,
  latestTime: 64,
};

/** What the game remembers about asking for a rating. It is saved on the device, so the keys must not change. */
const ratingRecordSchema = v.object({
  /** the last two days of play, in the player's time zone: "2026-12-5" */
  d: orDefault(v.array(v.string()), []),
  /** 1 once the player has opened the store page, or says that they have rated the game: it then never asks again */
  f: orDefault(v.optional(v.literal(1)), undefined),
  /** number of refusals */
  v: orDefault(integer(), 0),
  /** when the player may be asked again, in ms since 1970 */
  p: orDefault(integer(), 0),
});
const ratingRecord = storedValue(
  AVAL.storageKey,
  ratingRecordSchema,
  v.parse(ratingRecordSchema, {}),
);
const updateRatingRecord = (changes: Partial<v.InferOutput<typeof ratingRecordSchema>>) =>
  void ratingRecord.write({ ...ratingRecord.read(), ...changes });

/**
 * True in the app from the store, if this page was built with the address of the game's page there. For tests on a
 * computer, set `__avalTeste`.
 */
const isStoreApp = () =>
  (!!GOOGLE_PLAY_URL && fromPlay()) || !!(window as { __avalTeste?: unknown }).__avalTeste;

const todayText = () => {
  const now = new Date();
  return [now.getFullYear(), now.getMonth() + 1, now.getDate()].join('-');
};

/** Saves that the player has played today. Returns true if the game may ask for a rating. */
function recordPlayDay(): boolean {
  const { d: playedDays, f: neverAsk, v: refusals, p: nextAskTime } = ratingRecord.read();
  const lastPlayedDays = playedDays.includes(todayText())
    ? playedDays
    : [...playedDays, todayText()].slice(-2);
  if (lastPlayedDays !== playedDays) updateRatingRecord({ d: lastPlayedDays });
  const timeLeft = nextAskTime - Date.now();
  // if more time is left than the delay itself, the device's clock was ahead when the refusal was saved
  return (
    !neverAsk &&
    lastPlayedDays.length === 2 &&
    refusals < AVAL.maxRefusals &&
    (timeLeft <= 0 || timeLeft > AVAL.pauseAfterRefusal)
  );
}

AUTO_OPENING_WINDOWS.avaliar = {
  isDue(secondsPlayed, openedWindows = []) {
    AVAL.canAskNow ??= isStoreApp() && recordPlayDay();
    // asks only if no other window has opened automatically on this farm; the daily gift doesn't count
    const wasOnlyGiftShown = openedWindows.every((name) => name === 'presente do dia');
    return (
      AVAL.canAskNow &&
      wasOnlyGiftShown &&
      secondsPlayed >= AVAL.earliestTime &&
      secondsPlayed <= AVAL.latestTime
    );
  },
  open() {
    AVAL.canAskNow = false;
    ratingWindow.open();
  },
};

function thankAndStopAsking(thanksText: string) {
  updateRatingRecord({ f: 1 });
  ratingWindow.close();
  toast(thanksText);
}

function openStorePage() {
  thankAndStopAsking('Obrigado! Sua avaliação ajuda muito a fazenda a crescer. 💚');
  if (GOOGLE_PLAY_URL) location.assign(GOOGLE_PLAY_URL); // the native app opens this address in the store
}

function declineRating() {
  updateRatingRecord({ v: ratingRecord.read().v + 1, p: Date.now() + AVAL.pauseAfterRefusal });
  ratingWindow.close();
}

const ratingWindow = makeWindow({
  id: 'avalJan',
  title: 'Está gostando da fazenda?',
  draw: () => html`
    <p class="aval-stars" aria-hidden="true">⭐⭐⭐⭐⭐</p>
    <p>
      Conta pra gente na Play Store! Sua avaliação ajuda outros fazendeiros a acharem o jogo e ajuda
      a gente a fazer mais novidades. Leva só um minutinho.
    </p>
    <button id="avalGo" class="btn go" @click=${openStorePage}>⭐ Avaliar na Play Store</button>
    <footer>
      <button class="btn plain" @click=${declineRating}>Agora não</button>
      <button class="btn plain" @click=${() => thankAndStopAsking('Obrigado pelo carinho! 💚')}>Já avaliei</button>
    </footer>
  `,
  focusId: 'avalGo',
  pausesGame: true,
  onDismiss: declineRating,
});
