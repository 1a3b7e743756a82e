import * as v from 'valibot';
import { afterEach, beforeAll, beforeEach, expect, test } from 'vitest';
import { game } from '../engine/core/game';
import { set } from '../engine/core/set';
import { buildWorld } from '../engine/world/build';
import { bag, newBag } from '../farm/bag';
import { clearTiles, createTilledBed, pollenMul } from '../farm/beds';
import { addBuilding, clearBuildings } from '../farm/building/building';
import { rememberedSections } from '../farm/building/remembers';
import type { Building } from '../farm/buildings';
import { pomarDawn } from '../farm/dawn';
import { runGuestRequest } from '../farm/deed';
import { updateFeeding } from '../farm/feeding';
import { toast } from '../farm/page';
import { player } from '../farm/player';
import { useSpot } from '../farm/use';
import { hiveFeed, hiveTake } from './bees/hives';
import './orchard/trees';

const said: string[] = [];
toast.replace((text) => void said.push(text));

beforeAll(() => buildWorld());
beforeEach(() => {
  set(bag, newBag());
  set(game, { state: 'playing', t: 100 });
  player.pos.set(0, 0, 0);
  player.act = null;
  said.length = 0;
});
afterEach(() => {
  clearBuildings();
  clearTiles();
});

/** Saves and loads what buildings remember. */
function again() {
  for (const [, { read, write, load }] of rememberedSections()) {
    load(v.parse(read, JSON.parse(JSON.stringify(write()))), { fresh: false, raw: {} });
  }
}

test('an orange tree grows three days, then bears every second one that it is picked', () => {
  const tree = addBuilding('pe_laranja', 0, 4);
  const dawns = (n: number) => {
    for (let i = 0; i < n; i++) pomarDawn();
    again();
    return tree.ready;
  };
  expect([dawns(3), dawns(1), dawns(5)]).toEqual([0, 4, 4]);
  useSpot(`pomar:${tree.id}`);
  expect([bag.inv.laranja, tree.ready, dawns(1), dawns(1)]).toEqual([4, 0, 0, 4]);
  addBuilding('colmeia', 3, 4);
  useSpot(`pomar:${tree.id}`);
  expect(dawns(2)).toBe(5);
  const sapling = addBuilding('pe_manga', -4, 4);
  pomarDawn();
  useSpot(`pomar:${sapling.id}`);
  expect(said.pop()).toBe('Essa muda ainda está crescendo: fica adulta em 3 dias.');
});

test('bees make honey of syrup or flowers, more of it beside flowers, up to nine pots', () => {
  const hive: Building = addBuilding('colmeia', 0, 4);
  expect([pollenMul(5.9, 4), pollenMul(6, 4)]).toEqual([1.2, 1]);
  const feed = (k: string) => hiveFeed({ id: hive.id, k });
  feed('xarope');
  expect(said.pop()).toBe('Sem xarope: compre no mercado.');
  set(bag.inv, { xarope: 9, girassol: 1 });
  feed('xarope');
  feed('xarope');
  expect([bag.inv.xarope, said.pop()]).toEqual([8, 'As abelhas já estão fazendo mel.']);
  updateFeeding(300);
  expect([hive.honey, hive.fed]).toEqual([2, false]);
  feed('girassol');
  createTilledBed(2, 2, { crop: 'girassol' });
  updateFeeding(300);
  expect(hive.honey).toBe(6);
  for (let n = 0; n < 3; n++) {
    feed('xarope');
    updateFeeding(300);
  }
  again();
  expect(hive.honey).toBe(9);
  hiveTake({ id: hive.id });
  expect([hive.honey, bag.inv.mel]).toEqual([0, 9]);
  for (const k of ['constructor', 'ovo', 4]) runGuestRequest({ a: 'hv-feed', id: hive.id, k });
  expect(hive.fed).toBe(false);
});
