import { hook } from '../../engine/core/hook';
import { set } from '../../engine/core/set';
import { shake } from '../../engine/effects/shake';
import { sfx } from '../../engine/sound/sfx';
import { isNight } from '../clock';
import { news } from '../news';
import { clearHaunts, queenNight } from '../night';
import { hauntReported, isAlive, type Slime, slimes, spawnSlime } from './haunt';

/** State of the boss, a werewolf that comes at full moon. */
export const queen = {
  /** true if the boss is still to come tonight */
  pending: false,
  /** seconds until the boss comes */
  spawnDelay: 0,
  /** the boss, once it has appeared */
  haunt: null as Slime | null,
};

/** Seconds from nightfall until the boss appears. */
const BOSS_DELAY = 8;
/** Seconds between two howls with which the boss calls wisps. */
const CALL_INTERVAL = 9;

/** Returns the number of wisps at which the boss stops calling more. */
export const forcaMinis = hook((): number => 6);

/** Returns how many haunts the boss counts as while it is still to come. */
export const queenAhead = () => (queen.pending && isNight() ? 3 : 0);

/** Returns the boss while it is alive. */
export function livingBoss(): Slime | null {
  const { haunt } = queen;
  return haunt && isAlive(haunt) && slimes.includes(haunt) ? haunt : null;
}

queenNight.answer(() => void set(queen, { pending: true, spawnDelay: BOSS_DELAY, haunt: null }));

// the next night starts without a boss
clearHaunts.after(() => {
  set(queen, { pending: false, haunt: null });
});

hauntReported.after((_result, haunt) => {
  if (haunt.kind !== 'rainha') return;
  queen.haunt = haunt;
  sfx.howl();
  shake(0.35);
});

/** Makes the boss appear, and later call wisps. */
export function updateQueen(dt: number): void {
  if (queen.pending) {
    queen.spawnDelay -= dt;
    if (queen.spawnDelay > 0) return;
    queen.pending = false;
    spawnSlime('rainha');
    queen.haunt = slimes.at(-1) ?? null;
    sfx.howl();
    shake(0.35);
    news('O Lobisomem apareceu! Faça ele sumir e os fogos-fátuos se apagam.');
    return;
  }
  const haunt = livingBoss();
  if (!haunt) return;
  haunt.callDelay -= dt;
  if (haunt.callDelay > 0) return;
  haunt.callDelay = CALL_INTERVAL;
  let wispCount = 0;
  for (const wisp of slimes) if (wisp.kind === 'mini' && isAlive(wisp)) wispCount++;
  if (wispCount >= forcaMinis()) return;
  spawnSlime('mini', haunt.pos);
  spawnSlime('mini', haunt.pos);
  sfx.howl();
}
