import { beforeAll, beforeEach, expect, test } from 'vitest';
import { game } from '../../engine/core/game';
import { leaveFarm } from '../../engine/core/later';
import type { Pos } from '../../engine/core/points';
import { SAVED_SECTIONS } from '../../engine/core/section';
import { set } from '../../engine/core/set';
import { STEPS } from '../../engine/core/steps';
import { buildWorld } from '../../engine/world/build';
import { bag, newBag } from '../../farm/bag';
import { shownWay, showWay } from '../../farm/building/placing';
import { moveTo } from '../../farm/doors';
import { toast } from '../../farm/page';
import type { Place } from '../../farm/place';
import { inside, player } from '../../farm/player';
import { useSpot } from '../../farm/use';
import '../../online/coop/acting';
import { coopBagOf } from '../../online/coop/bags';
import { handleRelayed, net, netSend, newPeer } from '../../online/net';
import { profile } from '../../shell/profile/profile';
import { findNeighbour } from '../neighbours/neighbours';
import { acceptFirstMission, handOverLetter, tonicoState } from '../neighbours/tonico';
import { campPendente, MISSOES, missaoPlaca, startMission, story } from './mission';
import { bauVovo, missaoColetou, portaSub } from './old-door';
import { markMissionGoal } from './sign';

const said: string[] = [];
toast.replace((text) => void said.push(text));
let way: string | null = null;
let goal: Pos | null = null;
showWay.replace((to, name = '') => {
  goal = to && { ...to };
  way = to && name;
});
shownWay.replace(() => goal);

beforeAll(() => buildWorld());
beforeEach(() => {
  set(bag, newBag());
  set(game, { state: 'playing', day: 3, t: 100, coins: 100 });
  profile.stats = {};
  inside.place = null;
  player.pos.set(0, 0, 0);
  said.length = 0;
  showWay(null);
});

/** Leaves the page and comes back. */
function reload() {
  const missao = SAVED_SECTIONS.missao?.write();
  const inv = { ...bag.inv };
  Object.assign(bag, newBag(), { inv });
  load(missao);
}
const load = (saved: unknown) => {
  const section = SAVED_SECTIONS.missao;
  if (!section) throw new Error('Missions are not kept.');
  section.load(read(saved), { fresh: false, raw: {} });
};
const read = (saved: unknown) => {
  const found = SAVED_SECTIONS.missao?.read['~standard'].validate(saved) as { value: unknown };
  return found.value;
};
const pass = (seconds: number) => {
  for (let t = 0; t < seconds; t += 0.1) {
    STEPS.bosque?.(0.1);
    STEPS.missões?.(0.1);
  }
};
const sign = () => document.querySelector('#missaoBox span')?.textContent;

test('the first mission is played to its end, with the page closed after every step', () => {
  expect([tonicoState(), missaoPlaca()]).toEqual(['oferta', null]);
  useSpot('porta_velha');
  acceptFirstMission();
  reload();
  expect([tonicoState(), story.missao?.step, way]).toEqual(['s1', 1, null]); // with empty hands
  pass(0.6);
  expect(sign()).toBe('Leve 5 cenouras para a Dona Marta: ela guarda a chave');

  const marta = findNeighbour('marta');
  player.pos.set((marta?.body.x ?? 0) + 3, 0, marta?.body.z ?? 0);
  bag.inv.cenoura = 4;
  pass(1);
  expect([story.missao?.step, portaSub()]).toEqual([1, 'Trancada: falta a chave']);
  player.pos.set(0, 0, 0);
  bag.inv.cenoura = 7;
  pass(1);
  expect(way).toBe('Dona Marta');
  player.pos.set((marta?.body.x ?? 0) + 3, 0, marta?.body.z ?? 0);
  pass(2);
  expect([bag.inv.cenoura, bag.inv.chave_velha, way]).toEqual([2, 1, 'Porta velha']);
  reload();
  expect([tonicoState(), portaSub()]).toEqual(['s2', 'Abrir com a chave velha']);

  useSpot('porta_velha');
  expect([story.missao?.step, way]).toEqual([3, null]);
  missaoColetou();
  reload();
  expect(missaoPlaca()?.text).toBe('Colete 6 cogumelos azuis no bosque (1/6)');
  bauVovo({});
  expect(bag.inv.carta_vovo).toBe(0);
  for (let n = 0; n < 9; n++) missaoColetou();
  expect([story.missao?.step, story.missao?.n]).toEqual([4, 6]);
  reload();
  bauVovo({});
  bauVovo({});
  expect([game.coins, bag.inv.gosma, bag.inv.carta_vovo, way]).toEqual([160, 3, 1, 'Tonico']);
  delete bag.inv.carta_vovo; // as in a farm from before it was an item
  reload();
  expect([tonicoState(), bag.inv.carta_vovo, bag.inv.chave_velha]).toEqual(['s5', 1, 1]);
  handOverLetter();
  handOverLetter();
  expect([game.coins, bag.inv.adubo, bag.inv.carta_vovo, bag.inv.chave_velha]).toEqual([
    460, 5, 0, 0,
  ]);
  reload();
  expect([tonicoState(), story.missoesFeitas, way]).toEqual(['feito', ['bosque'], null]);
  expect(portaSub()).toBe('Entrar no bosque escondido');
  expect(said).toContain('Uma porta velha, trancada. Quem sabe o Tonico conhece essa história?');
});

test('a guest plays his own, and only he is told of it', () => {
  const sent: { fx?: [string][] }[] = [];
  const end = netSend.replace((frame) => {
    sent.push((frame as { d: (typeof sent)[0] }).d);
    return true;
  });
  set(net, { mode: 'host', hostId: 1, me: { id: 1, nick: 'Ana' } });
  net.peers.set(7, newPeer(7, 'Beto'));
  const c = { x: 960, z: 400, y: 0, tool: 'machado' };
  const ask = (wish: object) => handleRelayed(7, { k: 'do', d: { c, ...wish } });
  ask({ a: 'missao', act: 'aceitar' });
  const his = coopBagOf(7);
  his.inv.cenoura = 5;
  ask({ a: 'missao', act: 'chave' });
  ask({ a: 'missao', act: 'chave' });
  ask({ a: 'porta_velha' });
  expect([story.missao, bag.inv.chave_velha, way]).toEqual([null, 0, null]);
  const { missao, inv } = coopBagOf(7);
  expect([missao.m?.step, inv.cenoura, inv.chave_velha]).toEqual([3, 0, 1]);
  const shown = sent.flatMap(({ fx = [] }) => fx.map(([name]) => name));
  expect(shown.filter((name) => name.startsWith('missao'))).toEqual([
    'missaoAviso',
    'missaoAviso',
    'missaoFala',
  ]);
  set(net, { mode: null, hostId: 0 });
  net.peers.clear();
  end();
});

test('another mission is not moved on by the door, the chest or Dona Marta', () => {
  MISSOES.outra = { title: 'Outra', giver: 'tonico', reward: {} };
  expect([startMission('outra', 1), startMission('bosque', 1)]).toEqual([true, false]);
  bag.inv.cenoura = 9;
  const marta = findNeighbour('marta');
  player.pos.set(marta?.body.x ?? 0, 0, marta?.body.z ?? 0);
  pass(1);
  useSpot('porta_velha');
  bauVovo({});
  acceptFirstMission();
  expect([story.missao?.id, story.missao?.step, bag.inv.cenoura]).toEqual(['outra', 1, 9]);
  expect(tonicoState()).toBe('ocupado');
  delete MISSOES.outra;
  reload(); // its row is gone
  expect(story.missao).toBeNull();
});

test('who comes back to his farm is led on, unless he goes somewhere already', () => {
  bag.inv.cenoura = 5;
  acceptFirstMission();
  const comesBack = () => {
    const saved = SAVED_SECTIONS.missao?.write();
    leaveFarm();
    load(saved);
    showWay(null);
    pass(0.6);
    return way;
  };
  expect(comesBack()).toBe('Dona Marta');
  const end = shownWay.replace(() => ({ x: 5, z: 5 }));
  expect(comesBack()).toBeNull();
  end();
});

test('goods lead to who asks for them, but nobody away from a goal of his own', () => {
  acceptFirstMission();
  const carrying = (carrots: number) => {
    bag.inv.cenoura = carrots;
    pass(0.6);
    return way;
  };
  const outOfTheMine = () => {
    inside.place = { where: 2 } as Place;
    moveTo(null);
    return way;
  };
  expect([carrying(5), carrying(4), outOfTheMine()]).toEqual(['Dona Marta', null, null]);
  markMissionGoal(); // whoever asks is shown the way in any case
  expect([way, carrying(5)]).toEqual(['Dona Marta', 'Dona Marta']);
  for (const own of ['Celeiro', 'Dona Marta']) {
    showWay({ x: 5, z: 5 }, own);
    expect([carrying(4), outOfTheMine(), carrying(5), outOfTheMine()]).toEqual(Array(4).fill(own));
  }
  showWay(null);
  expect(outOfTheMine()).toBe('Dona Marta');
});

test('what a farm says of missions is read with care', () => {
  const m = { id: 'bosque', step: 3, n: 2, flags: { chave: true }, since: 5 };
  for (const [saved, running, done] of [
    [{ v: 2, m, f: ['rede'] }, m, ['rede']],
    [{ m, f: ['bosque', 'rede'] }, null, ['rede']], // the first mission was another one then
    [{ v: 2, m: { ...m, n: 'muito', flags: 7 }, f: 3 }, { ...m, n: 0, flags: {} }, []],
    [{ v: 2, m: { ...m, step: 9 } }, { ...m, step: 1, n: 0, flags: {} }, []],
    [{ v: 2, m: { ...m, step: -1 }, f: [4, 'bosque'] }, null, ['bosque']],
    [{ v: 2, m: { ...m, id: 'toString' } }, null, []],
  ] as const) {
    load(saved);
    expect([story.missao, story.missoesFeitas]).toEqual([running, done]);
  }
});

test('the sign shows an offer while no mission runs, and hides in menus', () => {
  const end = campPendente.replace(() => ({ title: 'Nova missão', text: 'Fale com o Tonico' }));
  pass(0.6);
  const box = document.getElementById('missaoBox');
  const news = () => box?.querySelector('.news')?.textContent;
  expect([box?.hidden, box?.classList.contains('nova'), sign(), news()]).toEqual([
    false,
    true,
    undefined,
    '1',
  ]);
  box?.querySelector('button')?.click(); // an offer comes folded
  expect([sign(), way]).toEqual(['Fale com o Tonico', null]);
  box?.querySelector<HTMLElement>('.mb-min')?.click();
  expect([sign(), news()]).toEqual([undefined, undefined]);
  game.state = 'panel';
  pass(0.6);
  expect(box?.hidden).toBe(true);
  end();
  game.state = 'playing';
  pass(0.6);
  expect(box?.hidden).toBe(true);
});
