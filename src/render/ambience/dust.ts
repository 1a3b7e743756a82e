import { game } from '../../engine/core/game';
import { view } from '../../engine/core/page';
import { inside, player } from '../../farm/player';
import { addPuff } from '../../farm/smoke';

let lastDustTime = 0;
const randomOffset = () => 0.2 * (Math.random() - 0.5);

/** Raises a little dust behind a running player. */
export function raiseDust(): void {
  const { running: isRunning, walkAnimationStrength, pos, yaw } = player;
  if (
    !isRunning ||
    walkAnimationStrength <= 0.5 ||
    inside.isAwayFromFarm ||
    view.prefersReducedMotion
  )
    return;
  if (game.state !== 'playing' || game.time - lastDustTime <= 0.2) return;
  lastDustTime = game.time;
  const x = pos.x - 0.35 * Math.sin(yaw);
  const z = pos.z - 0.35 * Math.cos(yaw);
  addPuff(x + randomOffset(), 0.12, z + randomOffset(), 0.45);
}
