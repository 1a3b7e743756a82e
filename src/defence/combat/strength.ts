import { game } from '../../engine/core/game';
import { randomSource } from '../../engine/core/random';
import { playerLevel } from '../../engine/world/land';
import { type Slime, spawnSlime } from '../../farm/haunts/haunt';
import { slimeKind } from '../../farm/haunts/kinds';
import { forcaMinis } from '../../farm/haunts/queen';
import { nightCap } from '../../farm/haunts/spawning';
import { vigiaMul } from '../guard/watch/watchman';

// Makes the nights harder from player level 11 on: more haunts (creatures that attack the farm at night) come, and they
// have more health, do more damage and drop more coins.

/** Last player level at which haunts have their normal strength. */
const LAST_NORMAL_LEVEL = 10;
/** Last player level up to which the haunts' strength grows slowly; after it, their strength grows faster. */
const LAST_SLOW_GROWTH_LEVEL = 35;

/** Counts the player levels that make the haunts stronger: those with slow growth, and those with fast growth. */
function countStrengthLevels() {
  const levelsAbove = Math.max(0, playerLevel() - LAST_NORMAL_LEVEL);
  return {
    slowGrowthLevels: Math.min(levelsAbove, LAST_SLOW_GROWTH_LEVEL - LAST_NORMAL_LEVEL),
    fastGrowthLevels: Math.max(0, levelsAbove - (LAST_SLOW_GROWTH_LEVEL - LAST_NORMAL_LEVEL)),
  };
}

/** Returns the factor by which the player's level raises the haunts' health, damage and coins. */
export function forcaMul(): number {
  const { slowGrowthLevels, fastGrowthLevels } = countStrengthLevels();
  return 1 + Math.min(1, slowGrowthLevels * 0.015 + fastGrowthLevels * 0.03);
}

vigiaMul.answer(forcaMul);

/** Returns how many more haunts can come in one night because of the player's level. */
export function forcaExtra(): number {
  const { slowGrowthLevels, fastGrowthLevels } = countStrengthLevels();
  return Math.min(8, Math.floor(slowGrowthLevels / 5) + Math.floor(fastGrowthLevels / 4));
}

forcaMinis.answer(() => (playerLevel() >= 30 ? 8 : 6));

nightCap.wrap((inner) => () => inner() && Math.min(2 + game.day, 12 + forcaExtra()));

slimeKind.wrap((inner) => () => {
  const levelsAbove = Math.max(0, playerLevel() - LAST_NORMAL_LEVEL);
  if (!levelsAbove) return inner();
  const largeChance = 0.18 + 0.12 * Math.min(1, levelsAbove / 30);
  const randomValue = randomSource.next();
  if (game.day >= 6 && randomValue < largeChance) return 'grande';
  return game.day >= 4 && randomValue < largeChance + 0.27 ? 'rapida' : 'comum';
});

declare module '../../farm/haunts/kinds' {
  interface SlimeKindDef {
    /** true if the strength of this kind already depends on the player's level, so that it isn't raised twice */
    scalesWithLevel?: boolean;
  }
}

/** Makes a haunt stronger: multiplies its health, its damage and the coins that it drops. */
function strengthen(haunt: Slime, factor: number) {
  const { def } = haunt;
  const multiply = (value: number) => Math.round(value * factor + 1e-9);
  haunt.def = {
    ...def,
    hp: multiply(def.hp),
    damage: multiply(def.damage),
    coins: multiply(def.coins),
  };
  haunt.hp = haunt.maxHp = haunt.def.hp;
}

spawnSlime.after((haunt) => {
  const factor = forcaMul();
  if (factor > 1 && !haunt.def.scalesWithLevel) strengthen(haunt, factor);
});
