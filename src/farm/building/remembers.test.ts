import { BoxGeometry, Mesh } from 'three';
import * as v from 'valibot';
import { expect, test } from 'vitest';
import { integer, text } from '../../engine/core/outside';
import { set } from '../../engine/core/set';
import { buildWorld } from '../../engine/world/build';
import { BUILDS } from '../catalogue';
import { SHARED } from '../shared';
import { addBuilding, clearBuildings, relocateBuilding } from './building';
import { rememberedSections, remembers } from './remembers';

declare module '../buildings' {
  interface Building {
    coins?: number;
    motto?: string;
  }
}

test('what a building remembers is saved, goes along when it moves, and is seen by friends', () => {
  buildWorld();
  BUILDS.cofre = {
    name: 'Cofre',
    cost: {},
    coins: 0,
    w: 1,
    d: 1,
    setup: () => new Mesh(new BoxGeometry()),
  };
  remembers('cofres', (b) => b.type === 'cofre', { coins: integer(0, 99), motto: text(9) });
  const old = addBuilding('cofre', 4, 4, 0, { coins: 7 });
  const { id } = old;
  const now = relocateBuilding(old, 8, 8, 1);
  expect([now.id, now.coins]).toEqual([id, 7]);

  const section = rememberedSections().find(([name]) => name === 'cofres')?.[1];
  const saved = JSON.parse(JSON.stringify(section?.write()));
  expect(saved).toEqual([[id, 7, 0]]);
  clearBuildings();
  const again = addBuilding('cofre', 8, 8, 1, { id });
  const load = (rows: unknown[]) =>
    section?.load(v.parse(section.read, rows), { fresh: false, raw: {} });
  load([...saved, [id, 700], [id, 'x'], [99, 5]]);
  expect([again.coins, again.motto]).toEqual([7, undefined]);
  load([[id, 'x', 'Oi'], [id]]); // one is bad, and a farm from before there was either
  expect([again.coins, again.motto]).toEqual([7, 'Oi']);

  set(again, { coins: 9, motto: undefined });
  const told = v.parse(SHARED.cofres?.read as never, SHARED.cofres?.now());
  set(again, { coins: 0, motto: 'Oi' });
  SHARED.cofres?.take(told);
  expect([again.coins, again.motto]).toEqual([9, undefined]);
  clearBuildings();
});
