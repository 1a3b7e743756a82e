import { afterEach, beforeEach, expect, test } from 'vitest';
import { game } from '../../../engine/core/game';
import { $ } from '../../../engine/core/page';
import { set } from '../../../engine/core/set';
import { STEPS } from '../../../engine/core/steps';
import { addAnimal, animals, removeAnimal } from '../../../farm/animals/animals';
import { bag, newBag } from '../../../farm/bag';
import { addBuilding, clearBuildings } from '../../../farm/building/building';
import { type Building, buildings } from '../../../farm/buildings';
import { slimes, spawnSlime } from '../../../farm/haunts/haunt';
import { clearHaunts } from '../../../farm/night';
import { toast } from '../../../farm/page';
import { player } from '../../../farm/player';
import { alertaDir } from './alarm';
import { torreMelhora } from './panel';

const said: string[] = [];
toast.replace((text) => void said.push(text));

let tower: Building;
beforeEach(() => {
  said.length = 0;
  set(game, { state: 'playing', coins: 300 });
  game.time += 100;
  set(bag, newBag());
  player.pos.set(0, 0, 0);
  tower = addBuilding('torre_alerta', 0, 0);
});
afterEach(() => {
  clearBuildings();
  clearHaunts();
  for (const a of [...animals]) removeAnimal(a);
});

function haunt(kind: string, x: number, z: number) {
  spawnSlime(kind, { x, z });
  set(slimes.at(-1)?.pos ?? {}, { x, z });
}

/** The titles that show in so many seconds. */
function alarms(seconds: number): string[] {
  const titles: string[] = [];
  let last = '';
  for (let t = 0; t < seconds; t += 0.1) {
    game.time += 0.1;
    STEPS.torre?.(0.1);
    const pill = $('alertaPill');
    const now = pill?.classList.contains('says')
      ? (pill.querySelector('b')?.textContent ?? '')
      : '';
    if (now && now !== last) titles.push(now);
    last = now;
  }
  return titles;
}

test('the tower tells what happens and where, each kind in its turn', () => {
  haunt('grande', 0, -40);
  expect(alarms(5)).toEqual([]);
  clearHaunts();
  haunt('grande', 12.5, 0);
  haunt('comum', -5, 5);
  addAnimal('porco', -5, 6);
  expect(alarms(9)).toEqual([
    '⚠ Corpo-seco quebrando a cerca ao leste!',
    '⚠ Espantalho assombrado atacando um porco ao sudoeste!',
  ]);
});

test('what rang behind an open panel shows when that closes in time', () => {
  haunt('comum', 5, 5);
  game.state = 'panel';
  expect(alarms(3)).toEqual([]);
  game.state = 'playing';
  expect(alarms(1).length).toBe(1);
});

test.each([
  [0, -1, 'ao norte'],
  [1, -1, 'ao nordeste'],
  [1, 0, 'ao leste'],
  [0, 1, 'ao sul'],
  [-1, -1, 'ao noroeste'],
])('%i, %i lies %s', (dx, dz, word) => expect(alertaDir(dx, dz)).toBe(word));

test('a tower grows for what it costs, in its place and under its number', () => {
  set(bag, { wood: 40 });
  bag.inv.ferro = 4;
  torreMelhora(tower);
  expect([tower.lvl, bag.wood, said.at(-1)]).toEqual([
    1,
    40,
    'Faltam 20 madeiras para melhorar a torre.',
  ]);
  bag.wood = 60;
  torreMelhora(tower);
  expect(buildings).toMatchObject([{ id: tower.id, lvl: 2 }]);
  expect([bag.wood, bag.inv.ferro, game.coins]).toEqual([0, 0, 0]);
});
