import { beforeAll, beforeEach, expect, test } from 'vitest';
import { game } from '../../engine/core/game';
import type { Pos } from '../../engine/core/points';
import { SAVED_SECTIONS } from '../../engine/core/section';
import { setFields } from '../../engine/core/set';
import { FRAME_STEPS } from '../../engine/core/steps';
import { leaveFarm } from '../../engine/core/timers';
import { buildWorld } from '../../engine/world/build';
import { bag, newBag } from '../../farm/bag';
import { currentDestination, showWay } from '../../farm/building/placing';
import { movePlayerTo } from '../../farm/doors';
import { toast } from '../../farm/page';
import type { Place } from '../../farm/place';
import { inside, player } from '../../farm/player';
import { useSpot } from '../../farm/use';
import '../../online/coop/acting';
import { coopBagOf } from '../../online/coop/bags';
import { handleRelayedMessage, net, netSend, newPeer } from '../../online/net';
import { profile } from '../../shell/profile/profile';
import { findNeighbour } from '../neighbours/neighbours';
import { acceptFirstMission, firstMissionState, handOverLetter } from '../neighbours/tonico';
import { campPendente, MISSOES, missaoPlaca, playerMissions, startMission } from './mission';
import { markMissionDestination } from './mission-box';
import { bauVovo, missaoColetou, portaSub } from './old-door';

const toasts: string[] = [];
toast.replace((text) => void toasts.push(text));
let wayName: string | null = null;
let wayTarget: Pos | null = null;
showWay.replace((to, name = '') => {
  wayTarget = to && { ...to };
  wayName = to && name;
});
currentDestination.replace(() => wayTarget);

beforeAll(() => buildWorld());
beforeEach(() => {
  setFields(bag, newBag());
  setFields(game, { state: 'playing', day: 3, timeOfDay: 100, coins: 100 });
  profile.stats = {};
  inside.place = null;
  player.pos.set(0, 0, 0);
  toasts.length = 0;
  showWay(null);
});

/** Saves the missions and loads them again, as when the page is closed and opened. */
function reload() {
  const missao = SAVED_SECTIONS.missao?.write();
  const inv = { ...bag.inv };
  Object.assign(bag, newBag(), { inv });
  load(missao);
}
const load = (saved: unknown) => {
  const section = SAVED_SECTIONS.missao;
  if (!section) throw new Error('Missions are not saved.');
  section.load(readSaved(saved), { isNew: false, savedData: {} });
};
const readSaved = (saved: unknown) => {
  const result = SAVED_SECTIONS.missao?.read['~standard'].validate(saved) as { value: unknown };
  return result.value;
};
const simulate = (seconds: number) => {
  for (let time = 0; time < seconds; time += 0.1) {
    FRAME_STEPS.bosque?.(0.1);
    FRAME_STEPS.missões?.(0.1);
  }
};
const signText = () => document.querySelector('#missaoBox span')?.textContent;

test('the first mission can be finished, even if the page is reloaded after every step', () => {
  expect([firstMissionState(), missaoPlaca()]).toEqual(['oferta', null]);
  useSpot('porta_velha');
  acceptFirstMission();
  reload();
  expect([firstMissionState(), playerMissions.missao?.step, wayName]).toEqual(['s1', 1, null]); // no way is shown, because the player has no carrots yet
  simulate(0.6);
  expect(missaoPlaca()?.text).toBe('Leve 5 cenouras para a Dona Marta: ela guarda a chave');

  const marta = findNeighbour('marta');
  player.pos.set((marta?.collider.x ?? 0) + 3, 0, marta?.collider.z ?? 0);
  bag.inv.cenoura = 4;
  simulate(1);
  expect([playerMissions.missao?.step, portaSub()]).toEqual([1, 'Trancada: falta a chave']);
  player.pos.set(0, 0, 0);
  bag.inv.cenoura = 7;
  simulate(1);
  expect(wayName).toBe('Dona Marta');
  player.pos.set((marta?.collider.x ?? 0) + 3, 0, marta?.collider.z ?? 0);
  simulate(2);
  expect([bag.inv.cenoura, bag.inv.chave_velha, wayName]).toEqual([2, 1, 'Porta velha']);
  reload();
  expect([firstMissionState(), portaSub()]).toEqual(['s2', 'Abrir com a chave velha']);

  useSpot('porta_velha');
  expect([playerMissions.missao?.step, wayName]).toEqual([3, null]);
  missaoColetou();
  reload();
  expect(missaoPlaca()?.text).toBe('Colete 6 cogumelos azuis no bosque (1/6)');
  bauVovo({});
  expect(bag.inv.carta_vovo).toBe(0);
  for (let i = 0; i < 9; i++) missaoColetou();
  expect([playerMissions.missao?.step, playerMissions.missao?.n]).toEqual([4, 6]);
  reload();
  bauVovo({});
  bauVovo({});
  expect([game.coins, bag.inv.gosma, bag.inv.carta_vovo, wayName]).toEqual([160, 3, 1, 'Tonico']);
  delete bag.inv.carta_vovo; // as in older saved games, in which the letter was no item
  reload();
  expect([firstMissionState(), bag.inv.carta_vovo, bag.inv.chave_velha]).toEqual(['s5', 1, 1]);
  handOverLetter();
  handOverLetter();
  expect([game.coins, bag.inv.adubo, bag.inv.carta_vovo, bag.inv.chave_velha]).toEqual([
    460, 5, 0, 0,
  ]);
  reload();
  acceptFirstMission();
  expect([firstMissionState(), playerMissions.missoesFeitas, wayName]).toEqual([
    'feito',
    ['bosque'],
    null,
  ]);
  expect(portaSub()).toBe('Entrar no bosque escondido');
  expect(toasts).toContain('Uma porta velha, trancada. Quem sabe o Tonico conhece essa história?');
});

test('a guest has their own mission, and only the guest sees its messages', () => {
  const sentFrames: { fx?: [string][] }[] = [];
  const restoreSend = netSend.replace((frame) => {
    sentFrames.push((frame as { d: (typeof sentFrames)[0] }).d);
    return true;
  });
  setFields(net, { role: 'host', hostId: 1, me: { id: 1, nick: 'Ana' } });
  net.peers.set(7, newPeer(7, 'Beto'));
  const guestState = { x: 960, z: 400, y: 0, tool: 'machado' };
  const sendDeed = (deed: object) =>
    handleRelayedMessage(7, { k: 'do', d: { c: guestState, ...deed } });
  sendDeed({ a: 'missao', act: 'aceitar' });
  const guestBag = coopBagOf(7);
  guestBag.inv.cenoura = 5;
  sendDeed({ a: 'missao', act: 'chave' });
  sendDeed({ a: 'missao', act: 'chave' });
  sendDeed({ a: 'porta_velha' });
  expect([playerMissions.missao, bag.inv.chave_velha, wayName]).toEqual([null, 0, null]);
  const { missao, inv } = coopBagOf(7);
  expect([missao.m?.step, inv.cenoura, inv.chave_velha]).toEqual([3, 0, 1]);
  const effects = sentFrames.flatMap(({ fx = [] }) => fx.map(([name]) => name));
  expect(effects.filter((name) => name.startsWith('missao'))).toEqual([
    'missaoAviso',
    'missaoAviso',
    'missaoFala',
  ]);
  setFields(net, { role: null, hostId: 0 });
  net.peers.clear();
  restoreSend();
});

test('door, chest and Dona Marta do not advance another mission', () => {
  MISSOES.outra = { title: 'Outra', giver: 'tonico', reward: {} };
  expect([startMission('outra', 1), startMission('bosque', 1)]).toEqual([true, false]);
  bag.inv.cenoura = 9;
  const marta = findNeighbour('marta');
  player.pos.set(marta?.collider.x ?? 0, 0, marta?.collider.z ?? 0);
  simulate(1);
  useSpot('porta_velha');
  bauVovo({});
  acceptFirstMission();
  expect([playerMissions.missao?.id, playerMissions.missao?.step, bag.inv.cenoura]).toEqual([
    'outra',
    1,
    9,
  ]);
  expect(firstMissionState()).toBe('ocupado');
  delete MISSOES.outra;
  reload(); // the mission no longer exists
  expect(playerMissions.missao).toBeNull();
});

test('a loaded farm shows the way to the mission, unless the map already shows another way', () => {
  bag.inv.cenoura = 5;
  acceptFirstMission();
  const returnToFarm = () => {
    const saved = SAVED_SECTIONS.missao?.write();
    leaveFarm();
    load(saved);
    showWay(null);
    simulate(0.6);
    return wayName;
  };
  expect(returnToFarm()).toBe('Dona Marta');
  const restoreTarget = currentDestination.replace(() => ({ x: 5, z: 5 }));
  expect(returnToFarm()).toBeNull();
  restoreTarget();
});

test("the way to the recipient is shown once the player has the goods, but never replaces the player's own destination", () => {
  acceptFirstMission();
  const wayWithCarrots = (carrots: number) => {
    bag.inv.cenoura = carrots;
    simulate(0.6);
    return wayName;
  };
  const wayAfterMine = () => {
    inside.place = { placeType: 2 } as Place;
    movePlayerTo(null);
    return wayName;
  };
  expect([wayWithCarrots(5), wayWithCarrots(4), wayAfterMine()]).toEqual([
    'Dona Marta',
    null,
    null,
  ]);
  markMissionDestination(); // the player asks for the way, so it is shown without the goods
  expect([wayName, wayWithCarrots(5)]).toEqual(['Dona Marta', 'Dona Marta']);
  for (const ownTarget of ['Celeiro', 'Dona Marta']) {
    showWay({ x: 5, z: 5 }, ownTarget);
    expect([wayWithCarrots(4), wayAfterMine(), wayWithCarrots(5), wayAfterMine()]).toEqual(
      Array(4).fill(ownTarget),
    );
  }
  showWay(null);
  expect(wayAfterMine()).toBe('Dona Marta');
});

test('invalid fields of saved missions are repaired', () => {
  const mission = { id: 'bosque', step: 3, n: 2, flags: { chave: true }, since: 5 };
  for (const [saved, running, done] of [
    [{ v: 2, m: mission, f: ['rede'] }, mission, ['rede']],
    [{ m: mission, f: ['bosque', 'rede'] }, null, ['rede']], // in version 1 the first mission was a different one
    [{ v: 2, m: { ...mission, n: 'muito', flags: 7 }, f: 3 }, { ...mission, n: 0, flags: {} }, []],
    [{ v: 2, m: { ...mission, step: 9 } }, { ...mission, step: 1, n: 0, flags: {} }, []],
    [{ v: 2, m: { ...mission, step: -1 }, f: [4, 'bosque'] }, null, ['bosque']],
    [{ v: 2, m: { ...mission, id: 'toString' } }, null, []],
  ] as const) {
    load(saved);
    expect([playerMissions.missao, playerMissions.missoesFeitas]).toEqual([running, done]);
  }
});

test('the mission box shows an offer while no mission runs, and is hidden in panels', () => {
  const restoreOffer = campPendente.replace(() => ({ text: 'Fale com o Tonico' }));
  simulate(0.6);
  const box = document.getElementById('missaoBox');
  const newsBadge = () => box?.querySelector('.news')?.textContent;
  expect([box?.hidden, box?.classList.contains('nova'), signText(), newsBadge()]).toEqual([
    false,
    true,
    undefined,
    '1',
  ]);
  box?.querySelector('button')?.click(); // an offer starts collapsed
  expect([signText(), wayName]).toEqual(['Fale com o Tonico', null]);
  box?.querySelector<HTMLElement>('.mb-min')?.click();
  expect([signText(), newsBadge()]).toEqual([undefined, undefined]);
  game.state = 'panel';
  simulate(0.6);
  expect(box?.hidden).toBe(true);
  restoreOffer();
  game.state = 'playing';
  simulate(0.6);
  expect(box?.hidden).toBe(true);
});
