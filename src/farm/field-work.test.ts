import { beforeEach, expect, test } from 'vitest';
import { game } from '../engine/core/game';
import { set } from '../engine/core/set';
import { floatText } from '../engine/effects/floaters';
import { CROPS } from '../engine/world/crop-kinds';
import { TILE } from '../engine/world/landmarks';
import { type Rock, rocks } from '../engine/world/rocks';
import { type Obstacle, obstacles } from '../engine/world/solid';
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
import { keyOf, toast, tutorialOn } from './page';
import { player } from './player';
import { toolReady, toolWear } from './tools';
import { rainStrength } from './weather';

const said: string[] = [];
const floated: string[] = [];
toast.replace((text) => void said.push(text));
keyOf.replace((item) => (item === 'enxada' ? ' (1)' : ''));
floatText.replace((_at, text, style) => void floated.push(`${text} (${style})`));

beforeEach(() => {
  clearTiles();
  for (const list of [said, floated, trees, rocks, obstacles, buildings, sites]) list.length = 0;
  paths.clear();
  set(bag, newBag());
  set(game, { state: 'playing', day: 1, time: 100, plotsMax: 6 });
  set(player, { tool: 'enxada', act: null });
  house.lvl = 1;
});

/** Everything that a refusal must leave as it was. */
const farm = () =>
  JSON.stringify([
    bag,
    player.act,
    [...tiles.values()].map((t) => [t.i, t.j, t.soil, t.wet, t.fert, t.crop?.type, t.crop?.g]),
  ]);

/** Uses what he holds there, and lets the tool land. */
const use = (square: { i: number; j: number }) => {
  useOnTile(square);
  updateAct(9);
};

const at = (i: number, j: number) => ({ x: i * TILE, z: j * TILE });

test.each<[text: string, tool: string, given: () => void, square?: [number, number]]>([
  ['Só dá para arar dentro do seu terreno.', 'enxada', () => {}, [7, 0]],
  [
    'Tem algo no caminho.',
    'enxada',
    () => obstacles.push({ ...at(1, 0), r: 0.1 } satisfies Obstacle),
    [1, 0],
  ],
  [
    'Tem uma construção aqui.',
    'enxada',
    () =>
      buildings.push({ id: 1, type: 'galinheiro', x: 2.5, z: 0, rot: 0 } as (typeof buildings)[0]),
  ],
  [
    'Tem uma obra aqui.',
    'enxada',
    () => sites.push({ id: 1, type: 'estabulo', x: 0, z: 3.4, rot: 0, got: {} }),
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
      game.plotsMax = 2;
      createTilledBed(3, 0);
      createTilledBed(3, 1);
    },
  ],
  ['Tem uma planta crescendo aqui.', 'enxada', () => createTilledBed(0, 0, { crop: 'milho' })],
  ['Are a terra antes de regar.', 'regador', () => {}],
  ['Esse canteiro já está regado hoje.', 'regador', () => createTilledBed(0, 0, { wet: true })],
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
  ['Esse canteiro já está adubado.', 'adubo', () => createTilledBed(0, 0, { fert: true })],
  ['Sem adubo. Faça na composteira (Construir).', 'adubo', () => createTilledBed(0, 0)],
  [
    'Use o machado nas árvores. Para a horta, pegue a enxada (1).',
    'machado',
    () => createTilledBed(0, 0),
  ],
])('"%s" and nothing changes', (text, tool, given, [i, j] = [0, 0]) => {
  given();
  player.tool = tool;
  const before = farm();
  use({ i, j });
  expect(said).toEqual([text]);
  expect(farm()).toBe(before);
});

test('the host’s lessons leave nothing out of what a guest is told', () => {
  player.tool = 'machado';
  createTilledBed(0, 0);
  const ends = [tutorialOn.replace(() => true), actingGuest.replace(() => 7)];
  runGuestRequest({ a: 'tile', i: 0, j: 0 });
  for (const end of ends) end();
  expect(said).toEqual(['Use o machado nas árvores. Para a horta, pegue a enxada (1).']);
});

test('a bed from the hoe to the harvest', () => {
  const deeds: unknown[] = [];
  const restore = reward.replace((...deed) => void deeds.push(deed));
  const work = (tool: string) => {
    player.tool = tool;
    use({ i: 1, j: -2 });
  };
  work('enxada');
  work('regador');
  work('sem_cenoura');
  const tile = getTile(1, -2);
  expect([bag.water, bag.seeds.cenoura, tile?.crop?.stage]).toEqual([9, 5, 0]);
  updateCrops(99);
  expect(tile?.crop?.stage).toBe(2);
  updateCrops(2);
  work('regador'); // anything takes a ripe crop off, and no water is lost
  restore();
  expect(said).toEqual([]);
  expect([bag.water, bag.inv.cenoura]).toEqual([9, 1]);
  expect(tile).toMatchObject({ soil: true, wet: false, crop: null });
  expect(deeds).toEqual([['colheitas', 3]]);
  expect(floated).toEqual(['+1 cenoura (info)']);
});

test.each([
  ['in the first house', 1, false, 1, 100],
  ['fertilised', 1, true, 1, 66.7],
  ['in the best house, by the bees', 4, true, 1.2, 34.2],
])('a carrot %s', (_where, lvl, fert, bees, seconds) => {
  house.lvl = lvl;
  const restore = pollenMul.replace(() => bees);
  const tile = createTilledBed(0, 0, { wet: true, fert, crop: 'cenoura' });
  const dry = createTilledBed(1, 0, { crop: 'cenoura' });
  let t = 0;
  for (; tile.crop?.stage !== 3 && t < 200; t += 0.05) updateCrops(0.05);
  restore();
  expect(t).toBeCloseTo(seconds, 0);
  expect(dry.crop?.g).toBe(0);
});

test('fertiliser lasts until the harvest and doubles it', () => {
  bag.inv.adubo = 1;
  const tile = createTilledBed(0, 0, { crop: 'milho', g: CROPS.milho.grow - 1 });
  player.tool = 'adubo';
  use({ i: 0, j: 0 });
  expect([bag.inv.adubo, tile.fert]).toEqual([0, true]);
  setWet(tile, true);
  updateCrops(1);
  use({ i: 0, j: 0 });
  expect([bag.inv.milho, tile.fert]).toEqual([2, false]);
  expect(floated.at(-1)).toBe('+2 milhos (adubo) (gold)');
});

test('an empty bed is undone by a second click within 3 s, which frees its place', () => {
  game.plotsMax = 1;
  createTilledBed(0, 0);
  use({ i: 0, j: 0 });
  game.time += 3;
  use({ i: 0, j: 0 });
  expect(getTile(0, 0)?.soil).toBe(true);
  game.time += 2.9;
  use({ i: 0, j: 0 });
  expect(said).toEqual([
    'Clique de novo com a enxada para desfazer este canteiro.',
    'Clique de novo com a enxada para desfazer este canteiro.',
    'Canteiro desfeito. Canteiros: 0/1.',
  ]);
  use({ i: 2, j: 2 });
  expect([...tiles.keys()]).toEqual(['2,2']);
});

test('a broken hoe does nothing, a good one wears only when it tills', () => {
  const worn: string[] = [];
  const whole = toolWear.replace((tool) => void worn.push(tool));
  const ready = toolReady.replace(() => false);
  use({ i: 0, j: 0 });
  expect([tiles.size, said.length]).toEqual([0, 0]);
  ready();
  use({ i: 0, j: 0 });
  use({ i: 0, j: 0 });
  use({ i: 0, j: 0 }); // so quickly nobody has read the question
  expect(tiles.size).toBe(1);
  game.time += 1;
  use({ i: 0, j: 0 });
  whole();
  expect([tiles.size, worn]).toEqual([0, ['enxada']]);
});

test('while it rains, a wet bed says why', () => {
  createTilledBed(0, 0, { wet: true });
  player.tool = 'regador';
  const restore = rainStrength.replace(() => 0.5);
  use({ i: 0, j: 0 });
  restore();
  expect([said, bag.water]).toEqual([['A chuva já está regando a horta hoje.'], 10]);
});

test('only whole squares are worked, and a guest leaves the work to the host', () => {
  for (const n of [1e9, Number.NaN, Number.POSITIVE_INFINITY, '0', null]) {
    runGuestRequest({ a: 'tile', i: n, j: 0 });
    runGuestRequest({ a: 'tile', i: 0, j: n });
  }
  const sent: unknown[] = [];
  const restore = coopSend.replace((wish) => sent.push(wish) > 0);
  use({ i: 1, j: 2 });
  restore();
  expect(sent).toEqual([{ a: 'tile', i: 1, j: 2 }]);
  expect([tiles.size, said]).toEqual([0, []]);
});
