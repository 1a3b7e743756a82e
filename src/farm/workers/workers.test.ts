import { beforeEach, describe, expect, test } from 'vitest';
import { game } from '../../engine/core/game';
import { set } from '../../engine/core/set';
import { playerLevel } from '../../engine/world/land';
import { trees } from '../../engine/world/trees';
import { bag, newBag } from '../bag';
import { clearTiles, createTilledBed } from '../beds';
import type { Worker } from './helper';
import '../building/fixtures';
import { addBuilding, clearBuildings } from '../building/building';
import { DAY_LEN } from '../clock';
import { workersDawn } from '../dawn';
import { deer, spawnDeer } from '../deer/deer';
import { toast } from '../page';
import { updateWorkers } from './day';
import { hireWorker, setJob } from './hiring';
import { depositFood, kitchen } from './kitchen';
import { clearWorkers, makeWorker, workers } from './worker';

const said: string[] = [];
toast.replace((text) => void said.push(text));
playerLevel.replace(() => 40);

/** The game's time at an hour of the day. */
const hour = (h: number) => ((h - 6) / 14) * DAY_LEN;

beforeEach(() => {
  said.length = 0;
  clearWorkers();
  clearTiles();
  clearBuildings();
  trees.length = 0;
  addBuilding('casa_trab', 0, 0, 0, { lvl: 6 });
  set(bag, newBag());
  set(kitchen, { food: 0 });
  set(game, { day: 1, t: hour(8), coins: 10_000 });
});

function live(seconds: number, dt = 1 / 30) {
  for (let t = 0; t < seconds; t += dt) {
    game.time += dt;
    game.t += dt;
    updateWorkers(dt);
  }
}

const firstSeen = (w: Worker) => {
  live(0.1);
  return w.status;
};

describe('what a farmhand does first, and what he says', () => {
  const noSeeds = () => set(bag.seeds, { cenoura: 0, milho: 0 });
  test.each<[status: string, given: () => void]>([
    ['Sem canteiros: are a terra com a enxada', () => {}],
    ['Indo plantar', () => createTilledBed(5, 5)],
    [
      'Indo colher',
      () => [createTilledBed(5, 5), createTilledBed(9, 5, { crop: 'cenoura', g: 99 })],
    ],
    ['Indo regar', () => [createTilledBed(5, 5), createTilledBed(6, 5, { crop: 'cenoura' })]],
    ['Tudo em dia na horta', () => createTilledBed(5, 5, { crop: 'cenoura', wet: true })],
    ['Sem sementes: compre no mercado', () => [createTilledBed(5, 5), noSeeds()]],
    [
      'Sem sementes da estação: compre no mercado',
      () => {
        createTilledBed(5, 5);
        noSeeds();
        bag.seeds.milho = 3;
        game.day = 22; // winter
      },
    ],
  ])('%s', (status, given) => {
    given();
    expect(firstSeen(makeWorker('Zé', 'agricultura', true))).toBe(status);
  });

  test('nobody takes what another is at', () => {
    for (const i of [5, 6, 7]) createTilledBed(i, 5);
    const all = ['Zé', 'Dita', 'Tonho'].map((name) => makeWorker(name, 'agricultura', true));
    live(0.1);
    expect(new Set(all.map((w) => w.task?.ref)).size).toBe(3);
  });

  test('with an empty can he goes to the well, and then on watering', () => {
    createTilledBed(2, 2, { crop: 'cenoura' });
    const w = makeWorker('Zé', 'agricultura', true);
    w.water = 0;
    expect(firstSeen(w)).toBe('Buscando água no poço');
    live(20);
    expect(w.water).toBe(9);
  });
});

describe('meals', () => {
  test('who is first eats first; the next begins when there is food again', () => {
    kitchen.food = 2;
    const [first, second] = ['Zé', 'Dita'].map((n) => makeWorker(n, 'agricultura', false));
    live(0.1);
    expect([first?.fedToday, second?.short, second?.warn]).toEqual([true, 'Com fome!', true]);
    bag.inv.milho = 1;
    depositFood({ k: 'milho', n: 999 });
    live(0.1);
    expect([second?.fedToday, second?.warn, kitchen.food, bag.inv.milho]).toEqual([
      true,
      true,
      0,
      0,
    ]);
    expect(second?.status).toContain('Sem canteiros');
  });

  test('a new day counts those without a meal', () => {
    kitchen.food = 5;
    for (const n of ['Zé', 'Dita', 'Tonho']) makeWorker(n, 'folga', true);
    expect(workersDawn()).toBe(1);
    expect(workers.some((w) => w.fedToday)).toBe(false);
  });
});

describe('goods', () => {
  test('a new job begins with carrying home what the old one gave', () => {
    const w = makeWorker('Zé', 'madeira', true, { madeira: 5 });
    live(0.1);
    w.pos.set(12, 0, 12);
    expect(setJob(w, 'agricultura')).toBe(true);
    expect(firstSeen(w)).toBe('Levando a madeira para a casa');
    live(15);
    expect([bag.wood, w.bag]).toEqual([5, {}]);
  });

  test('a hunter kills a deer, takes it apart, brings it home and rests', () => {
    spawnDeer(0);
    set(deer[0]?.pos ?? {}, { x: 15, z: 0 });
    const w = makeWorker('Zé', 'caca', true);
    live(10);
    expect([w.status, deer[0]?.hp]).toEqual(['Caçando cervo', 14]);
    live(17);
    expect([deer, bag.inv.carne, bag.inv.couro, w.short]).toEqual([[], 2, 1, 'Descansando']);
  });
});

test.each<[said: string, given: () => void]>([
  ['Construa a casa dos trabalhadores primeiro.', clearBuildings],
  [
    'A casa está cheia. Melhore a casa para contratar mais.',
    () => [1, 2, 3, 4, 5, 6].map((n) => makeWorker(`${n}`, 'folga', true)),
  ],
  ['Contratar custa 200 moedas (você tem 30).', () => set(game, { coins: 30 })],
])('nobody comes: %s', (text, given) => {
  given();
  const before = workers.length;
  hireWorker({});
  expect([said, workers.length]).toEqual([[text], before]);
});
