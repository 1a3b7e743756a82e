import { afterEach, beforeAll, expect, test } from 'vitest';
import { game } from '../../engine/core/game';
import { leaveFarm } from '../../engine/core/later';
import { $, view } from '../../engine/core/page';
import { set } from '../../engine/core/set';
import { camera, toScreen } from '../../engine/core/stage';
import { buildWorld } from '../../engine/world/build';
import { WELL } from '../../engine/world/landmarks';
import { trees } from '../../engine/world/trees';
import { addAnimal, removeAnimal } from '../../farm/animals/animals';
import { waiting } from '../../farm/animals/homes';
import { clearTiles, createTilledBed, tileIJ } from '../../farm/beds';
import { startArrange } from '../../farm/building/arrange';
import { addBuilding, clearBuildings } from '../../farm/building/building';
import '../../farm/building/fixtures';
import { cancelPlacing, startPlacing, updatePlacing } from '../../farm/building/placing';
import { player } from '../../farm/player';
import { act } from '../controls/act';
import { findTarget, groundPoint } from '../controls/targets';
import '../household/animals';
import './arrange-hands';
import { updatePlacingHands } from './placing-hands';

beforeAll(() => {
  buildWorld();
  for (const t of trees) t.stage = 'gone';
});
afterEach(() => {
  leaveFarm();
  clearBuildings();
});

function lookAtFarm() {
  camera.aspect = view.W / view.H;
  camera.position.set(0, 14, 16);
  camera.lookAt(0, 0, 4);
  camera.updateProjectionMatrix();
  camera.updateMatrixWorld();
}

test('who points at a trough means it, unless the hen before it has laid', () => {
  waiting.galinha = 0;
  const { id, feeder = { x: 0, z: 0 } } = addBuilding('galinheiro', 0, 4);
  const hen = addAnimal('galinha', feeder.x, feeder.z + 0.3, false, id);
  expect(findTarget(feeder).kind).toBe('spot');
  hen.ready = true;
  expect(findTarget(feeder).kind).toBe('animal');
  removeAnimal(hen);
});

test('an egg is taken over the fence of its pen, from wherever one stands there', () => {
  set(game, { state: 'playing' });
  set(player, { tool: 'enxada', act: null });
  const { id } = addBuilding('galinheiro', 0, 4);
  const hen = addAnimal('galinha', 0, 3, false, id);
  for (const [z, taken] of [
    [8.5, false],
    [6.6, true],
  ] as const) {
    hen.ready = true;
    player.pos.set(0, 0, z);
    act(findTarget(hen.pos));
    expect([z, !hen.ready]).toEqual([z, taken]);
  }
  removeAnimal(hen);
});

test('a bed beside the well is meant, and the well by its wall and roof', () => {
  const at = { i: 0, j: 0 };
  const { x, z } = WELL;
  for (const [dx, dz] of [
    [1.5, 0],
    [0, 1.5],
  ] as const) {
    set(at, tileIJ(x + dx, z + dz));
    expect(findTarget({ x: x + dx, z: z + dz }).kind).toBe('spot');
    createTilledBed(at.i, at.j);
    expect(findTarget({ x: x + dx, z: z + dz }).kind).toBe('tile');
  }
  clearTiles();
});

test('a house is meant by its roof too, which hides the ground behind it', () => {
  game.state = 'playing';
  const { id, group } = addBuilding('casa_trab', 0, 4);
  group?.updateMatrixWorld(true);
  lookAtFarm();
  const at = (x: number, y: number, z: number) => {
    const pixel = { ...toScreen(x, y, z) };
    const pt = groundPoint(pixel.x, pixel.y) ?? { x, z };
    return findTarget(pt, pixel.x, pixel.y);
  };
  const roof = [0, 3, 4] as const;
  const beside = [4, 0, 4] as const;
  expect(at(...roof)).toMatchObject({ kind: 'spot', id: `trab:${id}` });
  expect(at(...beside).kind).not.toBe('spot');
  startArrange();
  expect(at(...roof).label).toBe('Casa dos trabalhadores');
  expect(at(...beside).label).toBe('Reorganizar');
});

test('the words about what is to be built lie beside it', () => {
  game.state = 'playing';
  $('hud')?.removeAttribute('hidden');
  lookAtFarm();
  startPlacing('galinheiro');
  updatePlacing({ x: 0, z: 4 });
  updatePlacingHands();
  const words = document.querySelector('.build-label.ghost')?.getBoundingClientRect();
  const corner = { ...toScreen(-2.2, 0, 5.9) };
  const wall = { ...toScreen(2.2, 1.8, 2.1) };
  expect(words?.width).toBeGreaterThan(50);
  const { left = 0, right = 0, top = 0, bottom = 0 } = words ?? {};
  expect(right < corner.x || left > wall.x || bottom < wall.y || top > corner.y).toBe(true);
  cancelPlacing();
});
