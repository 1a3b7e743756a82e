import '../sounds';
import { hook } from '../../engine/core/hook';
import { nearest } from '../../engine/core/maths';
import { view } from '../../engine/core/page';
import { pointAbove } from '../../engine/core/points';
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
import { distanceToPlayer, player } from '../player';
import { type Deer, deer, killDeer, pushDeer, removeDeer } from './deer';

const BLOOD_COLOUR = 0xc0473f;

/** Damages a deer, and makes it flee. */
export const hitDeer = hook((animal: Deer, damage: number): void => {
  if (animal.isDead) return;
  animal.hp -= damage;
  animal.flash = 0.12;
  animal.flee = 3;
  animal.isInjured = true;
  pushDeer(animal, player.pos, 0.5);
  floatText(pointAbove(animal.pos, 1.9), `${damage}`);
  burst(pointAbove(animal.pos, 1), BLOOD_COLOUR, 6, 2.5, 3, 0.5);
  if (animal.hp <= 0) finishHunt(animal);
});

function finishHunt(animal: Deer) {
  killDeer(animal);
  reward('cervos', XP.cervo);
  sfx.deerDown();
  toast('Cervo abatido. Use o machado nele para tirar carne e couro.');
}

/** Cuts a dead deer once. The last cut gives meat and hide. */
export const butcherDeer = hook((animal: Deer): void => {
  if (!animal.isDead || animal.cutsLeft <= 0) return;
  animal.cutsLeft--;
  noise(0.12, 0.25, 700, 1.5, 300); // the sound of the cut
  burst(pointAbove(animal.pos, 0.5), BLOOD_COLOUR, 8, 2.5, 3, 0.5);
  if (animal.cutsLeft > 0) return;
  give('carne', 2);
  give('couro', 1);
  floatText(pointAbove(animal.pos, 1.4), '+2 carnes · +1 couro', 'gold');
  sfx.pickup();
  removeDeer(animal);
});

/** Returns the nearest dead deer within `maxDistance` metres of the player, or null. */
export const carcassNear = (maxDistance: number) =>
  nearest(deer, (animal) => (animal.isDead ? distanceToPlayer(animal.pos) : Infinity), maxDistance);

/** Tools that can cut up a carcass: axe, sword. */
const BUTCHERING_TOOLS: ReadonlySet<string> = new Set(['machado', 'espada']);

/** Cuts a dead deer with the tool in the player's hand. If it is the wrong tool, tells the player which one to use. */
export function butcherWithHeldTool(animal: Deer): void {
  if (!BUTCHERING_TOOLS.has(player.tool)) {
    const sword = ` ou a espada${keyOf('espada')}`;
    toast(`Pegue o machado${keyOf('machado')}${sword} para tirar a carne e o couro.`);
    return;
  }
  startAct(player.tool, animal.pos.x, animal.pos.z);
  onImpact(() => butcherDeer(animal));
}

tryButcherNear.answer(() => {
  const animal = carcassNear(2.6);
  if (animal) butcherWithHeldTool(animal);
  return animal !== null;
});

/** Maximum distance at which the player can click a deer, in metres along each axis. */
const CLICK_RANGE = 26;

/** Returns the deer at a position of the window, in pixels. */
export function deerUnderMouse(mouseX: number, mouseY: number): Deer | null {
  const windowScale = view.height / 800;
  return nearest(deer, ({ pos, isDead }) => {
    const distance = Math.max(Math.abs(pos.x - player.pos.x), Math.abs(pos.z - player.pos.z));
    if (distance > CLICK_RANGE) return Infinity;
    const screenPos = toScreen(pos.x, isDead ? 0.3 : 1, pos.z);
    const pixelDistance = Math.hypot(screenPos.x - mouseX, screenPos.y - mouseY);
    return screenPos.isInFront && pixelDistance < (isDead ? 65 : 50) * windowScale
      ? pixelDistance
      : Infinity;
  });
}
