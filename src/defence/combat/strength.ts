import { game } from '../../engine/core/game';
import { chance } from '../../engine/core/random';
import { playerLevel } from '../../engine/world/land';
import { nightCap } from '../../farm/haunts/coming';
import { type Slime, slimes, spawnSlime } from '../../farm/haunts/haunt';
import { slimeKind } from '../../farm/haunts/kinds';
import { forcaMinis } from '../../farm/haunts/queen';
import { vigiaMul } from '../guard/watch/watchman';

// Makes the nights harder from player level 11 on: more haunts, with more health and damage, that drop more coins.

/** Last player level without an increase, and the last with the slower increase. */
const FROM = 10;
const HARD = 35;

/** Returns the number of levels with the slower and with the faster increase. */
function levels() {
  const above = Math.max(0, playerLevel() - FROM);
  return { gentle: Math.min(above, HARD - FROM), steep: Math.max(0, above - (HARD - FROM)) };
}

/** Returns the factor for the haunts' health, damage and coins. */
export function forcaMul(): number {
  const { gentle, steep } = levels();
  return 1 + Math.min(1, gentle * 0.015 + steep * 0.03);
}

vigiaMul.answer(forcaMul);

/** Returns how many more haunts can come in one night. */
export function forcaExtra(): number {
  const { gentle, steep } = levels();
  return Math.min(8, Math.floor(gentle / 5) + Math.floor(steep / 4));
}

forcaMinis.answer(() => (playerLevel() >= 30 ? 8 : 6));

nightCap.wrap((inner) => () => inner() && Math.min(2 + game.day, 12 + forcaExtra()));

slimeKind.wrap((inner) => () => {
  const above = Math.max(0, playerLevel() - FROM);
  if (!above) return inner();
  const strong = 0.18 + 0.12 * Math.min(1, above / 30);
  const u = chance.next();
  if (game.day >= 6 && u < strong) return 'grande';
  return game.day >= 4 && u < strong + 0.27 ? 'rapida' : 'comum';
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

function strengthen(s: Slime, by: number) {
  const { K } = s;
  const more = (n: number) => Math.round(n * by + 1e-9);
  s.forca = by;
  s.K = { ...K, hp: more(K.hp), dmg: more(K.dmg), coins: more(K.coins) };
  s.hp = s.maxHp = s.K.hp;
}

spawnSlime.wrap((inner) => (kind, at) => {
  const before = slimes.length;
  inner(kind, at);
  const by = forcaMul();
  if (by <= 1) return;
  for (const s of slimes.slice(before)) if (!s.forca && !s.K.grows) strengthen(s, by);
});
