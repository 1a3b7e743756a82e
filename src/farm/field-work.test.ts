import { beforeEach, expect, test } from 'vitest';
import { game } from '../engine/core/game';
import { setFields } from '../engine/core/set';
import { floatText } from '../engine/effects/floaters';
import { type Obstacle, obstacles } from '../engine/world/colliders';
import { CROPS } from '../engine/world/crop-kinds';
import { TILE } from '../engine/world/landmarks';
import { type Rock, rocks } from '../engine/world/rocks';
import { type Tree, trees } from '../engine/world/trees';
import { updateAct } from './actions';
import { bag, newBag } from './bag';
import {
  clearTiles,
  createTilledBed,
  getTile,
  pollenMul,
  setWet,
  tiles,
  updateCrops,
} from './beds';
import { buildings, paths, sites } from './buildings';
import { actingGuest, coopSend, runGuestRequest } from './deed';
import { useOnTile } from './field-work';
import { house } from './house';
import { reward } from './money';
import { isTutorialOn, keyOf, toast } from './page';
import { player } from './player';
import { toolReady, toolWear } from './tools';
import { rainStrength } from './weather';

const messages: string[] = [];
const floatingTexts: string[] = [];
toast.replace((text) => void messages.push(text));
keyOf.replace((item) => (item === 'enxada' ? ' (1)' : ''));
floatText.replace((_at, text, style) => void floatingTexts.push(`${text} (${style})`));

beforeEach(() => {
  clearTiles();
  for (const list of [messages, floatingTexts, trees, rocks, obstacles, buildings, sites])
    list.length = 0;
  paths.clear();
  setFields(bag, newBag());
  setFields(game, { state: 'playing', day: 1, time: 100, maxBeds: 6 });
  setFields(player, { tool: 'enxada', act: null });
  house.lvl = 1;
});

/** Returns, as text, all state that must stay the same if an item can't be used. */
const farmState = () =>
  JSON.stringify([
    bag,
    player.act,
    [...tiles.values()].map((tile) => [
      tile.i,
      tile.j,
      tile.isTilled,
      tile.wet,
      tile.isFertilised,
      tile.crop?.type,
      tile.crop?.grownTime,
    ]),
  ]);

/** Uses the item in the player's hand on a square, and finishes the action. */
const useHeldItem = (square: { i: number; j: number }) => {
  useOnTile(square);
  updateAct(9);
};

const centreOf = (i: number, j: number) => ({ x: i * TILE, z: j * TILE });

test.each<[text: string, tool: string, given: () => void, square?: [number, number]]>([
  ['Só dá para arar dentro do seu terreno.', 'enxada', () => {}, [7, 0]],
  [
    'Tem algo no caminho.',
    'enxada',
    () => obstacles.push({ ...centreOf(1, 0), radius: 0.1 } satisfies Obstacle),
    [1, 0],
  ],
  [
    'Tem uma construção aqui.',
    'enxada',
    () =>
      buildings.push({
        id: 1,
        type: 'galinheiro',
        x: 2.5,
        z: 0,
        quarterTurns: 0,
      } as (typeof buildings)[0]),
  ],
  [
    'Tem uma obra aqui.',
    'enxada',
    () => sites.push({ id: 1, type: 'estabulo', x: 0, z: 3.4, quarterTurns: 0, delivered: {} }),
  ],
  [
    'Tem árvore ou toco aqui: use o machado.',
    'enxada',
    () => trees.push({ x: 1.1, z: -1.1, stage: 'stump' } as Tree),
  ],
  [
    'Tem pedra aqui: use a picareta.',
    'enxada',
    () => rocks.push({ x: 0, z: 1, stage: 'rock' } as Rock),
  ],
  ['Aqui é caminho de pedra.', 'enxada', () => paths.add('0,0')],
  [
    'Sem espaço de canteiro (2/2): compre mais no mercado ou desfaça um vazio.',
    'enxada',
    () => {
      game.maxBeds = 2;
      createTilledBed(3, 0);
      createTilledBed(3, 1);
    },
  ],
  ['Tem uma planta crescendo aqui.', 'enxada', () => createTilledBed(0, 0, { crop: 'milho' })],
  ['Are a terra antes de regar.', 'regador', () => {}],
  [
    'Esse canteiro já está regado hoje.',
    'regador',
    () => createTilledBed(0, 0, { isWatered: true }),
  ],
  [
    'Regador vazio. Encha no poço.',
    'regador',
    () => {
      createTilledBed(0, 0);
      bag.water = 0;
    },
  ],
  ['Are a terra com a enxada primeiro.', 'sem_cenoura', () => {}],
  [
    'Esse canteiro já está plantado.',
    'sem_cenoura',
    () => createTilledBed(0, 0, { crop: 'milho' }),
  ],
  [
    'Mandioca só se planta no outono e no inverno. Use outra semente.',
    'sem_mandioca',
    () => createTilledBed(0, 0),
  ],
  [
    'Acabaram as sementes de morango. Compre no mercado.',
    'sem_morango',
    () => createTilledBed(0, 0),
  ],
  ['Are a terra antes de adubar.', 'adubo', () => {}],
  ['Esse canteiro já está adubado.', 'adubo', () => createTilledBed(0, 0, { isFertilised: true })],
  ['Sem adubo. Faça na composteira (Construir).', 'adubo', () => createTilledBed(0, 0)],
  [
    'Use o machado nas árvores. Para a horta, pegue a enxada (1).',
    'machado',
    () => createTilledBed(0, 0),
  ],
])('the player reads "%s" and nothing changes', (text, tool, prepare, [i, j] = [0, 0]) => {
  prepare();
  player.tool = tool;
  const stateBefore = farmState();
  useHeldItem({ i, j });
  expect(messages).toEqual([text]);
  expect(farmState()).toBe(stateBefore);
});

test('a guest gets the whole message while the host is in the tutorial', () => {
  player.tool = 'machado';
  createTilledBed(0, 0);
  const restoreHooks = [isTutorialOn.replace(() => true), actingGuest.replace(() => 7)];
  runGuestRequest({ a: 'tile', i: 0, j: 0 });
  for (const restore of restoreHooks) restore();
  expect(messages).toEqual(['Use o machado nas árvores. Para a horta, pegue a enxada (1).']);
});

test('a bed can be tilled, watered, planted and harvested', () => {
  const rewards: unknown[] = [];
  const restoreHook = reward.replace((...deed) => void rewards.push(deed));
  const useTool = (tool: string) => {
    player.tool = tool;
    useHeldItem({ i: 1, j: -2 });
  };
  useTool('enxada');
  useTool('regador');
  useTool('sem_cenoura');
  const tile = getTile(1, -2);
  expect([bag.water, bag.seeds.cenoura, tile?.crop?.stage]).toEqual([9, 5, 0]);
  updateCrops(99);
  expect(tile?.crop?.stage).toBe(2);
  updateCrops(2);
  useTool('regador'); // any item harvests a ripe crop, and the watering can keeps its water
  restoreHook();
  expect(messages).toEqual([]);
  expect([bag.water, bag.inv.cenoura]).toEqual([9, 1]);
  expect(tile).toMatchObject({ isTilled: true, wet: false, crop: null });
  expect(rewards).toEqual([['colheitas', 3]]);
  expect(floatingTexts).toEqual(['+1 cenoura (info)']);
});

test.each([
  ['with a house of level 1', 1, false, 1, 100],
  ['on a fertilised bed', 1, true, 1, 66.7],
  ['with the best house, fertiliser and bees', 4, true, 1.2, 34.2],
])('growing time of a carrot %s', (_title, lvl, isFertilised, beeFactor, seconds) => {
  house.lvl = lvl;
  const restoreHook = pollenMul.replace(() => beeFactor);
  const tile = createTilledBed(0, 0, {
    isWatered: true,
    isFertilised,
    crop: 'cenoura',
  });
  const dryBed = createTilledBed(1, 0, { crop: 'cenoura' });
  let time = 0;
  for (; tile.crop?.stage !== 3 && time < 200; time += 0.05) updateCrops(0.05);
  restoreHook();
  expect(time).toBeCloseTo(seconds, 0);
  expect(dryBed.crop?.grownTime).toBe(0);
});

test('fertiliser lasts until the harvest, and doubles it', () => {
  bag.inv.adubo = 1;
  const tile = createTilledBed(0, 0, { crop: 'milho', grownTime: CROPS.milho.grow - 1 });
  player.tool = 'adubo';
  useHeldItem({ i: 0, j: 0 });
  expect([bag.inv.adubo, tile.isFertilised]).toEqual([0, true]);
  setWet(tile, true);
  updateCrops(1);
  useHeldItem({ i: 0, j: 0 });
  expect([bag.inv.milho, tile.isFertilised]).toEqual([2, false]);
  expect(floatingTexts.at(-1)).toBe('+2 milhos (adubo) (gold)');
});

test('a second click within 3 s removes an empty bed, so that the player can till another', () => {
  game.maxBeds = 1;
  createTilledBed(0, 0);
  useHeldItem({ i: 0, j: 0 });
  game.time += 3;
  useHeldItem({ i: 0, j: 0 });
  expect(getTile(0, 0)?.isTilled).toBe(true);
  game.time += 2.9;
  useHeldItem({ i: 0, j: 0 });
  expect(messages).toEqual([
    'Clique de novo com a enxada para desfazer este canteiro.',
    'Clique de novo com a enxada para desfazer este canteiro.',
    'Canteiro desfeito. Canteiros: 0/1.',
  ]);
  useHeldItem({ i: 2, j: 2 });
  expect([...tiles.keys()]).toEqual(['2,2']);
});

test('a broken hoe does nothing, and an intact one wears down only when it tills', () => {
  const wornTools: string[] = [];
  const restoreWear = toolWear.replace((tool) => void wornTools.push(tool));
  const restoreReady = toolReady.replace(() => false);
  useHeldItem({ i: 0, j: 0 });
  expect([tiles.size, messages.length]).toEqual([0, 0]);
  restoreReady();
  useHeldItem({ i: 0, j: 0 });
  useHeldItem({ i: 0, j: 0 });
  useHeldItem({ i: 0, j: 0 }); // this click doesn't count: it comes too soon after the question
  expect(tiles.size).toBe(1);
  game.time += 1;
  useHeldItem({ i: 0, j: 0 });
  restoreWear();
  expect([tiles.size, wornTools]).toEqual([0, ['enxada']]);
});

test('while it rains, the message says that the rain waters the beds', () => {
  createTilledBed(0, 0, { isWatered: true });
  player.tool = 'regador';
  const restoreHook = rainStrength.replace(() => 0.5);
  useHeldItem({ i: 0, j: 0 });
  restoreHook();
  expect([messages, bag.water]).toEqual([['A chuva já está regando a horta hoje.'], 10]);
});

test('invalid grid indices are ignored, and a guest sends the action to the host', () => {
  for (const invalidIndex of [1e9, Number.NaN, Number.POSITIVE_INFINITY, '0', null]) {
    runGuestRequest({ a: 'tile', i: invalidIndex, j: 0 });
    runGuestRequest({ a: 'tile', i: 0, j: invalidIndex });
  }
  const sentRequests: unknown[] = [];
  const restoreHook = coopSend.replace((wish) => sentRequests.push(wish) > 0);
  useHeldItem({ i: 1, j: 2 });
  restoreHook();
  expect(sentRequests).toEqual([{ a: 'tile', i: 1, j: 2 }]);
  expect([tiles.size, messages]).toEqual([0, []]);
});
