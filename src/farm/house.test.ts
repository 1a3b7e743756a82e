import { beforeAll, beforeEach, expect, test } from 'vitest';
import { view } from '../engine/core/page';
import { camera, toScreen } from '../engine/core/stage';
import { floaters } from '../engine/effects/floaters';
import { buildFarmHouse } from '../engine/models/farm-house';
import { buildWorld } from '../engine/world/build';
import { farmHouse } from '../engine/world/house-and-well';
import { START } from '../engine/world/landmarks';
import { findSpot } from '../engine/world/spots';
import { addAnimal, animals, removeAnimal } from './animals/animals';
import { type Building, buildings } from './buildings';
import { BUILDS } from './catalogue';
import { feedTimeLeft, feedTimeOf, updateFeeding } from './feeding';
import {
  cookTime,
  growTime,
  house,
  houseSmoke,
  houseUnderMouse,
  isStoveOn,
  setHouseLevel,
} from './house';
import { housePlace } from './interior/room';
import { inside } from './player';
import { addPuff } from './smoke';

beforeAll(() => buildWorld());
beforeEach(() => setHouseLevel(1));

test('cooking, growing and feeding are faster at each level of the house', () => {
  const times = [1, 2, 3, 4].map((lvl) => {
    setHouseLevel(lvl);
    const quailFeedTime = feedTimeOf({ type: 'codornario' });
    return [
      cookTime({ cookingTime: 35 }),
      cookTime({ cookingTime: 1 }),
      growTime('cenoura'),
      quailFeedTime,
    ];
  });
  expect(times).toEqual([
    [35, 1, 100, 150],
    [30, 1, 80, 120],
    [27, 1, 70, 90],
    [23, 1, 62, 60],
  ]);
});

test('the house has the size and name of its level, even if the saved level is invalid', () => {
  for (const [saved, lvl, label] of [
    [0, 1, 'Casinha · nível 1'],
    [Number.NaN, 1, 'Casinha · nível 1'],
    [3.9, 3, 'Casa grande · nível 3'],
    [99, 4, 'Casarão · nível 4'],
  ] as const) {
    setHouseLevel(saved);
    expect([house.lvl, findSpot('casa')?.label, findSpot('casainfo')?.label]).toEqual([
      lvl,
      label,
      label,
    ]);
  }
  expect(BUILDS.casa).toMatchObject({ name: 'Casarão', width: 7.6, depth: 6 });
  expect(START.z).toBeCloseTo(-7 + 3 + 1.4, 6);
  expect(farmHouse.group.children.length).toBe(1);
});

test('animals fed long enough for the new level of the house produce at once', () => {
  const henhouse: Building = {
    id: 1,
    type: 'galinheiro',
    x: 0,
    z: 0,
    quarterTurns: 0,
    lvl: 1,
    obs: [],
    fed: true,
    fedT: 150,
    troughPosition: { x: 1, z: 1 },
  };
  buildings.push(henhouse);
  for (let i = 0; i < 3; i++) addAnimal('galinha', 0, 0, false, 1);
  setHouseLevel(3);
  updateFeeding(0.1);
  expect([henhouse.fed, Math.round(feedTimeLeft(henhouse))]).toEqual([true, 30]);
  setHouseLevel(4);
  updateFeeding(0.1);
  expect([henhouse.fed, henhouse.fedT, floaters.at(-1)?.element.textContent]).toEqual([
    false,
    0,
    '3 ovos prontos',
  ]);
  expect(animals.every((animal) => animal.ready)).toBe(true);
  for (const animal of [...animals]) removeAnimal(animal);
  buildings.length = 0;
});

test('the mouse finds the door and the walls of the house, but not from inside', () => {
  camera.aspect = view.width / view.height;
  camera.position.set(-7, 2, 4);
  camera.lookAt(-7, 1, -7);
  camera.updateProjectionMatrix();
  camera.updateMatrixWorld();
  const partAt = (x: number, y: number, z: number) => {
    const pixel = toScreen(x, y, z);
    return houseUnderMouse(pixel.x, pixel.y);
  };
  const doorKnob = [-6.7, 0.98, -5.55] as const;
  expect(partAt(...doorKnob)).toBe('porta');
  expect(partAt(-8.3, 1.8, -5.7)).toBe('casa');
  expect(partAt(0, 1, -5.7)).toBeNull();
  inside.place = housePlace;
  expect(partAt(...doorKnob)).toBeNull();
  inside.place = null;
});

test('smoke leaves the chimney while something is cooking', () => {
  const puffs: number[][] = [];
  const restoreHooks = [addPuff.replace((...puff) => void puffs.push(puff))];
  houseSmoke(1);
  expect(puffs).toEqual([]);
  restoreHooks.push(isStoveOn.replace(() => true));
  houseSmoke(1);
  houseSmoke(0.2);
  expect(puffs.length).toBe(1);
  const [x = 0, y = 0, z = 0] = puffs[0] ?? [];
  expect([x + 7.9, y - 3.3, z + 7.5].every((offset) => Math.abs(offset) <= 0.051)).toBe(true);
  for (const restore of restoreHooks) restore();
});

test('building the model of the house twice gives the same shapes', () => {
  const shapes = () => {
    const parts: string[] = [];
    buildFarmHouse(4).traverse((o) => parts.push(JSON.stringify([o.position, o.userData])));
    return parts;
  };
  expect(shapes()).toEqual(shapes());
});
