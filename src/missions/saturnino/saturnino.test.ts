/*
 * Drives Saturnino's conversations and trade through the same entry points as the game, and checks
 * his lines, the answer buttons, the coins and the bag. The world is built once, while the shared
 * state that the tests change is set again before each test. A replacement for falaSay records the
 * line ids and ends each line at once, so a whole conversation normally runs inside one call to
 * talk(). The tests then click answers by their text and compare what was said and paid.
 */
import { beforeAll, beforeEach, expect, test } from 'vitest';
import { game } from '../../engine/core/game';
import { setFields } from '../../engine/core/set';
import { buildWorld } from '../../engine/world/build';
import { bag, newBag } from '../../farm/bag';
import { findNeighbour } from '../../places/neighbours/neighbours';
import { falaGuest } from '../../places/neighbours/tonico';
import { vizPrice, vizSell } from '../../places/neighbours/trade';
import { removeAnswers } from '../../places/speech/answers';
import { lineText } from '../../places/speech/lines';
import { falaSay } from '../../places/speech/say';
import { FALA_BRAIN } from '../../places/speech/talking';
import { markStoryHeard } from '../../places/story/heard-stories';
import { missaoPlaca, playerMissions, startMission } from '../../places/story/mission';
import { giveRod, rodSection } from '../../production/fishing/rod';
import { profile } from '../../shell/profile/profile';
import '..';
import { aproxEntrega } from '../marks/heads';

const saidLines: string[] = [];
/** While this is a list, spoken lines don't end by themselves: the test ends them. */
let heldLines: (() => void)[] | null = null;

beforeAll(() => buildWorld());
// The bag, the game and the recorded lines are shared by all tests here; without this reset, coins
// or fish from one test would change the totals that the next one expects.
beforeEach(() => {
  setFields(bag, newBag());
  setFields(game, { state: 'playing', coins: 0, timeOfDay: 100 });
  profile.stats = {};
  rodSection.load(false, { isNew: false, savedData: {} });
  removeAnswers();
  saidLines.length = 0;
  heldLines = null;
  falaSay.replace((speaker, id, onSpoken, onEnd) => {
    saidLines.push(id);
    // A line id without text for this speaker's voice throws, so a mistyped id fails the test
    // although no text is displayed.
    if (lineText(speaker.voice, id) === undefined)
      throw new Error(`${speaker.voice} has no line ${id}`);
    const endLine = () => {
      onEnd?.();
      onSpoken?.();
    };
    // Looks at heldLines when the line is spoken, so a test can switch to held lines halfway
    // through.
    if (heldLines) heldLines.push(endLine);
    else endLine();
  });
});

const findSaturnino = () => {
  const speaker = findNeighbour('saturnino');
  if (!speaker) throw new Error('Nobody stands there.');
  return speaker;
};
const hasNews = () => FALA_BRAIN.saturnino?.hasNews();
/** Talks with Saturnino, and returns the ids of his lines. */
function talk() {
  // Old lines and answers are cleared first, so the returned ids and a later count of buttons
  // belong to this conversation alone. Saturnino saying nothing gives an empty string.
  saidLines.length = 0;
  removeAnswers();
  FALA_BRAIN.saturnino?.startConversation(findSaturnino());
  return saidLines.join(' ');
}
const buttons = () => [...document.querySelectorAll<HTMLElement>('#falaAnswers .btn')];
const clickAnswer = (text: string) =>
  buttons()
    .find((button) => button.textContent?.includes(text))
    ?.click();

test('Saturnino introduces himself, and offers his mission only to a player with a rod and no other mission', () => {
  const restoreFalaGuest = falaGuest.replace(() => true); // a guest whose missions haven't arrived yet
  expect([hasNews(), talk(), buttons().length]).toEqual([false, expect.stringMatching(/^oi/), 0]);
  restoreFalaGuest();
  expect([hasNews(), talk(), buttons().length, hasNews()]).toEqual([
    true,
    'apres1 apres2',
    3,
    false,
  ]);
  clickAnswer('serviço');
  expect([saidLines.at(-1), playerMissions.missao]).toEqual(['sem_vara', null]);
  giveRod();
  expect(hasNews()).toBe(true);
  // Any running mission blocks the offer, so the news that the rod brought disappears and he only
  // makes small talk; papo3 is reserved for players who have finished his mission.
  startMission('rede', 0);
  expect([hasNews(), talk()]).toEqual([false, expect.stringMatching(/^papo[12]$/)]);
  clickAnswer('serviço');
  expect([saidLines.at(-1), playerMissions.missao?.id]).toEqual(['ocupado', 'rede']);
  // The refusal "ocupado" didn't mark the offer as heard, so he makes it by himself once no
  // mission is running.
  playerMissions.missao = null;
  expect(talk()).toBe('px_of1 px_of2');
  clickAnswer('Agora não');
  expect([saidLines.at(-1), hasNews()]).toEqual(['recusa', false]); // after a refusal, he no longer calls the player
  // The offer now counts as heard, so this talk ends in small talk and the job has to be
  // requested. The repeated offer uses the single line px_volta.
  talk();
  clickAnswer('serviço');
  clickAnswer('Aceitar');
  expect(saidLines.slice(-2)).toEqual(['px_volta', 'combinado']);
  // Nine lambaris count as five, because surplus fish of one kind can't replace the other: 5 of 5
  // lambaris and 0 of 3 tilápias make 5 of 8.
  setFields(bag.inv, { lambari: 9 });
  expect(missaoPlaca()?.text).toMatch(/ao lado da mina \(5\/5 lambaris · 0\/3 tilápias\)$/);
  expect(aproxEntrega('saturnino')).toEqual({
    kind: 'espera',
    item: 'lambari',
    ownedCount: 5,
    neededCount: 8,
  });
  // The two buttons are selling and saying goodbye; the question about a job is left out while his
  // mission runs.
  expect([talk(), buttons().length]).toEqual(['px_lembra', 2]);
});

test('a player who already has the fish is paid at once, and only once, even if they tap repeatedly', () => {
  markStoryHeard('of_saturnino');
  giveRod();
  setFields(bag.inv, { lambari: 10, tilapia: 6 });
  talk();
  expect(saidLines).toEqual(['px_of1', 'px_of2', 'ja_tem', 'px_fim']);
  expect([game.coins, bag.inv.peixefrito, bag.inv.lambari]).toEqual([180, 1, 5]);
  expect([playerMissions.missao, playerMissions.missoesFeitas]).toEqual([null, ['peixaria']]);

  playerMissions.missoesFeitas = [];
  startMission('peixaria', 0);
  // The first delivery left 5 lambaris and 3 tilápias, exactly enough for a second one. Holding
  // the lines keeps that delivery unfinished while the player taps again.
  heldLines = [];
  talk();
  heldLines.shift()?.(); // ends "ja_tem", so that his thanks begin
  // The last line is read before the two calls of talk(), which clear the list. Both taps must
  // stay silent while the thanks are still being spoken.
  expect([saidLines.at(-1), talk(), talk()]).toEqual(['px_fim', '', '']);
  // Ending a line may add another to the list, and this loop reaches that one too. One more
  // payment of 180 makes 360; paying for each tap would give more.
  for (const endLine of heldLines) endLine();
  expect([game.coins, bag.inv.lambari, playerMissions.missao]).toEqual([360, 0, null]);
});

test('Saturnino buys the pond’s fish for 20 % more than the market', () => {
  const { neighbour: neighbourDef } = findSaturnino();
  setFields(bag.inv, { lambari: 2, ovo: 3 });
  vizSell({ id: 'saturnino', k: 'lambari', n: 1 });
  // Eggs aren't among his wanted items, so this sale changes nothing: the 10 coins come from the
  // lambari, and all 3 eggs remain.
  vizSell({ id: 'saturnino', k: 'ovo', n: 1 });
  expect([game.coins, bag.inv.ovo]).toEqual([10, 3]);
  expect([vizPrice('lambari', neighbourDef), vizPrice('peixe', neighbourDef)]).toEqual([10, 1]); // the lowest price is 1
});
