import { game } from '../../engine/core/game';
import { view } from '../../engine/core/page';
import { inside, toPlayer } from '../../farm/player';
import { addPuff } from '../../farm/smoke';
import { chimneyOf } from './homestead';
import { vizAsleep, vizFrame, vizL2W, vizWorld } from './neighbours';

// Smoke rises from the neighbours' chimneys while they are awake.

/** Distance in metres from which the smoke is drawn. */
const SEEN = 28;
/** Seconds between two puffs of smoke. */
const EVERY = 0.55;

const next = { left: 0 };

vizFrame.after((_, dt) => {
  next.left -= dt;
  if (next.left > 0) return;
  next.left = EVERY;
  if (game.state === 'menu' || inside.indoors || view.reduceMotion || vizAsleep()) return;
  for (const { v } of vizWorld) {
    if (v.build || toPlayer(v) > SEEN) continue;
    const top = chimneyOf(v.roof ?? 1);
    const { x, z } = vizL2W(v, top.x, top.z);
    addPuff(x, top.y, z, 1.7);
  }
});
