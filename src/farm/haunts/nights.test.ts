import { afterEach, beforeAll, beforeEach, expect, test } from 'vitest';
import { game } from '../../engine/core/game';
import { nearest } from '../../engine/core/maths';
import { mulberry32, randomSource } from '../../engine/core/random';
import { setFields } from '../../engine/core/set';
import { banner } from '../../engine/effects/banner';
import { buildWorld } from '../../engine/world/build';
import { swordHit, turnPlayerTo } from '../actions';
import { animals } from '../animals/animals';
import { waitingAnimalCounts } from '../animals/homes';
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
import { slimeDefeated } from './defeat';
import { isAlive, slimes, spawnSlime } from './haunt';
import { nightSection, spawnHaunts } from './spawning';
import './sword';

const messages: string[] = [];
const earned = { coins: 0 };
const stats: Record<string, number> = {};
let restoreHooks: (() => void)[] = [];

// a farm with a scarecrow, and a henhouse with hens; `plantBeds` adds twelve beds, four of them near the scarecrow
beforeAll(() => {
  buildWorld();
  addBuilding('espantalho', 9, 6);
  waitingAnimalCounts.galinha = 4;
  addBuilding('galinheiro', -8, 8);
});

beforeEach(() => {
  randomSource.next = mulberry32(7);
  messages.length = earned.coins = 0;
  restoreHooks = [
    calmMode.replace(() => false),
    toast.replace((text) => void messages.push(text)),
    banner.replace((title, sub) => void messages.push(`${title} | ${sub}`)),
    earn.replace((coins) => {
      earned.coins += coins;
    }),
    reward.replace((stat, xp, amount = 1) => {
      stats[stat] = (stats[stat] ?? 0) + amount;
      stats.xp = (stats.xp ?? 0) + xp;
    }),
  ];
  setFields(game, { state: 'playing', day: 1, timeOfDay: DAY_LEN - 1, hauntsSpawned: 0 });
});
afterEach(() => {
  randomSource.next = Math.random;
  for (const restore of restoreHooks.reverse()) restore();
  clearHaunts();
});

function plantBeds() {
  for (const j of [0, 2, 4, 6]) {
    for (const i of [-1, 1]) createTilledBed(i, j, { crop: 'cenoura' });
    createTilledBed(5, j + 1, { crop: 'milho' });
  }
}

const countPlants = () => [...tiles.values()].filter((tile) => tile.crop).length;

/** Simulates one step of the night, in which the player runs to the nearest haunt and strikes it. */
function simulateDefence(dt: number, strikeTimer: { delay: number }) {
  game.time += dt;
  updateClock(dt);
  updateAnimals(dt);
  updateSlimes(dt);
  player.hp = 100;
  strikeTimer.delay -= dt;
  const nearestHaunt = nearest(slimes.filter(isAlive), (haunt) => distanceToPlayer(haunt.pos));
  if (!nearestHaunt) return;
  const distance = distanceToPlayer(nearestHaunt.pos);
  const step = Math.min(Math.max(0, distance - 1.5), player.speed * dt) / distance;
  player.pos.x += (nearestHaunt.pos.x - player.pos.x) * step;
  player.pos.z += (nearestHaunt.pos.z - player.pos.z) * step;
  if (distance > 2 || strikeTimer.delay > 0) return;
  strikeTimer.delay = 0.4;
  turnPlayerTo(nearestHaunt.pos.x, nearestHaunt.pos.z);
  player.yaw = player.targetYaw;
  swordHit();
}

/** Coins, straw and experience that the player gets for defeating a haunt, by its kind. */
const REWARDS: Record<string, [number, number, number]> = {
  comum: [4, 1, 5],
  rapida: [5, 0, 5],
  grande: [9, 2, 5],
  mini: [2, 0, 1],
  rainha: [120, 0, 60],
};

test('a player with a sword defeats all haunts of ten nights, the werewolf included, and gets the rewards', () => {
  const defeatedKinds: string[] = [];
  slimeDefeated.wrap((inner) => (haunt) => {
    defeatedKinds.push(haunt.kind);
    inner(haunt);
  });
  const strikeTimer = { delay: 0 };
  for (let day = 1; day <= 10; day++) {
    plantBeds();
    defeatedKinds.length = earned.coins = bag.inv.gosma = stats.xp = 0;
    game.timeOfDay = DAY_LEN - 1;
    while (game.day === day) simulateDefence(1 / 20, strikeTimer);
    const sumRewards = (i: 0 | 1 | 2) =>
      defeatedKinds.reduce((sum, kind) => sum + (REWARDS[kind]?.[i] ?? NaN), 0);
    const ordinaryKinds = defeatedKinds.filter((kind) => kind !== 'mini' && kind !== 'rainha');
    expect(ordinaryKinds.length, `day ${day}`).toBe(Math.min(2 + day, 12));
    expect([earned.coins, bag.inv.gosma, stats.xp]).toEqual([
      sumRewards(0),
      sumRewards(1),
      sumRewards(2),
    ]);
    expect(defeatedKinds.includes('rainha'), `day ${day}`).toBe(day === 7);
    expect(ordinaryKinds.includes('rapida') && day < 4).toBe(false);
    expect(ordinaryKinds.includes('grande') && day < 6).toBe(false);
    expect(slimes).toEqual([]);
  }
  expect(stats.rainhas).toBe(1);
  expect(animals.length).toBe(4);
});

test('a sleeping player loses one plant for each haunt that would have come, but none near the scarecrow', () => {
  const raidStrengths: number[] = [];
  for (let day = 1; day <= 10; day++) {
    plantBeds();
    game.timeOfDay = DAY_LEN - 1;
    updateClock(2);
    expect(isNight()).toBe(true);
    const { raidStrength, exposedPlantCount } = nightThreat();
    const raid = nightRaid();
    dawn(raid);
    expect(raid).toEqual({
      raidStrength,
      lost: Math.min(raidStrength, exposedPlantCount),
      brokenFencePieceCount: 0,
      held: false,
    });
    expect(countPlants()).toBe(12 - (raid?.lost ?? 0));
    raidStrengths.push(raidStrength);
  }
  expect(raidStrengths).toEqual([3, 4, 5, 6, 7, 8, 9 + 3, 10, 11, 12]);
  expect([...tiles.values()].filter((t) => t.crop?.type === 'milho').length).toBe(4);
  expect(messages).toContain('Dia 2 | Enquanto você dormia, as assombrações estragaram 3 plantas');
});

test('the saved game counts the haunts defeated tonight, and ignores the werewolf and its wisps', () => {
  for (let i = 0; i < 3; i++) {
    game.hauntDelay = 0;
    spawnHaunts(0);
  }
  for (const haunt of slimes.slice(0, 2)) slimeDefeated(haunt);
  for (const kind of ['rainha', 'mini', 'mini']) spawnSlime(kind, player.pos);
  expect(nightSection.write()).toBe(2);
});
