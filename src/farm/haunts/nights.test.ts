import { afterEach, beforeAll, beforeEach, expect, test } from 'vitest';
import { game } from '../../engine/core/game';
import { nearest } from '../../engine/core/maths';
import { mulberry32, randomSource } from '../../engine/core/random';
import { set } from '../../engine/core/set';
import { banner } from '../../engine/effects/banner';
import { buildWorld } from '../../engine/world/build';
import { swordHit, turnPlayerTo } from '../actions';
import { animals } from '../animals/animals';
import { waiting } from '../animals/homes';
import { updateAnimals } from '../animals/walking';
import { bag } from '../bag';
import { createTilledBed, tiles } from '../beds';
import '../building/fixtures';
import { addBuilding } from '../building/building';
import { DAY_LEN, isNight, updateClock } from '../clock';
import { dawn } from '../dawn';
import { earn, reward } from '../money';
import { calmMode, clearHaunts, nightRaid } from '../night';
import { toast } from '../page';
import { distanceToPlayer, player } from '../player';
import { nightThreat } from '../sleep';
import { updateSlimes } from './behaviour';
import { nightSection, spawnHaunts } from './coming';
import { slimeDefeated } from './defeat';
import { isAlive, slimes, spawnSlime } from './haunt';
import './sword';

const told: string[] = [];
const coins = { won: 0 };
const deeds: Record<string, number> = {};
let undo: (() => void)[] = [];

/** Twelve beds, four of them under a scarecrow, and a coop with hens. */
beforeAll(() => {
  buildWorld();
  addBuilding('espantalho', 9, 6);
  waiting.galinha = 4;
  addBuilding('galinheiro', -8, 8);
});

beforeEach(() => {
  randomSource.next = mulberry32(7);
  told.length = coins.won = 0;
  undo = [
    calmMode.replace(() => false),
    toast.replace((text) => void told.push(text)),
    banner.replace((title, sub) => void told.push(`${title} | ${sub}`)),
    earn.replace((n) => {
      coins.won += n;
    }),
    reward.replace((stat, xp, n = 1) => {
      deeds[stat] = (deeds[stat] ?? 0) + n;
      deeds.xp = (deeds.xp ?? 0) + xp;
    }),
  ];
  set(game, { state: 'playing', day: 1, t: DAY_LEN - 1, nightSpawned: 0 });
});
afterEach(() => {
  randomSource.next = Math.random;
  for (const back of undo.reverse()) back();
  clearHaunts();
});

function plantAll() {
  for (const j of [0, 2, 4, 6]) {
    for (const i of [-1, 1]) createTilledBed(i, j, { crop: 'cenoura' });
    createTilledBed(5, j + 1, { crop: 'milho' });
  }
}

const plants = () => [...tiles.values()].filter((tile) => tile.crop).length;

/** One step of the night; the farmer runs to the nearest haunt and strikes. */
function defend(dt: number, swing: { t: number }) {
  game.time += dt;
  updateClock(dt);
  updateAnimals(dt);
  updateSlimes(dt);
  player.hp = 100;
  swing.t -= dt;
  const foe = nearest(slimes.filter(isAlive), (s) => distanceToPlayer(s.pos));
  if (!foe) return;
  const far = distanceToPlayer(foe.pos);
  const step = Math.min(Math.max(0, far - 1.5), player.speed * dt) / far;
  player.pos.x += (foe.pos.x - player.pos.x) * step;
  player.pos.z += (foe.pos.z - player.pos.z) * step;
  if (far > 2 || swing.t > 0) return;
  swing.t = 0.4;
  turnPlayerTo(foe.pos.x, foe.pos.z);
  player.yaw = player.targetYaw;
  swordHit();
}

/** Coins, straw and experience for each kind. */
const WORTH: Record<string, [number, number, number]> = {
  comum: [4, 1, 5],
  rapida: [5, 0, 5],
  grande: [9, 2, 5],
  mini: [2, 0, 1],
  rainha: [120, 0, 60],
};

test('ten nights with a sword: every haunt comes, falls and pays, the werewolf too', () => {
  const fallen: string[] = [];
  slimeDefeated.wrap((inner) => (s) => {
    fallen.push(s.kind);
    inner(s);
  });
  const swing = { t: 0 };
  for (let day = 1; day <= 10; day++) {
    plantAll();
    fallen.length = coins.won = bag.inv.gosma = deeds.xp = 0;
    game.t = DAY_LEN - 1;
    while (game.day === day) defend(1 / 20, swing);
    const sum = (i: 0 | 1 | 2) => fallen.reduce((n, kind) => n + (WORTH[kind]?.[i] ?? NaN), 0);
    const own = fallen.filter((kind) => kind !== 'mini' && kind !== 'rainha');
    expect(own.length, `day ${day}`).toBe(Math.min(2 + day, 12));
    expect([coins.won, bag.inv.gosma, deeds.xp]).toEqual([sum(0), sum(1), sum(2)]);
    expect(fallen.includes('rainha'), `day ${day}`).toBe(day === 7);
    expect(own.includes('rapida') && day < 4).toBe(false);
    expect(own.includes('grande') && day < 6).toBe(false);
    expect(slimes).toEqual([]);
  }
  expect(deeds.rainhas).toBe(1);
  expect(animals.length).toBe(4);
});

test('ten nights asleep: as many plants are lost as haunts would have come, but none under the scarecrow', () => {
  const lost: number[] = [];
  for (let day = 1; day <= 10; day++) {
    plantAll();
    game.t = DAY_LEN - 1;
    updateClock(2);
    expect(isNight()).toBe(true);
    const { ahead, open } = nightThreat();
    const raid = nightRaid();
    dawn(raid);
    expect(raid).toEqual({ threat: ahead, lost: Math.min(ahead, open), broke: 0, held: false });
    expect(plants()).toBe(12 - (raid?.lost ?? 0));
    lost.push(ahead);
  }
  expect(lost).toEqual([3, 4, 5, 6, 7, 8, 9 + 3, 10, 11, 12]);
  expect([...tiles.values()].filter((t) => t.crop?.type === 'milho').length).toBe(4);
  expect(told).toContain('Dia 2 | Enquanto você dormia, as assombrações estragaram 3 plantas');
});

test('who was driven away tonight is kept, whoever else is about', () => {
  for (let n = 0; n < 3; n++) {
    game.spawnT = 0;
    spawnHaunts(0);
  }
  for (const s of slimes.slice(0, 2)) slimeDefeated(s);
  for (const kind of ['rainha', 'mini', 'mini']) spawnSlime(kind, player.pos);
  expect(nightSection.write()).toBe(2);
});
