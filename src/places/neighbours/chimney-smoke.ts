import { game } from '../../engine/core/game';
import { view } from '../../engine/core/page';
import { distanceToPlayer } from '../../farm/player';
import { addPuff } from '../../farm/smoke';
import { chimneyTop } from './homestead';
import { vizAsleep, vizFrame, vizL2W, vizWorld } from './neighbours';

// Smoke rises from the neighbours' chimneys while they are awake.

/** Maximum distance in metres between the player and a neighbour whose chimney smokes. */
const SMOKE_DISTANCE = 28;
/** Seconds between two puffs of smoke. */
const PUFF_INTERVAL = 0.55;

/** Seconds until the next puff of smoke. */
const nextPuff = { timeLeft: 0 };

vizFrame.after((_, dt) => {
  nextPuff.timeLeft -= dt;
  if (nextPuff.timeLeft > 0) return;
  nextPuff.timeLeft = PUFF_INTERVAL;
  if (game.state === 'menu' || view.prefersReducedMotion || vizAsleep()) return;
  for (const { neighbour } of vizWorld) {
    if (neighbour.build || distanceToPlayer(neighbour) > SMOKE_DISTANCE) continue;
    const chimney = chimneyTop(neighbour.roof ?? 1);
    const { x, z } = vizL2W(neighbour, chimney.x, chimney.z);
    addPuff(x, chimney.y, z, 1.7);
  }
});
