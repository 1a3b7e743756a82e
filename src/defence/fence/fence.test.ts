import { afterEach, beforeEach, expect, test } from 'vitest';
import { set } from '../../engine/core/set';
import '.';
import { game } from '../../engine/core/game';
import { randomSource } from '../../engine/core/random';
import { STEPS } from '../../engine/core/steps';
import { buildFence } from '../../engine/world/fence';
import { owned, playerLevel } from '../../engine/world/land';
import { updateAct } from '../../farm/actions';
import { addAnimal, animals, removeAnimal } from '../../farm/animals/animals';
import { bag, newBag } from '../../farm/bag';
import { clearTiles, createTilledBed, getTile } from '../../farm/beds';
import { addBuilding, clearBuildings, relocateBuilding } from '../../farm/building/building';
import { DAY_LEN } from '../../farm/clock';
import { updateSlimes } from '../../farm/haunts/behaviour';
import { fenceSleep } from '../../farm/haunts/coming';
import { type Slime, slimes, spawnSlime } from '../../farm/haunts/haunt';
import { calmMode, clearHaunts } from '../../farm/night';
import { toast } from '../../farm/page';
import { player } from '../../farm/player';
import { toolWear } from '../../farm/tools';
import { coopBagOf } from '../../online/coop/bags';
import '../../online/coop/acting';
import { handleRelayed, net, netSend, newPeer } from '../../online/net';
import { landJoins } from '../../shell/land-panel';
import { fenceUse, fenceVerbAt } from './aim';
import { fence, fenceLoad, fenceSave, findPiece } from './fence';
import { fenceToggle } from './gates';
import { FENCE_DEEDS, fixCost } from './hammer';
import type { FencePiece } from './piece';
import { hammering } from './work';

const said: string[] = [];
const worn: string[] = [];
let undo: (() => void)[] = [];

const GATES = ['120,0', '-120,0', '0,120', '0,-120'];
const piece = (id: string) => findPiece(id) as FencePiece;

beforeEach(() => {
  said.length = worn.length = 0;
  undo = [
    toast.replace((text) => void said.push(text)),
    toolWear.replace((tool) => void worn.push(tool)),
    calmMode.replace(() => false),
    playerLevel.replace(() => 6),
  ];
  set(game, { state: 'playing', day: 1, t: DAY_LEN, nightSpawned: 99, coins: 100 });
  game.time += 100;
  Object.assign(bag, newBag(), { wood: 20 });
  set(player, { tool: 'machado', act: null, hp: 100 });
  player.pos.set(0, 0, -8);
  owned.clear();
  owned.add('0,0');
  buildFence();
  fenceLoad();
});
afterEach(() => {
  for (const back of undo.reverse()) back();
  clearHaunts();
  clearTiles();
  clearBuildings();
  for (const a of [...animals]) removeAnimal(a);
  randomSource.next = Math.random;
});

/** Lets the game go on until something is so, or for some seconds; how many passed. */
function until(done: () => boolean, most = 60, dt = 1 / 60): number {
  let t = 0;
  for (; t < most && !done(); t += dt) {
    game.time += dt;
    updateAct(dt);
    updateSlimes(dt);
    STEPS.cerca?.(dt);
  }
  return t;
}

function haunt(kind: string, x: number, z: number): Slime {
  spawnSlime(kind, { x, z });
  return set(slimes.at(-1) as Slime, { pos: { x, z }, spawn: 1 });
}

test('every side of the farm is cut into pieces that are known by their places', () => {
  const east = fence.secs.filter(({ nx }) => nx === 1).map(({ id }) => id);
  expect(east).toEqual(
    ['-107', '-80', '-53', '-26', '26', '53', '80', '107'].map((z) => `s120,${z}`),
  );
  expect([fence.secs.length, fence.doors.length, piece('s120,26').hp]).toEqual([32, 4, 40]);
});

test('a kept fence is the same again, and one from before its pieces had strengths too', () => {
  const kept = {
    l: { 's120,26': 3, 'g0,120': 4 },
    h: { 's120,26': 20, 's120,53': 0, 'g0,120': 300 },
    g: ['0,120', '120,0'],
    o: ['0,120'],
  };
  fenceLoad(kept);
  expect(fenceSave()).toEqual({ ...kept, g: ['120,0', '0,120'] });
  expect([piece('g0,120').max, piece('s120,53').broken]).toEqual([563, true]);

  // what barely stands is not kept as broken
  piece('s120,26').hp = 0.3;
  expect(fenceSave().h['s120,26']).toBe(1);

  fenceLoad({ t: 3, h: {}, g: ['0,120'], o: [] });
  const { l = {} } = fenceSave();
  expect([Object.keys(l).length, l['g0,120'], l['s120,26']]).toEqual([33, 3, 3]);
  // a new gate there is a plain one, and stays so when the fence is built anew
  FENCE_DEEDS.gate({ id: 'g120,0', tier: 1 });
  buildFence();
  expect(piece('g120,0')).toMatchObject({ built: true, tier: 1 });
});

test('what was better than plain moves out with the land, and damage elsewhere stays', () => {
  const l = Object.fromEntries(fence.secs.filter(({ nx }) => nx === 1).map(({ id }) => [id, 3]));
  const h = { 's120,26': 5, 's-120,26': 7, 'g0,120': 20 };
  fenceLoad({ l: { ...l, 'g120,0': 2 }, h, g: ['120,0', '0,120'], o: ['120,0'] });
  landJoins('1,0');
  owned.add('1,0');
  buildFence();

  expect([fence.secs.length, findPiece('s120,26')]).toEqual([48, null]);
  expect(piece('s360,26')).toMatchObject({ tier: 3, hp: 220 });
  expect(piece('g360,0')).toMatchObject({ tier: 2, hp: 125, built: true });
  expect(fenceSave()).toMatchObject({ h: { 's-120,26': 7, 'g0,120': 20 }, o: ['360,0'] });
  expect(piece('g240,120').built).toBe(false);
});

test('a haunt batters the piece that holds it back until it breaks, and comes in', () => {
  fenceLoad({ l: {}, h: {}, g: GATES, o: [] });
  createTilledBed(1, 1, { crop: 'cenoura' });
  const s = haunt('comum', 5.3, 16);
  until(() => s.bite !== null);
  const p = s.bite as FencePiece;
  expect(said).toEqual(['Um espantalho assombrado está batendo na cerca!']);
  expect(until(() => p.hp < 40)).toBeCloseTo(0.47, 1);
  expect(p.hp).toBe(39.25);
  expect(until(() => p.broken)).toBeCloseTo(39.75, 0);
  expect(said[1]).toBe(
    'Um espantalho assombrado quebrou um pedaço da cerca! Conserte com o martelo.',
  );
  until(() => !getTile(1, 1)?.crop);
  expect(getTile(1, 1)?.crop).toBeFalsy();
  expect(fence.secs.filter(({ hp, max }) => hp < max)).toEqual([p]);
});

test('strong pieces hold, and an open gate lets everybody in', () => {
  const l = Object.fromEntries(fence.secs.map(({ id }) => [id, 4]));
  fenceLoad({ l: { ...l, 'g0,120': 4 }, h: {}, g: GATES, o: [] });
  createTilledBed(1, 1, { crop: 'cenoura' });
  const s = haunt('grande', 1, 16);
  until(() => false, 40);
  expect([s.pos.z > 12, getTile(1, 1)?.crop?.type]).toEqual([true, 'cenoura']);

  const gate = piece('g0,120');
  const { hp } = gate;
  fenceToggle(gate);
  until(() => s.pos.z < 11, 15);
  expect([s.pos.z < 11, gate.open, gate.hp]).toEqual([true, 1, hp]);
});

test.each([
  ['an opening without a gate lets all of them in', 1, ['0,120'], 3, { left: 3, broke: 0 }],
  ['plain wood breaks, and two still come in', 1, GATES, 3, { left: 2, broke: 1 }],
  ['stone holds', 3, GATES, 3, { left: 0, broke: 0, held: 1 }],
  ['nobody came', 1, GATES, 0, { left: 0, broke: 0 }],
])('a night slept through: %s', (_, tier, g, threat, fared) => {
  randomSource.next = () => 0;
  fenceLoad({ l: { [(fence.secs[0] as FencePiece).id]: tier }, h: {}, g, o: [] });
  expect(fenceSleep(threat)).toEqual(fared);
  expect(fence.secs[0]?.broken).toBe(fared.broke === 1);
});

test.each([
  ['half a piece', 's120,26', 1, 20, { madeira: 1 }],
  ['a broken piece', 's120,26', 1, 0, { madeira: 2 }],
  ['a broken gate', 'g0,120', 1, 0, { madeira: 4 }],
  ['a scratch in a strong wall', 's120,26', 4, 449, { pedra: 1 }],
])('mending costs what is missing: %s', (_, id, tier, hp, cost) => {
  fenceLoad({ l: { [id]: tier }, h: { [id]: hp }, g: GATES, o: [] });
  expect(fixCost(piece(id)).cost).toEqual(cost);
});

test('with the hammer the farmer mends, builds gates and makes pieces stronger, paid at the end', () => {
  const p = piece('s26,120');
  fenceLoad({ l: {}, h: { [p.id]: 20 }, g: [], o: [] });
  player.pos.set(2.6, 0, 11);
  expect(fenceVerbAt(player.pos)).toBeNull();
  player.tool = 'martelo';
  expect(fenceVerbAt(player.pos)?.verb).toBe('Consertar');

  fenceUse(p);
  until(() => false, 1);
  expect([p.hp, bag.wood]).toEqual([20, 20]);
  game.state = 'panel'; // he waits
  until(() => false, 2);
  expect(hammering.now?.t).toBeCloseTo(1, 1);
  game.state = 'playing';
  until(() => !hammering.now);
  expect([p.hp, bag.wood, worn]).toEqual([40, 19, ['martelo']]);

  // the price is looked at again when the work is done
  const gate = piece('g0,120');
  player.pos.set(0, 0, 10.5);
  until(() => !player.act);
  fenceUse(gate);
  document.getElementById('fcGo')?.click();
  expect([game.state, hammering.now?.kind]).toEqual(['playing', 'gate']);
  bag.wood = 3;
  until(() => !hammering.now);
  expect([gate.built, bag.wood, worn.length]).toEqual([false, 3, 2]);
  expect(said.at(-1)).toBe('Para o portão faltam 5 madeiras.');

  // another tool in the hand calls the work off
  bag.wood = 8;
  fenceUse(gate);
  document.getElementById('fcGo')?.click();
  until(() => false, 1);
  player.tool = 'enxada';
  until(() => !hammering.now);
  expect([gate.built, bag.wood, player.tool]).toEqual([false, 8, 'enxada']);
});

test("a pen's fence stands between haunts and animals, breaks, and keeps its damage when it moves", () => {
  const pen = addBuilding('galinheiro', 0, 0);
  expect(fence.pens.length).toBe(11);
  const back = piece(`p${pen.id}.1`);
  player.pos.set(0, 0, 0); // they are after him, within

  const s = haunt('grande', back.x, back.z - 3);
  until(() => s.bite !== null, 10);
  const hit = s.bite as FencePiece;
  expect(hit.kind).toBe('pen');
  expect(until(() => hit.broken)).toBeCloseTo(9.5, 0);
  clearHaunts();

  relocateBuilding(pen, 4, 4, 1);
  expect(piece(hit.id)).toMatchObject({ hp: 0, broken: true });
  expect(piece(hit.id)).not.toBe(hit);
  expect(fenceSave().h).toEqual({ [hit.id]: 0 });
});

test.each([30, 60, 144])(
  'a haunt leaves one pen by its entrance for an animal in another, at %i pictures a second',
  (rate) => {
    player.pos.set(60, 0, 0);
    const { id } = addBuilding('galinheiro', -4, 4, 3);
    const { x, z } = addBuilding('galinheiro', 4, 4, 1);
    addAnimal('galinha', x, z);
    haunt('comum', -4, 4);
    until(() => !animals.length, 70, 1 / rate);
    const hurt = fence.pens.filter((p) => p.hp < p.max && p.id.startsWith(`p${id}.`));
    expect([animals.length, hurt.length]).toEqual([0, 0]);
  },
);

test('friends work on one fence: each with his own goods, and everybody sees what it suffers', () => {
  const sent: Record<string, unknown>[] = [];
  const quiet = netSend.replace((frame) => {
    sent.push(JSON.parse(JSON.stringify(frame)));
    return true;
  });
  undo.push(quiet, () => {
    set(net, { mode: null, hostId: 0 });
    net.peers.clear();
  });
  const p = piece('s26,120');
  fenceLoad({ l: {}, h: { [p.id]: 20 }, g: ['0,120'], o: [] });
  set(net, { mode: 'host', hostId: 1, me: { id: 1, nick: 'Ana' } });
  net.peers.set(7, newPeer(7, 'Beto'));
  const his = coopBagOf(7);
  his.wood = 5;
  const c = { x: 2.6, z: 11, y: 0, tool: 'martelo' };
  handleRelayed(7, { k: 'do', d: { a: 'fence-fix', id: p.id, tier: 1, c } });
  expect([p.hp, coopBagOf(7).wood, bag.wood, worn]).toEqual([40, 4, 20, ['martelo']]);
  // Ana was quicker to raise it, and he pays for no wall that he wasn't shown
  undo.push(playerLevel.replace(() => 10));
  bag.inv.cobre = 1;
  coopBagOf(7).inv.pedra = 9;
  FENCE_DEEDS.up({ id: p.id, tier: 1 });
  handleRelayed(7, { k: 'do', d: { a: 'fence-up', id: p.id, tier: 1, c } });
  expect([p.tier, coopBagOf(7).inv.pedra, worn.length]).toEqual([2, 9, 2]);

  // now this device is the guest's
  set(net, { mode: 'guest', hostId: 1, me: { id: 7, nick: 'Beto' } });
  const told = { l: { [p.id]: 2 }, h: { [p.id]: 12 }, g: ['0,120'], o: [] };
  handleRelayed(1, { k: 'w', w: { fc: told } });
  expect([p.hp, p.shakeT > 0, piece('s53,120').shakeT]).toEqual([12, true, 0]);
  // a gate moves at once under his hand, and the host has the last word
  sent.length = 0;
  fenceToggle(piece('g0,120'));
  expect([fence.open.has('0,120'), JSON.stringify(sent)]).toEqual([
    true,
    expect.stringContaining('"a":"gate"'),
  ]);
  handleRelayed(1, { k: 'w', w: { fc: told } });
  expect(fence.open.has('0,120')).toBe(false);
});
