import { hook } from '../../engine/core/hook';
import { set } from '../../engine/core/set';
import { shake } from '../../engine/effects/shake';
import { sfx } from '../../engine/sound/sfx';
import { isNight } from '../clock';
import { news } from '../news';
import { clearHaunts, queenNight } from '../night';
import { alive, hauntSeen, type Slime, slimes, spawnSlime } from './haunt';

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
const AFTER_DUSK = 8;
/** Seconds between two calls for help. */
const CALLS = 9;

/** Returns the number of wisps at which the boss stops calling more. */
export const forcaMinis = hook((): number => 6);

/** Returns how many haunts the boss counts as while it is still to come. */
export const queenAhead = () => (queen.pending && isNight() ? 3 : 0);

/** Returns the boss while it is alive. */
export function boss(): Slime | null {
  const { s } = queen;
  return s && alive(s) && slimes.includes(s) ? s : null;
}

queenNight.answer(() => void set(queen, { pending: true, t: AFTER_DUSK, s: null }));

// the next night starts without a boss
clearHaunts.after(() => {
  set(queen, { pending: false, s: null });
});

hauntSeen.after((_, s) => {
  if (s.kind !== 'rainha') return;
  queen.s = s;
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
  const s = boss();
  if (!s) return;
  s.callT -= dt;
  if (s.callT > 0) return;
  s.callT = CALLS;
  let wisps = 0;
  for (const o of slimes) if (o.kind === 'mini' && alive(o)) wisps++;
  if (wisps >= forcaMinis()) return;
  spawnSlime('mini', s.pos);
  spawnSlime('mini', s.pos);
  sfx.howl();
}
