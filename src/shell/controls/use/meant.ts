import { nearest } from '../../../engine/core/maths';
import { articleOf } from '../../../engine/core/texts';
import { type Spot, spots } from '../../../engine/world/spots';
import { findBuilding } from '../../../farm/buildings';
import { toast } from '../../../farm/page';
import { CLICK_REACH, player, REACH } from '../../../farm/player';
import { distanceToMark, spotKind, useSpot } from '../../../farm/use';
import { act } from '../act';
import { distTo, isOffMark, spotDist, spotTarget, USE_DIST } from '../targets';
import { touch } from '../touch';
import { AT_DISTANCE, isAt, nearbyWorkName } from './standing';

/** Distance in metres from a thing's mark up to which the player may have meant that thing. */
const MAX_MARK_DISTANCE = 1.6;
/** Extra distance in metres up to which the player may have meant a thing without a mark, such as a tree. */
const EXTRA_DISTANCE = 1.2;
/** True for things that are used from all around, except people. */
const hasNoMark = ({ id, u, semPerto }: Spot) => !u && !semPerto && !spotKind(id).kind?.person;

/** True if the player stands at the building that a spot belongs to. */
function isAtItsBuilding({ id }: Spot): boolean {
  const b = findBuilding(Number(id.split(':')[1]));
  return !!b && isAt(b);
}

/**
 * Uses or names what the player probably meant when nothing in reach can be used. Returns true if there was something.
 * `bed`: the square ahead is tilled, so a thing without a mark is hardly meant.
 */
export function useWhatWasMeant(bed: boolean): boolean {
  if (touch.on && player.tool === 'espada') return false; // the button said "Atacar"
  // a building site is used from as far away as by a click if the player brings something; otherwise it says what is
  // missing
  const reach = (s: Spot) => (s.semPerto ? 1 : CLICK_REACH);
  const site = spots.find((s) => s.id.startsWith('obra:') && distTo(spotTarget(s)) < reach(s));
  if (site) {
    useSpot(site.id);
    return true;
  }
  const marked = spots.filter((s) => s.u && !s.semPerto);
  const beside = (within: number) =>
    nearest(marked, ({ u }) => (u ? distanceToMark(u) : 99), within);
  const meant =
    beside(AT_DISTANCE) ??
    marked.find(isAtItsBuilding) ??
    beside(MAX_MARK_DISTANCE) ??
    (bed ? null : nearest(spots.filter(hasNoMark), spotDist, USE_DIST + EXTRA_DISTANCE));
  const label = meant?.id.startsWith('terreno:') ? 'placa' : (meant?.label ?? '');
  const workName = nearbyWorkName(REACH + EXTRA_DISTANCE);
  const name = workName || label.replace(/ · .*|: .*/, '').toLowerCase();
  const tg = meant && !workName ? spotTarget(meant) : null;
  // if a click would work from here
  if (tg && distTo(tg) <= CLICK_REACH && !isOffMark(tg)) act(tg);
  else if (name) toast(`Chegue mais perto d${articleOf(name)} ${name}.`);
  return !!name;
}
