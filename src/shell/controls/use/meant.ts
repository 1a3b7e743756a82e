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

/** How far from its mark, in metres, a thing is named to whom the Use action finds nothing to do. */
const OFF_MARK = 1.6;
/** The same of what has no mark, people aside: a site, say. */
const STEPS = 1.2;
const hasNoMark = ({ id, u, semPerto }: Spot) => !u && !semPerto && !spotKind(id).kind?.person;

/** He stands at the building that it belongs to. */
function atItsBuilding({ id }: Spot): boolean {
  const b = buildingOf(Number(id.split(':')[1]));
  return !!b && isAt(b);
}

/**
 * Uses or speaks of what the farmer probably meant when nothing here is of use; true when it did.
 * `bed`: the square ahead is tilled, so he hardly means a thing without a mark.
 */
export function whatWasMeant(bed: boolean): boolean {
  if (touch.on && player.tool === 'espada') return false; // the button said "Atacar"
  // from as far as a click, if he brings something; else it says what it lacks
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
  // where a click would do
  if (tg && distTo(tg) <= PRESS_REACH && !isOffMark(tg)) act(tg);
  else if (name) toast(`Chegue mais perto d${oA(name)} ${name}.`);
  return !!name;
}
