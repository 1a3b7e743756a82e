import { test } from 'vitest';
import { game } from '../../engine/core/game';
import { buildWorld } from '../../engine/world/build';
import { bag } from '../bag';
import { layBed, updateCrops } from '../beds';
import { buildings } from '../buildings';
import { updateClock } from '../clock';
import { updateRocks, updateTrees } from '../woods';
import { updateWorkers } from './day';
import { kitchen } from './kitchen';
import { makeWorker, workers } from './worker';

test('probe', () => {
  buildWorld();
  buildings.push({
    id: 1,
    type: 'casa_trab',
    x: 8,
    z: 8,
    rot: 0,
    fed: false,
    fedT: 0,
    lvl: 6,
    obs: [],
  });
  kitchen.food = 100;
  bag.seeds.cenoura = 50;
  for (let i = -3; i < 3; i++) for (let j = 1; j < 4; j++) layBed(i, j);
  makeWorker('Zé', 'agricultura', true);
  makeWorker('Dita', 'madeira', true);
  makeWorker('Tonho', 'pedra', true);
  makeWorker('Nina', 'folga', true);
  makeWorker('Juca', 'pesca', true);
  makeWorker('Cida', 'mina', true);
  for (let n = 0; n < 6; n++) makeWorker(`x${n}`, n % 2 ? 'madeira' : 'agricultura', true);
  const log: string[] = [];
  const last: string[] = [];
  const ms: number[] = [];
  const t0 = performance.now();
  const dt = 1 / 30;
  for (let s = 0; s < 720; s += dt) {
    game.time += dt;
    updateClock(dt);
    updateCrops(dt);
    updateTrees(dt);
    updateRocks(dt);
    const t = performance.now();
    updateWorkers(dt);
    ms.push(performance.now() - t);
    workers.forEach((w, i) => {
      const now = `${w.status}${w.warn ? '!' : ''}`;
      if (last[i] === now) return;
      last[i] = now;
      if (i < 6)
        log.push(
          `${s.toFixed(1)} ${w.name}: ${now} @${w.pos.x.toFixed(1)},${w.pos.z.toFixed(1)} ${JSON.stringify(w.bag)}`,
        );
    });
  }
  ms.sort((a, b) => a - b);
  console.log(log.join('\n'));
  console.log(
    'total',
    performance.now() - t0,
    'median',
    ms[ms.length >> 1],
    'p99',
    ms[Math.floor(ms.length * 0.99)],
    'max',
    ms.at(-1),
    'sum',
    ms.reduce((a, b) => a + b),
  );
  console.log(JSON.stringify(bag), game.day);
});
