import { game } from '../../../engine/core/game';
import { nearest } from '../../../engine/core/maths';
import { pointAbove } from '../../../engine/core/points';
import { floatText } from '../../../engine/effects/floaters';
import { sfx } from '../../../engine/sound/sfx';
import { distanceToRect } from '../../../engine/world/land';
import { startAct, turnPlayerTo } from '../../../farm/actions';
import { bag } from '../../../farm/bag';
import { arrange } from '../../../farm/building/arrange';
import { deed, keySchema } from '../../../farm/deed';
import { toast } from '../../../farm/page';
import { inside, player } from '../../../farm/player';
import { PRESS_ACTIONS } from '../../../shell/controls/act';
import { TARGET_FINDERS } from '../../../shell/controls/targets';
import { USE_ACTION_FINDERS } from '../../../shell/controls/use/action-finders';
import { findPiece } from '../../fence/fence';
import { type FencePiece, pieceName } from '../../fence/piece';
import { fogo, fogoApaga, isBurning } from './fire';

declare module '../../../shell/controls/targets' {
  interface TargetKinds {
    fire: { piece: FencePiece };
  }
}

/** Distance in metres within which the player can put out a burning piece of fence. */
const POUR_DISTANCE = 2.4;

/** Puts out a burning piece of fence with water from the player's watering can. Runs on the host's device. */
const pourWater = deed('apaga', { id: keySchema }, ({ id }) => {
  const piece = findPiece(id);
  if (!piece || !isBurning(piece)) return;
  if (bag.water < 1) {
    toast('O regador está vazio: encha no poço para apagar o fogo.');
    return;
  }
  bag.water--;
  startAct('regador', piece.x, piece.z);
  sfx.water();
  fogoApaga(piece, true);
  floatText(pointAbove(piece, 1.5), 'Fogo apagado!', 'info', 1.2);
});

/** Puts out a burning piece with the watering can. */
export function mulaApagar(piece: FencePiece): void {
  if (player.act) return;
  turnPlayerTo(piece.x, piece.z);
  pourWater({ id: piece.id });
}

const canPour = () =>
  player.tool === 'regador' &&
  !inside.isAwayFromFarm &&
  !arrange.current &&
  game.state === 'playing';

const distanceToPlayer = ({ obs: collider }: FencePiece) => distanceToRect(player.pos, collider);

/** Returns the nearest burning piece within reach, or null. */
const findFireInReach = () =>
  canPour() ? nearest([...fogo.keys()], distanceToPlayer, POUR_DISTANCE) : null;

USE_ACTION_FINDERS.fire = () => {
  const piece = findFireInReach();
  return piece && { buttonLabel: 'Apagar', usesHeldItem: true, use: () => mulaApagar(piece) };
};

TARGET_FINDERS.fire = ({ x, z }) => {
  const piece = canPour()
    ? nearest([...fogo.keys()], ({ obs: collider }) => distanceToRect({ x, z }, collider), 1)
    : null;
  const label = piece ? `${pieceName(piece)} em chamas` : '';
  return (
    piece && {
      kind: 'fire',
      piece,
      x: piece.x,
      z: piece.z,
      ringRadius: 1.3,
      label,
      detail: 'Clique para apagar',
    }
  );
};

PRESS_ACTIONS.fire = { run: ({ piece }) => mulaApagar(piece) };
