import { game } from '../../../engine/core/game';
import { nearest } from '../../../engine/core/maths';
import { over } from '../../../engine/core/points';
import { floatText } from '../../../engine/effects/floaters';
import { sfx } from '../../../engine/sound/sfx';
import { faceTo, startAct } from '../../../farm/actions';
import { bag } from '../../../farm/bag';
import { arrange } from '../../../farm/building/arrange';
import { deed, key } from '../../../farm/deed';
import { toast } from '../../../farm/page';
import { inside, player } from '../../../farm/player';
import { PRESSES } from '../../../shell/controls/act';
import { FINDERS } from '../../../shell/controls/targets';
import { USES } from '../../../shell/controls/use/uses';
import { findPiece } from '../../fence/fence';
import { type FencePiece, pieceName, toBox } from '../../fence/piece';
import { burning, fogo, fogoApaga } from './fire';

declare module '../../../shell/controls/targets' {
  interface TargetKinds {
    fire: { ref: FencePiece };
  }
}

/** Distance in metres at which the player can put out a burning piece. */
const REACH = 2.4;

/** Puts out a piece with water from the player's can. Runs on the host's device. */
const pour = deed('apaga', { id: key }, ({ id }) => {
  const p = findPiece(id);
  if (!p || !burning(p)) return;
  if (bag.water < 1) {
    toast('O regador está vazio: encha no poço para apagar o fogo.');
    return;
  }
  bag.water--;
  startAct('regador', p.x, p.z);
  sfx.water();
  fogoApaga(p, true);
  floatText(over(p, 1.5), 'Fogo apagado!', 'info', 1.2);
});

/** Puts out a burning piece with the watering can. */
export function mulaApagar(p: FencePiece): void {
  if (player.act) return;
  faceTo(p.x, p.z);
  pour({ id: p.id });
}

const canPour = () =>
  player.tool === 'regador' && !inside.indoors && !arrange.now && game.state === 'playing';

const distance = ({ obs }: FencePiece) => toBox(player.pos.x, player.pos.z, obs);

/** Returns the nearest burning piece within reach, or null. */
const inReach = () => (canPour() ? nearest([...fogo.pieces], distance, REACH) : null);

USES.fire = () => {
  const p = inReach();
  return p && { verb: 'Apagar', held: true, use: () => mulaApagar(p) };
};

FINDERS.fire = ({ x, z }) => {
  const ref = canPour() ? nearest([...fogo.pieces], ({ obs }) => toBox(x, z, obs), 1) : null;
  const label = ref ? `${pieceName(ref)} em chamas` : '';
  return ref && { kind: 'fire', ref, x: ref.x, z: ref.z, r: 1.3, label, sub: 'Clique para apagar' };
};

PRESSES.fire = { run: ({ ref }) => mulaApagar(ref) };
