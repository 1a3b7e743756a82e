import { BoxGeometry, Mesh } from 'three';
import * as v from 'valibot';
import { expect, test } from 'vitest';
import { integer, text } from '../../engine/core/schemas';
import { setFields } from '../../engine/core/set';
import { buildWorld } from '../../engine/world/build';
import { BUILDS } from '../catalogue';
import { STATES_BY_MESSAGE_KEY } from '../shared';
import { addBuilding, clearBuildings, relocateBuilding } from './building';
import { buildingFieldSections, defineBuildingFields } from './building-fields';

declare module '../buildings' {
  interface Building {
    coins?: number;
    motto?: string;
  }
}

test('the fields of a building are saved, stay when it moves, and are sent to guests', () => {
  buildWorld();
  BUILDS.cofre = {
    name: 'Cofre',
    cost: {},
    coins: 0,
    width: 1,
    depth: 1,
    setup: () => new Mesh(new BoxGeometry()),
  };
  defineBuildingFields('cofres', (b) => b.type === 'cofre', {
    coins: integer(0, 99),
    motto: text(9),
  });
  const building = addBuilding('cofre', 4, 4, 0, { coins: 7 });
  const { id } = building;
  const moved = relocateBuilding(building, 8, 8, 1);
  expect([moved.id, moved.coins]).toEqual([id, 7]);

  const section = buildingFieldSections().find(([name]) => name === 'cofres')?.[1];
  const saved = JSON.parse(JSON.stringify(section?.write()));
  expect(saved).toEqual([[id, 7, 0]]);
  clearBuildings();
  const reloaded = addBuilding('cofre', 8, 8, 1, { id });
  const load = (rows: unknown[]) =>
    section?.load(v.parse(section.read, rows), { isNew: false, savedData: {} });
  load([...saved, [id, 700], [id, 'x'], [99, 5]]);
  expect([reloaded.coins, reloaded.motto]).toEqual([7, undefined]);
  load([[id, 'x', 'Oi'], [id]]); // a row with an invalid value, and a row from before the fields existed
  expect([reloaded.coins, reloaded.motto]).toEqual([7, 'Oi']);

  setFields(reloaded, { coins: 9, motto: undefined });
  const received = v.parse(
    STATES_BY_MESSAGE_KEY.cofres?.schema as never,
    STATES_BY_MESSAGE_KEY.cofres?.getState(),
  );
  setFields(reloaded, { coins: 0, motto: 'Oi' });
  STATES_BY_MESSAGE_KEY.cofres?.applyState(received);
  expect([reloaded.coins, reloaded.motto]).toEqual([9, undefined]);
  clearBuildings();
});
