import { game } from '../../../engine/core/game';
import { nearest } from '../../../engine/core/maths';
import { pointAbove } from '../../../engine/core/points';
import { floatText } from '../../../engine/effects/floaters';
import { sfx } from '../../../engine/sound/sfx';
import { startAct, turnPlayerTo } from '../../../farm/actions';
import { bag } from '../../../farm/bag';
import { arrange } from '../../../farm/building/arrange';
import { deed, key } from '../../../farm/deed';
import { toast } from '../../../farm/page';
import { inside, player } from '../../../farm/player';
import { PRESS_ACTIONS } from '../../../shell/controls/act';
import { FINDERS } from '../../../shell/controls/targets';
import { USES } from '../../../shell/controls/use/uses';
import { findPiece } from '../../fence/fence';
import { distanceToBox, type FencePiece, pieceName } from '../../fence/piece';
import { fogo, fogoApaga, isBurning } from './fire';

declare module '../../../shell/controls/targets' {
  interface TargetKinds {
    fire: { ref: FencePiece };
  }
}

/** Distance in metres at which the player can put out a burning piece. */
const REACH = 2.4;

/** Puts out a piece with water from the player's can. Runs on the host's device. */
const pourWater = deed('apaga', { id: key }, ({ id }) => {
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
  player.tool === 'regador' && !inside.indoors && !arrange.now && game.state === 'playing';

const distanceToPlayer = ({ obs }: FencePiece) => distanceToBox(player.pos.x, player.pos.z, obs);

/** Returns the nearest burning piece within reach, or null. */
const findFireInReach = () =>
  canPour() ? nearest([...fogo.pieces], distanceToPlayer, REACH) : null;

USES.fire = () => {
  const piece = findFireInReach();
  return piece && { verb: 'Apagar', held: true, use: () => mulaApagar(piece) };
};

FINDERS.fire = ({ x, z }) => {
  const ref = canPour()
    ? nearest([...fogo.pieces], ({ obs }) => distanceToBox(x, z, obs), 1)
    : null;
  const label = ref ? `${pieceName(ref)} em chamas` : '';
  return ref && { kind: 'fire', ref, x: ref.x, z: ref.z, r: 1.3, label, sub: 'Clique para apagar' };
};

PRESS_ACTIONS.fire = { run: ({ ref }) => mulaApagar(ref) };
