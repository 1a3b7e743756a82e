import { getTile, isRipe } from '../../farm/beds';
import { toast } from '../../farm/page';
import { player } from '../../farm/player';
import { act } from '../../shell/controls/act';
import { findTarget, type Target } from '../../shell/controls/targets';
import { bedUse } from '../../shell/controls/use/bed';
import { aimTile } from '../../shell/controls/use/field-aim';
import { currentUse } from '../../shell/controls/use/uses';
import { findMarkAt } from './marks';
import type { TutMark } from './tut';

/** The places that the tutorial marks now. */
export const markedPlaces = { marks: [] as readonly TutMark[] };

/** Distance from a circle's edge, in metres, within which a click still counts for it. */
const CLICK_MARGIN = 0.4;

const isGround = (tg: Target) => tg.kind === 'ground' || (tg.kind === 'tile' && tg.s === 'ground');

// A click on the grass inside a circle targets what the circle marks, instead of digging a bed there.
act.wrap((inner) => (tg) => {
  const mark =
    isGround(tg) &&
    player.tool !== 'espada' &&
    markedPlaces.marks.find(
      ({ x, z, r }) => r && Math.hypot(tg.x - x, tg.z - z) < r + CLICK_MARGIN,
    );
  if (!mark) inner(tg);
  else if (mark.means) inner(mark.means);
  else toast('Ande até a marca amarela.');
});

// A click on an arrow targets what it points at, not what is visible behind it.
findTarget.wrap((inner) => (pt, mx, my) => {
  const canPoint = mx !== undefined && my !== undefined && player.tool !== 'espada';
  const mark = canPoint && findMarkAt(mx, my);
  if (!mark) return inner(pt, mx, my);
  // a circle without a target only shows the way: whatever stands there isn't used
  return mark.means ?? (mark.r ? { kind: 'ground', x: mark.x, z: mark.z } : inner(mark));
});

// While ripe crops are marked, the Use action harvests the one ahead, even beside a trough.
currentUse.wrap((inner) => () => {
  if (!markedPlaces.marks.some(({ bare }) => bare)) return inner();
  const { i, j } = aimTile();
  return isRipe(getTile(i, j)) ? bedUse() : inner();
});
