import { hook } from '../../engine/core/hook';
import { set } from '../../engine/core/set';
import { shake } from '../../engine/effects/shake';
import { sfx } from '../../engine/sound/sfx';
import { isNight } from '../clock';
import { news } from '../news';
import { clearHaunts, queenNight } from '../night';
import { hauntReported, isAlive, type Slime, slimes, spawnSlime } from './haunt';

/** The boss that comes at full moon. */
export const queen = {
  /** it is still to come tonight */
  pending: false,
  /** seconds until it comes */
  t: 0,
  /** the boss, once it has appeared */
  s: null as Slime | null,
};

/** Seconds from nightfall until the boss appears. */
const BOSS_DELAY = 8;
/** Seconds between two calls for help. */
const CALL_INTERVAL = 9;

/** Returns the number of wisps at which the boss stops calling more. */
export const forcaMinis = hook((): number => 6);

/** Returns how many haunts the boss counts as while it is still to come. */
export const queenAhead = () => (queen.pending && isNight() ? 3 : 0);

/** Returns the boss while it is alive. */
export function boss(): Slime | null {
  const { s: haunt } = queen;
  return haunt && isAlive(haunt) && slimes.includes(haunt) ? haunt : null;
}

queenNight.answer(() => void set(queen, { pending: true, t: BOSS_DELAY, s: null }));

// the next night starts without a boss
clearHaunts.after(() => {
  set(queen, { pending: false, s: null });
});

hauntReported.after((_, haunt) => {
  if (haunt.kind !== 'rainha') return;
  queen.s = haunt;
  sfx.howl();
  shake(0.35);
});

/** Lets the boss appear, and later call wisps to its side. */
export function updateQueen(dt: number): void {
  if (queen.pending) {
    queen.t -= dt;
    if (queen.t > 0) return;
    queen.pending = false;
    spawnSlime('rainha');
    queen.s = slimes.at(-1) ?? null;
    sfx.howl();
    shake(0.35);
    news('O Lobisomem apareceu! Faça ele sumir e os fogos-fátuos se apagam.');
    return;
  }
  const haunt = boss();
  if (!haunt) return;
  haunt.callT -= dt;
  if (haunt.callT > 0) return;
  haunt.callT = CALL_INTERVAL;
  let wisps = 0;
  for (const other of slimes) if (other.kind === 'mini' && isAlive(other)) wisps++;
  if (wisps >= forcaMinis()) return;
  spawnSlime('mini', haunt.pos);
  spawnSlime('mini', haunt.pos);
  sfx.howl();
}
