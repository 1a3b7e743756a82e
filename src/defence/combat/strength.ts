import { game } from '../../engine/core/game';
import { randomSource } from '../../engine/core/random';
import { playerLevel } from '../../engine/world/land';
import { nightCap } from '../../farm/haunts/coming';
import { type Slime, slimes, spawnSlime } from '../../farm/haunts/haunt';
import { slimeKind } from '../../farm/haunts/kinds';
import { forcaMinis } from '../../farm/haunts/queen';
import { vigiaMul } from '../guard/watch/watchman';

// Makes the nights harder from player level 11 on: more haunts, with more health and damage, that drop more coins.

/** Last player level without an increase, and the last with the slower increase. */
const LAST_NORMAL_LEVEL = 10;
const LAST_GENTLE_LEVEL = 35;

/** Returns the number of levels with the slower and with the faster increase. */
function countLevels() {
  const above = Math.max(0, playerLevel() - LAST_NORMAL_LEVEL);
  return {
    gentle: Math.min(above, LAST_GENTLE_LEVEL - LAST_NORMAL_LEVEL),
    steep: Math.max(0, above - (LAST_GENTLE_LEVEL - LAST_NORMAL_LEVEL)),
  };
}

/** Returns the factor for the haunts' health, damage and coins. */
export function forcaMul(): number {
  const { gentle, steep } = countLevels();
  return 1 + Math.min(1, gentle * 0.015 + steep * 0.03);
}

vigiaMul.answer(forcaMul);

/** Returns how many more haunts can come in one night. */
export function forcaExtra(): number {
  const { gentle, steep } = countLevels();
  return Math.min(8, Math.floor(gentle / 5) + Math.floor(steep / 4));
}

forcaMinis.answer(() => (playerLevel() >= 30 ? 8 : 6));

nightCap.wrap((inner) => () => inner() && Math.min(2 + game.day, 12 + forcaExtra()));

slimeKind.wrap((inner) => () => {
  const above = Math.max(0, playerLevel() - LAST_NORMAL_LEVEL);
  if (!above) return inner();
  const strong = 0.18 + 0.12 * Math.min(1, above / 30);
  const roll = randomSource.next();
  if (game.day >= 6 && roll < strong) return 'grande';
  return game.day >= 4 && roll < strong + 0.27 ? 'rapida' : 'comum';
});

declare module '../../farm/haunts/haunt' {
  interface Slime {
    /** factor by which it is stronger than its kind */
    forca?: number;
  }
}
declare module '../../farm/haunts/kinds' {
  interface SlimeKindDef {
    /** set if the kind's own values already depend on the player's level */
    grows?: boolean;
  }
}

function strengthen(haunt: Slime, factor: number) {
  const { K } = haunt;
  const more = (n: number) => Math.round(n * factor + 1e-9);
  haunt.forca = factor;
  haunt.K = { ...K, hp: more(K.hp), dmg: more(K.dmg), coins: more(K.coins) };
  haunt.hp = haunt.maxHp = haunt.K.hp;
}

spawnSlime.wrap((inner) => (kind, at) => {
  const before = slimes.length;
  inner(kind, at);
  const factor = forcaMul();
  if (factor <= 1) return;
  for (const haunt of slimes.slice(before))
    if (!haunt.forca && !haunt.K.grows) strengthen(haunt, factor);
});
