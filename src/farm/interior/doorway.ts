import { game } from '../../engine/core/game';
import { noise } from '../../engine/sound/audio';
import { resolveObstacles } from '../../engine/world/colliders';
import { frontPt, HOUSE } from '../../engine/world/landmarks';
import { movePlayerTo } from '../doors';
import { enterHouse } from '../house';
import { inside, isInHouse } from '../player';
import { SPOT_KINDS } from '../use';
import { housePlace, playerWalkedOut } from './room';

enterHouse.answer(() => {
  if (inside.isAwayFromFarm || game.state !== 'playing') return;
  movePlayerTo(housePlace);
  noise(0.2, 0.12, 600, 1, 300); // the sound of the door
});

/** Moves the player out of the house, to a point in front of its door. */
export function exitHouse(): void {
  if (!isInHouse()) return;
  const { x, z, quarterTurns } = HOUSE;
  const exitPoint = frontPt(x, z, quarterTurns, 3.2);
  resolveObstacles(exitPoint, 0.45); // the largest house nearly reaches this point
  movePlayerTo(null, { ...exitPoint, yaw: (quarterTurns * Math.PI) / 2 });
}

playerWalkedOut.answer(() => exitHouse());
SPOT_KINDS.porta = { use: () => exitHouse(), buttonLabel: 'Sair', isExit: true };
