import { beforeAll, beforeEach, expect, test } from 'vitest';
import { game } from '../../engine/core/game';
import { SAVED_SECTIONS } from '../../engine/core/section';
import { setFields } from '../../engine/core/set';
import { buildWorld } from '../../engine/world/build';
import { bag, newBag } from '../../farm/bag';
import '../../online/coop/acting';
import { bags, coopBagOf, takeTemporaryBag } from '../../online/coop/bags';
import { handleRelayedMessage, net, netSend, newPeer } from '../../online/net';
import { ilha } from '../../places/island/island';
import { falaGuest } from '../../places/neighbours/tonico';
import { hasHeardStory } from '../../places/story/heard-stories';
import { profile } from '../../shell/profile/profile';
import '..';

netSend.replace(() => true);
beforeAll(() => buildWorld());
beforeEach(() => {
  setFields(bag, newBag());
  setFields(game, { state: 'playing', day: 9, coins: 0 });
  setFields(net, { role: 'host', hostId: 1, me: { id: 1, nick: 'Ana' } });
  bags.clear();
  for (const id of [7, 8]) net.peers.set(id, newPeer(id, `P${id}`));
  profile.stats = {};
});

const position = { x: 0, z: 0, y: 0, tool: 'machado' };
const requestDeeds = (playerId: number, ...deeds: object[]) => {
  for (const requestedDeed of deeds)
    handleRelayedMessage(playerId, { k: 'do', d: { c: position, ...requestedDeed } });
};

test('two guests who deliver at the same moment, both twice, are paid once each', () => {
  for (const id of [7, 8]) {
    const friendBag = coopBagOf(id);
    friendBag.missao.f.push('bosque');
    setFields(friendBag, { wood: 30 });
    friendBag.inv.gosma = 9;
  }
  const netStep = { id: 'rede', step: 0 };
  const handOver = { a: 'campEntrega', ...netStep };
  const finishStep = { a: 'campPasso', ...netStep };
  requestDeeds(
    7,
    { a: 'ouviu', k: 'of_rede' },
    { a: 'campInicia', id: 'rede' },
    handOver,
    handOver,
  );
  requestDeeds(8, finishStep, { a: 'campInicia', id: 'rede' }, finishStep, handOver);
  for (const id of [7, 8, 7, 8]) requestDeeds(id, finishStep);
  for (const id of [7, 8]) {
    expect(coopBagOf(id)).toMatchObject({ wood: 18, missao: { m: null, f: ['bosque', 'rede'] } });
  }
  expect([game.coins, profile.stats.missoes, bag.missao.f]).toEqual([360, 2, []]);
  expect([coopBagOf(7).missao.fs, coopBagOf(8).missao.fs, bag.missao.fs]).toEqual([
    { of_rede: 1 },
    {},
    {},
  ]);
});

test('an item from a mission can’t be put into the chest, and a lost one still counts as owned', () => {
  const friendBag = coopBagOf(7);
  friendBag.missao.f.push('bosque', 'rede', 'encomenda');
  setFields(friendBag.inv, { ferro: 5, ouro: 1 });
  const [forgeStep, nailsStep] = [0, 1].map((step) => ({ id: 'capitao', step }));
  requestDeeds(7, { a: 'campInicia', id: 'capitao' }, { a: 'campEntrega', ...nailsStep });
  requestDeeds(7, { a: 'campEntrega', ...forgeStep }, { a: 'campPasso', ...forgeStep });
  requestDeeds(7, { a: 'chest', dir: 'put', k: 'pregos', n: 1 });
  expect([friendBag.inv.ferro, friendBag.inv.pregos, friendBag.missao.m?.step]).toEqual([0, 1, 1]);
  friendBag.inv.pregos = 0; // older versions allowed that
  requestDeeds(7, { a: 'campEntrega', ...nailsStep }, { a: 'campPasso', ...nailsStep });
  expect([friendBag.inv.pregos, friendBag.missao.f.at(-1)]).toEqual([0, 'capitao']);
});

test('a guest has missions, and sees their repairs on the island, as soon as their own have arrived from the host', () => {
  setFields(net, { role: 'guest', hostId: 7 });
  takeTemporaryBag();
  expect([falaGuest(), hasHeardStory('of_rede')]).toEqual([true, true]); // nothing is told before that
  handleRelayedMessage(7, {
    k: 'bag',
    b: { missao: { v: 2, f: ['bosque', 'reparo1'], fs: { tonicoFim: 1 } } },
  });
  expect([falaGuest(), hasHeardStory('tonicoFim'), hasHeardStory('of_rede')]).toEqual([
    false,
    true,
    false,
  ]);
  expect(ilha.stage).toBe(1);
});

test('stories that older saved games kept among the counters still count as heard', () => {
  profile.stats = { tonicoFim: 1, of_rede: 1, missoes: 2 } as typeof profile.stats;
  SAVED_SECTIONS.missao?.load(undefined, { isNew: false, savedData: {} });
  expect([hasHeardStory('tonicoFim'), hasHeardStory('of_rede'), profile.stats]).toEqual([
    true,
    true,
    { missoes: 2 },
  ]);
});
