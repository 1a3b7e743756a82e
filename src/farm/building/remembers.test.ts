import { BoxGeometry, Mesh } from 'three';
import * as v from 'valibot';
import { expect, test } from 'vitest';
import { whole } from '../../engine/core/outside';
import { buildWorld } from '../../engine/world/build';
import { BUILDS } from '../catalogue';
import { SHARED } from '../shared';
import { addBuilding, clearBuildings, relocateBuilding } from './building';
import { remembered, remembers } from './remembers';

declare module '../buildings' {
  interface Building {
    coins?: number;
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
  remembers('cofres', (b) => b.type === 'cofre', { coins: whole(0, 99) });
  const old = addBuilding('cofre', 4, 4, 0, { coins: 7 });
  const { id } = old;
  const now = relocateBuilding(old, 8, 8, 1);
  expect([now.id, now.coins]).toEqual([id, 7]);

  const section = remembered().find(([name]) => name === 'cofres')?.[1];
  const saved = JSON.parse(JSON.stringify(section?.write()));
  expect(saved).toEqual([[id, 7]]);
  clearBuildings();
  const again = addBuilding('cofre', 8, 8, 1, { id });
  const bad = [[id, 700], [id, 'x'], [99, 5], ...saved];
  section?.load(v.parse(section.read, bad), { fresh: false, raw: {} });
  expect(again.coins).toBe(7);

  again.coins = 9;
  const told = SHARED.cofres?.now();
  again.coins = 0;
  SHARED.cofres?.take(told as never);
  expect(again.coins).toBe(9);
  clearBuildings();
});
