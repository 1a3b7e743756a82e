import { getTile, isRipe } from '../../farm/beds';
import { toast } from '../../farm/page';
import { player } from '../../farm/player';
import { act } from '../../shell/controls/act';
import { findTarget, type Target } from '../../shell/controls/targets';
import { bedHere } from '../../shell/controls/use/bed';
import { aimTile } from '../../shell/controls/use/field-aim';
import { useHere } from '../../shell/controls/use/uses';
import { arrowUnder } from './marks';
import type { TutMark } from './tut';

/** The places that the tutorial marks now. */
export const meant = { marks: [] as readonly TutMark[] };

/** How far from a circle's edge a press is still meant for it, in metres. */
const BESIDE = 0.4;

const isBare = (tg: Target) => tg.kind === 'ground' || (tg.kind === 'tile' && tg.s === 'ground');

// A press on the grass inside a circle means what the circle is for: no bed is dug there.
act.wrap((inner) => (tg) => {
  const mark =
    isBare(tg) &&
    player.tool !== 'espada' &&
    meant.marks.find(({ x, z, r }) => r && Math.hypot(tg.x - x, tg.z - z) < r + BESIDE);
  if (!mark) inner(tg);
  else if (mark.means) inner(mark.means);
  else toast('Ande até a marca amarela.');
});

// A press on an arrow means what it points at, not what is seen behind it.
findTarget.wrap((inner) => (pt, mx, my) => {
  const pointed = mx !== undefined && my !== undefined && player.tool !== 'espada';
  const mark = pointed && arrowUnder(mx, my);
  if (!mark) return inner(pt, mx, my);
  // on the way somewhere there is nothing to use, whatever stands there
  return mark.means ?? (mark.r ? { kind: 'ground', x: mark.x, z: mark.z } : inner(mark));
});

// Where ripe plants are marked, the Use action takes the one ahead: the full trough beside it can wait.
useHere.wrap((inner) => () => {
  if (!meant.marks.some(({ bare }) => bare)) return inner();
  const { i, j } = aimTile();
  return isRipe(getTile(i, j)) ? bedHere() : inner();
});
