import { afterEach, beforeEach, expect, test } from 'vitest';
import { game } from '../../../engine/core/game';
import { $ } from '../../../engine/core/page';
import { setFields } from '../../../engine/core/set';
import { FRAME_STEPS } from '../../../engine/core/steps';
import { addAnimal, animals, removeAnimal } from '../../../farm/animals/animals';
import { bag, newBag } from '../../../farm/bag';
import { addBuilding, clearBuildings } from '../../../farm/building/building';
import { type Building, buildings } from '../../../farm/buildings';
import { spawnSlime } from '../../../farm/haunts/haunt';
import { clearHaunts } from '../../../farm/night';
import { toast } from '../../../farm/page';
import { player } from '../../../farm/player';
import { alertaDir } from './alarm';
import { torreMelhora } from './panel';

const messages: string[] = [];
toast.replace((text) => void messages.push(text));

let tower: Building;
beforeEach(() => {
  messages.length = 0;
  setFields(game, { state: 'playing', coins: 300 });
  game.time += 100;
  setFields(bag, newBag());
  player.pos.set(0, 0, 0);
  tower = addBuilding('torre_alerta', 0, 0);
});
afterEach(() => {
  clearBuildings();
  clearHaunts();
  for (const a of [...animals]) removeAnimal(a);
});

function addHaunt(kind: string, x: number, z: number) {
  setFields(spawnSlime(kind, { x, z }).pos, { x, z });
}

/** Runs the tower for some seconds. Returns the titles of the alarms shown. */
function listAlarms(seconds: number): string[] {
  const titles: string[] = [];
  let lastTitle = '';
  for (let t = 0; t < seconds; t += 0.1) {
    game.time += 0.1;
    FRAME_STEPS.torre?.(0.1);
    const pill = $('alertaPill');
    const currentTitle = pill?.classList.contains('says')
      ? (pill.querySelector('b')?.textContent ?? '')
      : '';
    if (currentTitle && currentTitle !== lastTitle) titles.push(currentTitle);
    lastTitle = currentTitle;
  }
  return titles;
}

test('the tower reports what haunts do and where, one kind of alarm after another', () => {
  addHaunt('grande', 0, -40);
  expect(listAlarms(5)).toEqual([]);
  clearHaunts();
  addHaunt('grande', 12.5, 0);
  addHaunt('comum', -5, 5);
  addAnimal('porco', -5, 6);
  expect(listAlarms(9)).toEqual([
    '⚠ Corpo-seco quebrando a cerca ao leste!',
    '⚠ Espantalho assombrado atacando um porco ao sudoeste!',
  ]);
});

test('an alarm that rings while a panel is open is shown if the panel closes soon', () => {
  addHaunt('comum', 5, 5);
  game.state = 'panel';
  expect(listAlarms(3)).toEqual([]);
  game.state = 'playing';
  expect(listAlarms(1).length).toBe(1);
});

test.each([
  [0, -1, 'ao norte'],
  [1, -1, 'ao nordeste'],
  [1, 0, 'ao leste'],
  [0, 1, 'ao sul'],
  [-1, -1, 'ao noroeste'],
])('the direction of the offset %i, %i is “%s”', (dx, dz, directionText) =>
  expect(alertaDir(dx, dz)).toBe(directionText),
);

test('an upgrade costs materials and coins, and keeps the tower’s place and id', () => {
  setFields(bag, { wood: 40 });
  bag.inv.ferro = 4;
  torreMelhora(tower);
  expect([tower.lvl, bag.wood, messages.at(-1)]).toEqual([
    1,
    40,
    'Faltam 20 madeiras para melhorar a torre.',
  ]);
  bag.wood = 60;
  torreMelhora(tower);
  expect(buildings).toMatchObject([{ id: tower.id, lvl: 2 }]);
  expect([bag.wood, bag.inv.ferro, game.coins]).toEqual([0, 0, 0]);
});
