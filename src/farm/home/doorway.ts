import { game } from '../../engine/core/game';
import { hook } from '../../engine/core/hook';
import { later, whenLeaving } from '../../engine/core/later';
import { fade } from '../../engine/effects/fade';
import { clearFloaters } from '../../engine/effects/floaters';
import { noise } from '../../engine/sound/audio';
import { frontPt, HOUSE } from '../../engine/world/places';
import { resolveObstacles } from '../../engine/world/solid';
import { cancelPlacing } from '../build/placing';
import { goInside, stepOutside } from '../doors';
import { enterHouse } from '../house';
import { inside, player } from '../player';
import { SPOT_KINDS } from '../use';
import { figureInto, furnish, inHouse, threshold, walkedOut } from './room';

/** Puts the camera where it belongs at once. */
export const cameraFollows = hook((): void => {});

/** Seconds in the dark between two places. */
const BLINK = 0.26;

/** Hides how one place takes the place of another. */
export const flashFade = hook((): void => {
  clearFloaters();
  fade(true);
  later(BLINK, () => game.state !== 'sleeping' && fade(false));
});
whenLeaving(() => fade(false));

function stand(x: number, z: number, yaw: number) {
  player.pos.set(x, 0, z);
  player.yaw = player.targetYaw = yaw;
  player.kb.set(0, 0, 0);
  cameraFollows();
}

enterHouse.answer(() => {
  if (inside.indoors || game.state !== 'playing') return;
  cancelPlacing();
  player.outPos.copy(player.pos);
  flashFade();
  furnish();
  inside.indoors = true;
  figureInto('room');
  const { x, z } = threshold();
  stand(x, z, Math.PI);
  noise(0.2, 0.12, 600, 1, 300); // the door
});

/** Before the door of the house. */
export const exitHouse = hook((): void => {
  if (!inHouse()) return;
  inside.indoors = false;
  flashFade();
  figureInto('farm');
  const { x, z, rot } = HOUSE;
  const at = frontPt(x, z, rot, 3.2);
  resolveObstacles(at, 0.45); // the largest house reaches nearly that far
  stand(at.x, at.z, (rot * Math.PI) / 2);
});

walkedOut.answer(() => exitHouse());
SPOT_KINDS.porta = { use: () => exitHouse(), verb: 'Sair' };

stepOutside.answer(() => exitHouse());
goInside.answer((where) => {
  if (where !== 'house') return false;
  enterHouse();
  return inHouse();
});
