import { afterEach, beforeEach, expect, test } from 'vitest';
import { game } from '../../../engine/core/game';
import { setFields } from '../../../engine/core/set';
import { FRAME_STEPS } from '../../../engine/core/steps';
import { leaveFarm } from '../../../engine/core/timers';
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
import { STATES_BY_MESSAGE_KEY } from '../../../farm/shared';
import { isRaining } from '../../../farm/weather';
import { USE_ACTION_FINDERS } from '../../../shell/controls/use/action-finders';
import { fence, fenceLoad, setHp } from '../../fence/fence';
import type { FencePiece } from '../../fence/piece';
import { fogo, fogoAcende, fogoPega, isBurning } from './fire';
import { mula, mulaForca } from './kind';
import { mulaNoite } from './visit';

const messages: string[] = [];
toast.replace((text) => void messages.push(text));
let isRainy = false;
isRaining.replace(() => isRainy);
let isCalm = false;
calmMode.replace(() => isCalm);

beforeEach(() => {
  leaveFarm();
  clearHaunts();
  isRainy = isCalm = false;
  messages.length = 0;
  setFields(game, { state: 'playing', day: 5, timeOfDay: DAY_LEN - 0.1, hauntsSpawned: 99 });
  game.time += 100;
  setFields(bag, newBag());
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
    FRAME_STEPS.mula?.(0.1);
  }
};
/** Returns five adjacent pieces of the fence, starting with one that isn't next to an opening. */
function findAdjacentPieces(): FencePiece[] {
  const firstIndex = fence.boundaryPieces.findIndex(
    (p, i) =>
      [1, 2, 3, 4].every((offset) => fence.boundaryPieces[i + offset]?.isAlongX === p.isAlongX) &&
      !p.endAtOpening,
  );
  return fence.boundaryPieces.slice(firstIndex, firstIndex + 5);
}

test('the mule comes once, on the fifth night of each season, but never on a calm night', () => {
  expect([5, 6, 7, 12, 19].map((day) => mulaNoite(day))).toEqual([true, false, false, true, true]);
  updateClock(0.2);
  run(8);
  expect(slimes).toHaveLength(0);
  run(2);
  expect(slimes.map(({ kind, hp }) => [kind, hp])).toEqual([['mula', 320]]);
  const mule = slimes[0];
  if (mule) slimeDefeated(mule);
  expect(messages).toContain(
    'A Mula sem cabeça apareceu! Ela põe fogo na cerca de madeira: apague com o regador.',
  );
  clearHaunts();
  run(20);
  expect([slimes.length, mula.arrivalDelay]).toEqual([0, 0]);

  game.day = 12;
  expect(mulaForca()).toMatchObject({
    seasonCount: 1,
    damage: 16,
    fireDamagePerSecond: 5.5,
    kickDamagePerSecond: 3,
    coins: 85,
  });
  run(7);
  expect(slimes).toHaveLength(1);
  fogoAcende(findAdjacentPieces()[0] as FencePiece, 0);
  isCalm = true;
  run(0.1);
  expect([slimes[0]?.fadeTime, fogo.size]).toEqual([0.001, 0]);
});

test('a fire spreads twice and damages wood, but not stone', () => {
  game.timeOfDay = DAY_LEN + 10;
  mula.lastVisitDay = 5;
  const [firstPiece, secondPiece, thirdPiece, fourthPiece] = findAdjacentPieces() as [
    FencePiece,
    FencePiece,
    FencePiece,
    FencePiece,
  ];
  expect(fogoAcende(firstPiece, 0)).toBe(true);
  run(3.5);
  expect([firstPiece, secondPiece, thirdPiece].map(isBurning)).toEqual([true, false, false]);
  run(0.3);
  expect([secondPiece, thirdPiece].map(isBurning)).toEqual([true, false]);
  run(20);
  expect(fogo.size).toBe(0);
  expect(
    [firstPiece, secondPiece, thirdPiece, fourthPiece].map(({ hp, maxHp }) =>
      Math.round(maxHp - hp),
    ),
  ).toEqual([32, 32, 32, 0]);
  // a piece that has just burnt can't catch fire again
  expect([thirdPiece, fourthPiece].map(fogoPega)).toEqual([false, true]);
  game.time += 12;
  expect(fogoPega(thirdPiece)).toBe(true);
  fourthPiece.tier = 3;
  expect(fogoPega(fourthPiece)).toBe(false);

  setHp(firstPiece, 5);
  game.time += 20;
  fogoAcende(firstPiece, 2);
  run(2);
  expect(firstPiece.broken).toBe(true);
  expect(messages.join()).toMatch(/O fogo quebrou/);

  isRainy = true;
  setHp(secondPiece, secondPiece.maxHp);
  fogoAcende(secondPiece, 0);
  run(2.1);
  expect([isBurning(secondPiece), isBurning(thirdPiece)]).toEqual([false, false]);

  // a guest who becomes the host knows only that a piece is burning, not for how long
  isRainy = false;
  setHp(fourthPiece, fourthPiece.maxHp);
  fourthPiece.tier = 1;
  STATES_BY_MESSAGE_KEY.fogo?.applyState([fourthPiece.id]);
  run(8.2);
  expect([isBurning(fourthPiece), fourthPiece.broken]).toEqual([false, false]);
});

test('the banner in the morning reports the damage of the night', () => {
  const morningTexts: string[] = [];
  const restoreBanner = banner.replace((_, sub = '') => void morningTexts.push(sub));
  dawn({ raidStrength: 9, lost: 2, brokenFencePieceCount: 1, held: false });
  restoreBanner();
  expect(morningTexts.join()).toContain('as assombrações estragaram 2 plantas');
});

test('the player can put out a fire nearby with the watering can if there is water in it', () => {
  game.timeOfDay = DAY_LEN + 10;
  mula.lastVisitDay = 5;
  const [piece] = findAdjacentPieces() as [FencePiece];
  fogoAcende(piece, 2);
  setFields(player, { tool: 'regador', act: null });
  const standAt = (distance: number) =>
    player.pos.set(piece.x - piece.outwardsX * distance, 0, piece.z - piece.outwardsZ * distance);
  standAt(2.7);
  expect(USE_ACTION_FINDERS.fire()).toBeNull();
  standAt(2.2);
  bag.water = 0;
  USE_ACTION_FINDERS.fire()?.use();
  expect([isBurning(piece), messages.at(-1)]).toEqual([
    true,
    'O regador está vazio: encha no poço para apagar o fogo.',
  ]);
  bag.water = 3;
  player.act = null;
  USE_ACTION_FINDERS.fire()?.use();
  expect([isBurning(piece), bag.water, fogoPega(piece)]).toEqual([false, 2, false]);
  expect(USE_ACTION_FINDERS.fire()).toBeNull();
});
