import { hook } from '../../engine/core/hook';
import { set } from '../../engine/core/set';
import { shake } from '../../engine/effects/shake';
import { sfx } from '../../engine/sound/sfx';
import { isNight } from '../clock';
import { news } from '../news';
import { clearHaunts, queenNight } from '../night';
import { alive, hauntSeen, type Slime, slimes, spawnSlime } from './haunt';

/** The boss of a full moon. */
export const queen = {
  /** it is still to come tonight, in `t` seconds */
  pending: false,
  t: 0,
  /** the boss, once it is out */
  s: null as Slime | null,
};

/** Seconds from nightfall until it comes out, and from one call for help to the next. */
const AFTER_DUSK = 8;
const CALLS = 9;

/** Wisps at which it stops calling for more. */
export const forcaMinis = hook((): number => 6);

export const queenAhead = () => (queen.pending && isNight() ? 3 : 0);

/** The boss while it is about. */
export function boss(): Slime | null {
  const { s } = queen;
  return s && alive(s) && slimes.includes(s) ? s : null;
}

queenNight.answer(() => void set(queen, { pending: true, t: AFTER_DUSK, s: null }));

// nothing of it is left over for the next night
clearHaunts.after(() => {
  set(queen, { pending: false, s: null });
});

hauntSeen.after((_, s) => {
  if (s.kind !== 'rainha') return;
  queen.s = s;
  sfx.howl();
  shake(0.35);
});

/** Lets the boss come out, and call wisps to its side. */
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
