import { game } from '../../engine/core/game';
import { randomSource } from '../../engine/core/random';
import { playerLevel } from '../../engine/world/land';
import { type Slime, slimes, spawnSlime } from '../../farm/haunts/haunt';
import { slimeKind } from '../../farm/haunts/kinds';
import { forcaMinis } from '../../farm/haunts/queen';
import { nightCap } from '../../farm/haunts/spawning';
import { vigiaMul } from '../guard/watch/watchman';

// Makes the nights harder from player level 11 on: more haunts, with more health and damage, that drop more coins.

/** Last player level at which haunts have normal strength, and the last from which their strength grows slowly. */
const LAST_NORMAL_LEVEL = 10;
const LAST_SLOW_LEVEL = 35;

/** Returns how many of the player's levels make the haunts a little stronger, and how many make them much stronger. */
function countStrengthLevels() {
  const levelsAbove = Math.max(0, playerLevel() - LAST_NORMAL_LEVEL);
  return {
    slowLevels: Math.min(levelsAbove, LAST_SLOW_LEVEL - LAST_NORMAL_LEVEL),
    fastLevels: Math.max(0, levelsAbove - (LAST_SLOW_LEVEL - LAST_NORMAL_LEVEL)),
  };
}

/** Returns the factor for the haunts' health, damage and coins. */
export function forcaMul(): number {
  const { slowLevels, fastLevels } = countStrengthLevels();
  return 1 + Math.min(1, slowLevels * 0.015 + fastLevels * 0.03);
}

vigiaMul.answer(forcaMul);

/** Returns how many more haunts can come in one night because of the player's level. */
export function forcaExtra(): number {
  const { slowLevels, fastLevels } = countStrengthLevels();
  return Math.min(8, Math.floor(slowLevels / 5) + Math.floor(fastLevels / 4));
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

declare module '../../farm/haunts/haunt' {
  interface Slime {
    /** factor by which the player's level has made the haunt stronger */
    forca?: number;
  }
}
declare module '../../farm/haunts/kinds' {
  interface SlimeKindDef {
    /** true if the strength of this kind already depends on the player's level, so that it isn't raised twice */
    scalesWithLevel?: boolean;
  }
}

/** Multiplies a haunt's health, damage and coins. */
function strengthen(haunt: Slime, factor: number) {
  const { def } = haunt;
  const multiply = (n: number) => Math.round(n * factor + 1e-9);
  haunt.forca = factor;
  haunt.def = {
    ...def,
    hp: multiply(def.hp),
    damage: multiply(def.damage),
    coins: multiply(def.coins),
  };
  haunt.hp = haunt.maxHp = haunt.def.hp;
}

spawnSlime.wrap((inner) => (kind, position) => {
  const previousCount = slimes.length;
  inner(kind, position);
  const factor = forcaMul();
  if (factor <= 1) return;
  for (const haunt of slimes.slice(previousCount))
    if (!haunt.forca && !haunt.def.scalesWithLevel) strengthen(haunt, factor);
});
