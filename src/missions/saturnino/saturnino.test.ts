import { beforeAll, beforeEach, expect, test } from 'vitest';
import { game } from '../../engine/core/game';
import { set } from '../../engine/core/set';
import { buildWorld } from '../../engine/world/build';
import { bag, newBag } from '../../farm/bag';
import { findNeighbour } from '../../places/neighbours/neighbours';
import { falaGuest } from '../../places/neighbours/tonico';
import { vizPrice, vizSell } from '../../places/neighbours/trade';
import { removeAnswers } from '../../places/speech/answers';
import { lineText } from '../../places/speech/lines';
import { FALA_BRAIN } from '../../places/speech/near';
import { falaSay } from '../../places/speech/say';
import { markHeard } from '../../places/story/heard';
import { missaoPlaca, startMission, story } from '../../places/story/mission';
import { giveRod, rodSection } from '../../production/fishing/rod';
import { profile } from '../../shell/profile/profile';
import '..';
import { aproxEntrega } from '../marks/heads';

const said: string[] = [];
/** Lines wait here while the test holds them. */
let held: (() => void)[] | null = null;

beforeAll(() => buildWorld());
beforeEach(() => {
  set(bag, newBag());
  set(game, { state: 'playing', coins: 0, t: 100 });
  profile.stats = {};
  rodSection.load(false, { fresh: false, raw: {} });
  removeAnswers();
  said.length = 0;
  held = null;
  falaSay.replace((w, id, then, fin) => {
    said.push(id);
    if (lineText(w.voz, id) === undefined) throw new Error(`${w.voz} has no line ${id}`);
    const end = () => {
      fin?.();
      then?.();
    };
    if (held) held.push(end);
    else end();
  });
});

const him = () => {
  const w = findNeighbour('saturnino');
  if (!w) throw new Error('Nobody stands there.');
  return w;
};
const calls = () => FALA_BRAIN.saturnino?.temAlgo();
/** Talks with him; what he says, and what can be answered. */
function talk() {
  said.length = 0;
  removeAnswers();
  FALA_BRAIN.saturnino?.conversa(him());
  return said.join(' ');
}
const buttons = () => [...document.querySelectorAll<HTMLElement>('#falaAnswers .btn')];
const answer = (text: string) =>
  buttons()
    .find((b) => b.textContent?.includes(text))
    ?.click();

test('he tells who he is, and gives work only to somebody with a rod and free hands', () => {
  const mine = falaGuest.replace(() => true); // a guest whose missions haven't come
  expect([calls(), talk(), buttons().length]).toEqual([false, expect.stringMatching(/^oi/), 0]);
  mine();
  expect([calls(), talk(), buttons().length, calls()]).toEqual([true, 'apres1 apres2', 3, false]);
  answer('serviço');
  expect([said.at(-1), story.missao]).toEqual(['sem_vara', null]);
  giveRod();
  expect(calls()).toBe(true);
  startMission('rede', 0);
  expect([calls(), talk()]).toEqual([false, expect.stringMatching(/^papo[12]$/)]);
  answer('serviço');
  expect([said.at(-1), story.missao?.id]).toEqual(['ocupado', 'rede']);
  story.missao = null;
  expect(talk()).toBe('px_of1 px_of2');
  answer('Agora não');
  expect([said.at(-1), calls()]).toEqual(['recusa', false]); // he doesn't press
  talk();
  answer('serviço');
  answer('Aceitar');
  expect(said.slice(-2)).toEqual(['px_volta', 'combinado']);
  set(bag.inv, { lambari: 9 });
  expect(missaoPlaca()?.text).toMatch(/ao lado da mina \(5\/5 lambaris · 0\/3 tilápias\)$/);
  expect(aproxEntrega('saturnino')).toEqual({ kind: 'espera', k: 'lambari', h: 5, n: 8 });
  expect([talk(), buttons().length]).toEqual(['px_lembra', 2]);
});

test('who has the fish already is paid at once, and once, however often he taps', () => {
  markHeard('of_saturnino');
  giveRod();
  set(bag.inv, { lambari: 10, tilapia: 6 });
  talk();
  expect(said).toEqual(['px_of1', 'px_of2', 'ja_tem', 'px_fim']);
  expect([game.coins, bag.inv.peixefrito, bag.inv.lambari]).toEqual([180, 1, 5]);
  expect([story.missao, story.missoesFeitas]).toEqual([null, ['peixaria']]);

  story.missoesFeitas = [];
  startMission('peixaria', 0);
  held = [];
  talk();
  held.shift()?.(); // he has seen it all, and begins his thanks
  expect([said.at(-1), talk(), talk()]).toEqual(['px_fim', '', '']);
  for (const end of held) end();
  expect([game.coins, bag.inv.lambari, story.missao]).toEqual([360, 0, null]);
});

test('he buys the fish of the pond, a fifth over the market', () => {
  const { v } = him();
  set(bag.inv, { lambari: 2, ovo: 3 });
  vizSell({ id: 'saturnino', k: 'lambari', n: 1 });
  vizSell({ id: 'saturnino', k: 'ovo', n: 1 });
  expect([game.coins, bag.inv.ovo]).toEqual([10, 3]);
  expect([vizPrice('lambari', v), vizPrice('peixe', v)]).toEqual([10, 1]); // never for nothing
});
