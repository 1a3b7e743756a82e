import { afterEach, beforeEach, expect, test } from 'vitest';
import { game } from '../../../engine/core/game';
import { leaveFarm } from '../../../engine/core/later';
import { set } from '../../../engine/core/set';
import { STEPS } from '../../../engine/core/steps';
import { banner } from '../../../engine/effects/banner';
import { buildFence } from '../../../engine/world/fence';
import { bag, newBag } from '../../../farm/bag';
import { DAY_LEN, updateClock } from '../../../farm/clock';
import { dawn } from '../../../farm/dawn';
import { slimeDefeated } from '../../../farm/haunts/defeat';
import { slimes } from '../../../farm/haunts/haunt';
import { calmMode, clearHaunts } from '../../../farm/night';
import { toast } from '../../../farm/page';
import { player } from '../../../farm/player';
import { isRaining } from '../../../farm/weather';
import { USES } from '../../../shell/controls/use/uses';
import { fence, fenceLoad, setHp } from '../../fence/fence';
import type { FencePiece } from '../../fence/piece';
import { fogo, fogoAcende, fogoPega, isBurning } from './fire';
import { mula, mulaForca } from './kind';
import { mulaNoite } from './visit';

const said: string[] = [];
toast.replace((text) => void said.push(text));
let rain = false;
isRaining.replace(() => rain);
let calm = false;
calmMode.replace(() => calm);

beforeEach(() => {
  leaveFarm();
  clearHaunts();
  rain = calm = false;
  said.length = 0;
  set(game, { state: 'playing', day: 5, t: DAY_LEN - 0.1, nightSpawned: 99 });
  game.time += 100;
  set(bag, newBag());
  buildFence();
  fenceLoad();
});
afterEach(() => {
  leaveFarm();
  clearHaunts();
});

const run = (seconds: number) => {
  for (let t = 0; t < seconds; t += 0.1) {
    game.time += 0.1;
    STEPS.mula?.(0.1);
  }
};
/** Pieces side by side, from one far from any opening. */
function row(): FencePiece[] {
  const first = fence.secs.findIndex(
    (p, i) => [1, 2, 3, 4].every((k) => fence.secs[i + k]?.alongX === p.alongX) && !p.door,
  );
  return fence.secs.slice(first, first + 5);
}

test('she comes on the fifth night of each season, once, and never on a quiet one', () => {
  expect([5, 6, 7, 12, 19].map((day) => mulaNoite(day))).toEqual([true, false, false, true, true]);
  updateClock(0.2);
  run(8);
  expect(slimes).toHaveLength(0);
  run(2);
  expect(slimes.map(({ kind, hp }) => [kind, hp])).toEqual([['mula', 320]]);
  const she = slimes[0];
  if (she) slimeDefeated(she);
  expect(said).toContain(
    'A Mula sem cabeça apareceu! Ela põe fogo na cerca de madeira: apague com o regador.',
  );
  clearHaunts();
  run(20);
  expect([slimes.length, mula.t]).toEqual([0, 0]);

  game.day = 12;
  expect(mulaForca()).toMatchObject({ n: 1, dmg: 16, fdps: 5.5, kick: 3, coins: 85 });
  run(7);
  expect(slimes).toHaveLength(1);
  fogoAcende(row()[0] as FencePiece, 0);
  calm = true;
  run(0.1);
  expect([slimes[0]?.dying, fogo.pieces.length]).toEqual([0.001, 0]);
});

test('fire leaps two pieces far, eats at wood, and leaves stone alone', () => {
  game.t = DAY_LEN + 10;
  mula.dia = 5;
  const [a, b, c, d] = row() as [FencePiece, FencePiece, FencePiece, FencePiece];
  expect(fogoAcende(a, 0)).toBe(true);
  run(3.5);
  expect([a, b, c].map(isBurning)).toEqual([true, false, false]);
  run(0.3);
  expect([b, c].map(isBurning)).toEqual([true, false]);
  run(20);
  expect(fogo.pieces).toEqual([]);
  expect([a, b, c, d].map(({ hp, max }) => Math.round(max - hp))).toEqual([32, 32, 32, 0]);
  expect([c, d].map(fogoPega)).toEqual([false, true]); // what has just burnt out doesn't catch again
  game.time += 12;
  expect(fogoPega(c)).toBe(true);
  d.tier = 3;
  expect(fogoPega(d)).toBe(false);

  setHp(a, 5);
  game.time += 20;
  fogoAcende(a, 2);
  run(2);
  expect(a.broken).toBe(true);
  expect(said.join()).toMatch(/O fogo quebrou/);

  rain = true;
  setHp(b, b.max);
  fogoAcende(b, 0);
  run(2.1);
  expect([isBurning(b), isBurning(c)]).toEqual([false, false]);

  // who takes over from a host knows that it burns, not for how long
  rain = false;
  setHp(d, d.max);
  d.tier = 1;
  d.fire = 99;
  fogo.pieces = [d];
  run(8.2);
  expect([isBurning(d), d.broken]).toEqual([false, false]);
});

test('the morning tells how the night went', () => {
  const news: string[] = [];
  const end = banner.replace((_, sub = '') => void news.push(sub));
  dawn({ threat: 9, lost: 2, broke: 1, held: false });
  end();
  expect(news.join()).toContain('as assombrações estragaram 2 plantas');
});

test('the watering can puts it out from near by, and needs water', () => {
  game.t = DAY_LEN + 10;
  mula.dia = 5;
  const [p] = row() as [FencePiece];
  fogoAcende(p, 2);
  set(player, { tool: 'regador', act: null });
  const stand = (far: number) => player.pos.set(p.x - p.nx * far, 0, p.z - p.nz * far);
  stand(2.7);
  expect(USES.fire()).toBeNull();
  stand(2.2);
  bag.water = 0;
  USES.fire()?.use();
  expect([isBurning(p), said.at(-1)]).toEqual([
    true,
    'O regador está vazio: encha no poço para apagar o fogo.',
  ]);
  bag.water = 3;
  player.act = null;
  USES.fire()?.use();
  expect([isBurning(p), bag.water, fogoPega(p)]).toEqual([false, 2, false]);
  expect(USES.fire()).toBeNull();
});
