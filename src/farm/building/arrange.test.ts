import { afterEach, beforeAll, beforeEach, expect, test } from 'vitest';
import { game } from '../../engine/core/game';
import { leaveFarm } from '../../engine/core/later';
import { buildWorld } from '../../engine/world/build';
import { HOUSE, WELL } from '../../engine/world/landmarks';
import { moveHouse, moveWell } from '../../engine/world/moving';
import { rocks } from '../../engine/world/rocks';
import { buildObs, obstacles } from '../../engine/world/solid';
import { trees } from '../../engine/world/trees';
import { tileIJ, tillBlock } from '../beds';
import { buildings, paths } from '../buildings';
import { toast } from '../page';
import { player } from '../player';
import {
  arrange,
  arrangeClick,
  confirmArrange,
  rotateArrange,
  startArrange,
  updateArrange,
} from './arrange';
import { addBuilding, buildingsSection, clearBuildings } from './building';
import './fixtures';
import { addPath, pathsSection } from './path';
import { confirmPlacing, placement, startPlacing, updatePlacing } from './placing';
import { stash, stashSection, storeArrange } from './stash';
import './upgrades';
import { startWork, updateWorks, works } from './works';

const said: string[] = [];
toast.replace((text) => void said.push(text));

beforeAll(() => {
  buildWorld();
  for (const t of trees) t.stage = 'gone';
  for (const k of rocks) k.stage = 'gone';
});
beforeEach(() => {
  game.state = 'playing';
  player.pos.set(-6, 0, 6);
  said.length = 0;
});
afterEach(() => {
  leaveFarm();
  clearBuildings();
  pathsSection.clear?.();
  stashSection.clear?.();
});

const click = (x: number, z: number, button = 0) => arrangeClick({ x, z }, button);
const places = () => buildings.map(({ type, x, z, rot }) => [type, x, z, rot]);
const saved = () => [buildingsSection.write(), pathsSection.write()];

test('what is in the hand is kept where it stood: a page closed then loses nothing', () => {
  addBuilding('galinheiro', 3, 4, 1, { fed: true });
  addPath(0, 0);
  const before = JSON.stringify(saved());
  startArrange();
  click(3, 4);
  expect([arrange.now?.picked?.type, JSON.stringify(saved())]).toEqual(['galinheiro', before]);
  click(5, 5, 2); // the right button puts it back
  click(0, 0);
  expect([arrange.now?.picked?.type, JSON.stringify(saved())]).toEqual(['caminho', before]);
  leaveFarm();
  expect([arrange.now, JSON.stringify(saved())]).toEqual([null, before]);
});

test.each([HOUSE, WELL])('no friend tills the ground under what is in the hand', ({ x, z }) => {
  const { i, j } = tileIJ(x, z);
  startArrange();
  click(x, z);
  expect([!!arrange.now?.picked, tillBlock(i, j)]).toEqual([true, 'Tem algo no caminho']);
});

test('house, well, pen and path move and turn', () => {
  const pen = addBuilding('galinheiro', 3, 4, 0, { fed: true });
  addPath(0, 0);
  const house = { ...HOUSE };
  const well = { ...WELL };
  const solid = obstacles.length;
  startArrange();
  click(3, 4);
  rotateArrange();
  click(4, 5);
  expect([places(), buildings[0]?.id, buildings[0]?.fed]).toEqual([
    [['galinheiro', 4, 5, 1]],
    pen.id,
    true,
  ]);
  click(WELL.x, WELL.z);
  click(-4, 5);
  click(HOUSE.x, HOUSE.z);
  click(-6, -6.5);
  click(0, 0);
  click(0, 1.7);
  expect([WELL.x, HOUSE.x, [...paths], obstacles.length]).toEqual([-4, -6, ['0,1'], solid]);
  moveHouse(house.x, house.z);
  moveWell(well.x, well.z);
});

test('paid builders wait while their house is in the hand, and go along with it', () => {
  const b = addBuilding('casa_trab', 4, 4, 0, { lvl: 1 });
  const solid = buildObs.length;
  startWork('trab', b.id);
  updateWorks(5);
  startArrange();
  click(4, 4);
  updateWorks(60);
  expect([works[0]?.t, buildings[0]?.lvl]).toEqual([5, 1]);
  click(5, 4.5);
  expect(works[0]).toMatchObject({ t: 5, x: 5, z: 4.5 });
  updateWorks(60);
  expect([buildings[0]?.lvl, works.length, buildObs.length]).toEqual([2, 0, solid]);
  expect(startWork('trab', addBuilding('galinheiro', -3, 5).id)).toBeNull();
});

test('where it may not stand it stays in the hand, and says why', () => {
  addBuilding('galinheiro', 3, 4);
  startArrange();
  click(3, 4);
  for (const [x, z, why] of [
    [40, 4, 'Só dá para construir dentro do seu terreno.'],
    [-6, 6, 'Saia de cima do lugar.'],
  ] as const) {
    updateArrange({ x, z });
    confirmArrange();
    expect([said.at(-1), arrange.now?.picked?.type]).toEqual([why, 'galinheiro']);
  }
});

test('simple things go into the store and are set up again for nothing', () => {
  addBuilding('luminaria', 3, 4);
  addBuilding('luminaria', 5, 4);
  addBuilding('galinheiro', -1, 5);
  startArrange();
  click(-1, 5);
  storeArrange();
  expect(said.at(-1)).toContain('só caminho');
  click(0, 0, 2);
  for (const x of [3, 5]) {
    click(x, 4);
    storeArrange();
  }
  expect([stash.luminaria, buildings.length]).toEqual([2, 1]);

  stashSection.load?.({ luminaria: 2, estabulo: 1, caminho: 0 } as never, {
    fresh: false,
    raw: {},
  });
  expect(stashSection.write()).toEqual({ luminaria: 2 });
  game.coins = 0;
  startPlacing('luminaria', true);
  updatePlacing({ x: 7, z: 4 });
  confirmPlacing();
  expect([stash.luminaria, buildings.length, placement.now]).toEqual([1, 2, null]);
});
