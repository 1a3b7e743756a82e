import { game } from '../../engine/core/game';
import { noise } from '../../engine/sound/audio';
import { frontPt, HOUSE } from '../../engine/world/landmarks';
import { resolveObstacles } from '../../engine/world/solid';
import { cancelPlacing } from '../building/placing';
import { moveTo } from '../doors';
import { enterHouse } from '../house';
import { inHouse, inside } from '../player';
import { SPOT_KINDS } from '../use';
import { houseRoom, walkedOut } from './room';

enterHouse.answer(() => {
  if (inside.indoors || game.state !== 'playing') return;
  cancelPlacing();
  moveTo(houseRoom);
  noise(0.2, 0.12, 600, 1, 300); // the door
});

/** Before the door of the house. */
export function exitHouse(): void {
  if (!inHouse()) return;
  const { x, z, rot } = HOUSE;
  const at = frontPt(x, z, rot, 3.2);
  resolveObstacles(at, 0.45); // the largest house reaches nearly that far
  moveTo(null, { ...at, yaw: (rot * Math.PI) / 2 });
}

walkedOut.answer(() => exitHouse());
SPOT_KINDS.porta = { use: () => exitHouse(), verb: 'Sair', leaves: true };
