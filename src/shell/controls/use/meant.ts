import { nearest } from '../../../engine/core/maths';
import { oA } from '../../../engine/core/texts';
import { type Spot, spots } from '../../../engine/world/spots';
import { buildingOf } from '../../../farm/buildings';
import { toast } from '../../../farm/page';
import { PRESS_REACH, player, REACH } from '../../../farm/player';
import { offMark, spotKind, useSpot } from '../../../farm/use';
import { act } from '../act';
import { distTo, isOffMark, spotDist, spotTarget, USE_DIST } from '../targets';
import { touch } from '../touch';
import { A_STEP, isAt, workAt } from './standing';

/** Distance in metres from a thing's mark up to which the player may have meant that thing. */
const OFF_MARK = 1.6;
/** Extra distance in metres up to which the player may have meant a thing without a mark, such as a tree. */
const STEPS = 1.2;
/** True for things that are used from all around, except people. */
const hasNoMark = ({ id, u, semPerto }: Spot) => !u && !semPerto && !spotKind(id).kind?.person;

/** True if the player stands at the building that a spot belongs to. */
function atItsBuilding({ id }: Spot): boolean {
  const b = buildingOf(Number(id.split(':')[1]));
  return !!b && isAt(b);
}

/**
 * Uses or names what the player probably meant when nothing in reach can be used. Returns true if there was something.
 * `bed`: the square ahead is tilled, so a thing without a mark is hardly meant.
 */
export function whatWasMeant(bed: boolean): boolean {
  if (touch.on && player.tool === 'espada') return false; // the button said "Atacar"
  // a building site is used from as far away as by a click if the player brings something; otherwise it says what is
  // missing
  const reach = (s: Spot) => (s.semPerto ? 1 : PRESS_REACH);
  const site = spots.find((s) => s.id.startsWith('obra:') && distTo(spotTarget(s)) < reach(s));
  if (site) {
    useSpot(site.id);
    return true;
  }
  const marked = spots.filter((s) => s.u && !s.semPerto);
  const beside = (within: number) => nearest(marked, ({ u }) => (u ? offMark(u) : 99), within);
  const meant =
    beside(A_STEP) ??
    marked.find(atItsBuilding) ??
    beside(OFF_MARK) ??
    (bed ? null : nearest(spots.filter(hasNoMark), spotDist, USE_DIST + STEPS));
  const label = meant?.id.startsWith('terreno:') ? 'placa' : (meant?.label ?? '');
  const tooled = workAt(REACH + STEPS);
  const name = tooled || label.replace(/ · .*|: .*/, '').toLowerCase();
  const tg = meant && !tooled ? spotTarget(meant) : null;
  // if a click would work from here
  if (tg && distTo(tg) <= PRESS_REACH && !isOffMark(tg)) act(tg);
  else if (name) toast(`Chegue mais perto d${oA(name)} ${name}.`);
  return !!name;
}
