import { beforeAll, beforeEach, expect, test } from 'vitest';
import { game } from '../../engine/core/game';
import { set } from '../../engine/core/set';
import { buildWorld } from '../../engine/world/build';
import { bag, newBag } from '../../farm/bag';
import { lineText, type Speaker } from '../../places/speech/lines';
import { FALA_BRAIN, type Talker } from '../../places/speech/near';
import { falaSay } from '../../places/speech/say';
import { markHeard } from '../../places/story/heard';
import { MISSOES, missaoPlaca, story } from '../../places/story/mission';
import '..';
import { CAMP, type CampDef, campOfertaDe } from './chain';
import { campPasso, campTake } from './course';
import { campOferta, receiveGoods } from './talk';

const said: string[] = [];
const who = (voz: string) =>
  ({ voz, nome: voz, headY: 2, at: () => ({ x: 0, z: 0 }), seen: () => true }) as Speaker;
const tonico = who('tonico') as Talker;
const bento = who('bento');

beforeAll(() => buildWorld());
beforeEach(() => {
  set(bag, newBag());
  set(game, { state: 'playing', coins: 0 });
  markHeard('tonicoFim');
  story.missoesFeitas = ['bosque'];
  said.length = 0;
  falaSay.replace((w, id, then, fin) => {
    said.push(id);
    if (lineText(w.voz, id) === undefined) throw new Error(`${w.voz} has no line ${id}`);
    fin?.();
    then?.();
  });
});

test('everything that the chain names is there', () => {
  const voices: Record<string, string> = { 'porto:0': 'bento', 'porto:3': 'lourdes' };
  const voiceOf = (giver = '') => voices[giver] ?? 'tonico';
  let before = 'bosque';
  for (const id of CAMP) {
    const { giver, after, offer, volta, aceita, recusa, steps } = MISSOES[id] as CampDef;
    expect(after).toBe(before);
    before = id;
    const lines = [...offer, volta, aceita, recusa].map((line) => [giver, line]);
    for (const { who, lembra, fim, jaTem, tonico } of steps) {
      lines.push([who ?? '', lembra], [who ?? '', fim], [who ?? '', jaTem], ['', tonico]);
    }
    for (const [by, line] of lines) if (line) expect(lineText(voiceOf(by), line)).toBeTruthy();
  }
});

test('goods in the bag make the card needless, and everything is paid once', () => {
  set(bag, { wood: 12 });
  bag.inv.gosma = 5;
  FALA_BRAIN.tonico?.conversa(tonico);
  expect(said).toEqual(['rede_of1', 'rede_of2', 'ja_tem', 'rede_fim']);
  campPasso();
  expect([game.coins, bag.wood, bag.inv.gosma, bag.inv.adubo]).toEqual([180, 0, 1, 3]);
  expect([story.missao, story.missoesFeitas]).toEqual([null, ['bosque', 'rede']]);
  game.day += 3; // he has rested
  expect([campOfertaDe()?.id, campOfertaDe('porto:0')]).toEqual(['encomenda', null]);
  expect(missaoPlaca()?.text).toBe('O Tonico tem um serviço para você');
});

test('who refuses is asked again, and a delivery waits for all the goods', () => {
  story.missoesFeitas.push('rede', 'encomenda');
  const offer = campOfertaDe('porto:0');
  if (!offer) throw new Error('The captain has nothing to offer.');
  const asked = () => {
    campOferta(bento, offer);
    const button = document.querySelector<HTMLElement>('#falaAnswers footer .btn:not(.plain)');
    return { button, again: document.querySelector('#falaAnswers .link') !== null };
  };
  expect(asked().again).toBe(false);
  document.querySelector<HTMLElement>('#falaAnswers footer .plain')?.click();
  const { button, again } = asked();
  expect([again, said.at(-1)]).toEqual([true, 'cap_volta']);
  button?.click();
  expect(story.missao?.id).toBe('capitao');
  const step = offer.steps[0];
  if (!step) throw new Error('It has no steps.');
  set(bag.inv, { ferro: 4, ouro: 1 });
  receiveGoods(bento, step);
  campTake();
  campPasso();
  expect([said.at(-1), bag.inv.ferro, story.missao?.step]).toEqual(['cap_lembra', 4, 0]);
  bag.inv.ferro = 5;
  receiveGoods(bento, step);
  expect([bag.inv.ferro, bag.inv.pregos, story.missao?.step]).toEqual([0, 1, 1]);
  expect(missaoPlaca()?.text).toBe(
    'Leve os pregos do capitão para o Tonico (1/1 pregos do capitão)',
  );
  FALA_BRAIN.tonico?.conversa(tonico);
  expect([bag.inv.pregos, story.missoesFeitas.at(-1)]).toEqual([0, 'capitao']);
  expect(said.slice(-2)).toEqual(['ilha_of1', 'ilha_of2']); // he goes on at once
});
