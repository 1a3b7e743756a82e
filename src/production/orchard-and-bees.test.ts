import * as v from 'valibot';
import { afterEach, beforeAll, beforeEach, expect, test } from 'vitest';
import { game } from '../engine/core/game';
import { setFields } from '../engine/core/set';
import { buildWorld } from '../engine/world/build';
import { bag, newBag } from '../farm/bag';
import { clearTiles, createTilledBed, pollenMul } from '../farm/beds';
import { addBuilding, clearBuildings } from '../farm/building/building';
import { buildingFieldSections } from '../farm/building/building-fields';
import type { Building } from '../farm/buildings';
import { pomarDawn } from '../farm/dawn';
import { runGuestRequest } from '../farm/deed';
import { updateFeeding } from '../farm/feeding';
import { toast } from '../farm/page';
import { player } from '../farm/player';
import { useSpot } from '../farm/use';
import { hiveFeed, hiveTake } from './bees/hives';
import './orchard/trees';

const toasts: string[] = [];
toast.replace((text) => void toasts.push(text));

beforeAll(() => buildWorld());
beforeEach(() => {
  setFields(bag, newBag());
  setFields(game, { state: 'playing', timeOfDay: 100 });
  player.pos.set(0, 0, 0);
  player.act = null;
  toasts.length = 0;
});
afterEach(() => {
  clearBuildings();
  clearTiles();
});

/** Saves and loads the additional fields of the buildings. */
function saveAndReload() {
  for (const [, { read, write, load }] of buildingFieldSections()) {
    load(v.parse(read, JSON.parse(JSON.stringify(write()))), { isNew: false, savedData: {} });
  }
}

test('an orange tree grows for three days, and bears fruit again two days after each harvest', () => {
  const tree = addBuilding('pe_laranja', 0, 4);
  const fruitsAfterDawns = (dawnCount: number) => {
    for (let i = 0; i < dawnCount; i++) pomarDawn();
    saveAndReload();
    return tree.ripeFruits;
  };
  expect([fruitsAfterDawns(3), fruitsAfterDawns(1), fruitsAfterDawns(5)]).toEqual([0, 4, 4]);
  useSpot(`pomar:${tree.id}`);
  expect([bag.inv.laranja, tree.ripeFruits, fruitsAfterDawns(1), fruitsAfterDawns(1)]).toEqual([
    4, 0, 0, 4,
  ]);
  addBuilding('colmeia', 3, 4);
  useSpot(`pomar:${tree.id}`);
  expect(fruitsAfterDawns(2)).toBe(5);
  const sapling = addBuilding('pe_manga', -4, 4);
  pomarDawn();
  useSpot(`pomar:${sapling.id}`);
  expect(toasts.pop()).toBe('Essa muda ainda está crescendo: fica adulta em 3 dias.');
});

test('bees make honey from syrup or sunflowers, more of it near flowers, up to nine pots', () => {
  const hive: Building = addBuilding('colmeia', 0, 4);
  expect([pollenMul(5.9, 4), pollenMul(6, 4)]).toEqual([1.2, 1]);
  const feedBees = (item: string) => hiveFeed({ id: hive.id, k: item });
  feedBees('xarope');
  expect(toasts.pop()).toBe('Sem xarope: compre no mercado.');
  setFields(bag.inv, { xarope: 9, girassol: 1 });
  feedBees('xarope');
  feedBees('xarope');
  expect([bag.inv.xarope, toasts.pop()]).toEqual([8, 'As abelhas já estão fazendo mel.']);
  updateFeeding(300);
  expect([hive.honey, hive.fed]).toEqual([2, false]);
  feedBees('girassol');
  createTilledBed(2, 2, { crop: 'girassol' });
  updateFeeding(300);
  expect(hive.honey).toBe(6);
  for (let feeding = 0; feeding < 3; feeding++) {
    feedBees('xarope');
    updateFeeding(300);
  }
  saveAndReload();
  expect(hive.honey).toBe(9);
  hiveTake({ id: hive.id });
  expect([hive.honey, bag.inv.mel]).toEqual([0, 9]);
  for (const item of ['constructor', 'ovo', 4])
    runGuestRequest({ a: 'hv-feed', id: hive.id, k: item });
  expect(hive.fed).toBe(false);
});
