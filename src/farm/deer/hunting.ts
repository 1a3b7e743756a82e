import '../sounds';
import { hook } from '../../engine/core/hook';
import { nearest } from '../../engine/core/maths';
import { view } from '../../engine/core/page';
import { over } from '../../engine/core/points';
import { toScreen } from '../../engine/core/stage';
import { floatText } from '../../engine/effects/floaters';
import { burst } from '../../engine/effects/particles';
import { noise } from '../../engine/sound/audio';
import { sfx } from '../../engine/sound/sfx';
import { onImpact, startAct, tryButcherNear } from '../actions';
import { give } from '../bag';
import { XP } from '../experience';
import { reward } from '../money';
import { keyOf, toast } from '../page';
import { player, toPlayer } from '../player';
import { type Deer, deer, killDeer, pushDeer, removeDeer } from './deer';

const RED = 0xc0473f;

/** Damages a deer, and makes it flee. */
export const hitDeer = hook((d: Deer, dmg: number): void => {
  if (d.dead) return;
  d.hp -= dmg;
  d.flash = 0.12;
  d.flee = 3;
  d.hurt = true;
  pushDeer(d, player.pos, 0.5);
  floatText(over(d.pos, 1.9), `${dmg}`);
  burst(over(d.pos, 1), RED, 6, 2.5, 3, 0.5);
  if (d.hp <= 0) fell(d);
});

function fell(d: Deer) {
  killDeer(d);
  reward('cervos', XP.cervo);
  sfx.deerDown();
  toast('Cervo abatido. Use o machado nele para tirar carne e couro.');
}

/** Cuts a dead deer once. The last cut gives meat and hide. */
export const butcherDeer = hook((d: Deer): void => {
  if (!d.dead || d.carcass <= 0) return;
  d.carcass--;
  noise(0.12, 0.25, 700, 1.5, 300);
  burst(over(d.pos, 0.5), RED, 8, 2.5, 3, 0.5);
  if (d.carcass > 0) return;
  give('carne', 2);
  give('couro', 1);
  floatText(over(d.pos, 1.4), '+2 carnes · +1 couro', 'gold');
  sfx.pickup();
  removeDeer(d);
});

/** Returns the nearest dead deer within r metres of the player. */
export const carcassNear = (r: number) =>
  nearest(deer, (d) => (d.dead ? toPlayer(d.pos) : Infinity), r);

/** Tools that can cut up a carcass. */
const BUTCHERS: ReadonlySet<string> = new Set(['machado', 'espada']);

/** Cuts a dead deer with the tool in the player's hand, or tells the player which tool it takes. */
export function useCarcass(d: Deer): void {
  if (!BUTCHERS.has(player.tool)) {
    const sword = ` ou a espada${keyOf('espada')}`;
    toast(`Pegue o machado${keyOf('machado')}${sword} para tirar a carne e o couro.`);
    return;
  }
  startAct(player.tool, d.pos.x, d.pos.z);
  onImpact(() => butcherDeer(d));
}

tryButcherNear.answer(() => {
  const d = carcassNear(2.6);
  if (d) useCarcass(d);
  return d !== null;
});

/** Maximum distance along each axis at which the player can point at a deer, in metres. */
const SIGHT = 26;

/** Returns the deer at a position of the window, in pixels. */
export function deerUnderMouse(mx: number, my: number): Deer | null {
  const scale = view.H / 800;
  return nearest(deer, ({ pos, dead }) => {
    const far = Math.max(Math.abs(pos.x - player.pos.x), Math.abs(pos.z - player.pos.z));
    if (far > SIGHT) return Infinity;
    const at = toScreen(pos.x, dead ? 0.3 : 1, pos.z);
    const d = Math.hypot(at.x - mx, at.y - my);
    return at.ok && d < (dead ? 65 : 50) * scale ? d : Infinity;
  });
}
