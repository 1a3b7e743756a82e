import { hook } from '../../engine/core/hook';
import { later } from '../../engine/core/later';
import { nearest } from '../../engine/core/maths';
import type { Pos } from '../../engine/core/points';
import type { Spot } from '../../engine/world/spots';
import { cameraFollows } from '../../farm/doors';
import { prepareRoom } from '../../farm/interior/room';
import { toast } from '../../farm/page';
import { besidePlayer, inside } from '../../farm/player';
import { spotKind } from '../../farm/use';
import { snapCamera } from '../camera';
import { act } from '../controls/act';
import { ringAround, showAim } from '../controls/aim';
import { inTurn } from '../controls/in-turn';
import { FINDERS, type Pixel, spotUnder, type Target } from '../controls/targets';
import { spotUse } from '../controls/use/spot-use';
import { USES } from '../controls/use/uses';
import { gameBegun } from '../home/begin';

cameraFollows.answer(snapCamera);

/** Seconds of play after which the farm itself is drawn smoothly. */
const SETTLED = 4;
gameBegun.after(() => void later(SETTLED, prepareRoom));

/** How far from a spot's edge one reaches for it, in metres. */
const REACH_ROOM = 1.6;

const hereSpots = () => inside.place?.spots() ?? [];

function roomSpot({ id, x, z, r, label, sub }: Spot): Target {
  const below = typeof sub === 'function' ? sub() : sub;
  // `pad` leaves just that reach
  return { kind: 'spot', id, x, z, r: 0.8 * r, pad: r - 1, label, sub: below };
}

/**
 * What the pointer aims at indoors; places of the inner world add what lies there. With its pixels,
 * tall things are found where they are seen.
 */
export const roomTarget = hook((pt: Pos, pointer?: Pixel): Target | null => {
  const seen = pointer && spotUnder(pointer, hereSpots());
  const spot = seen ?? hereSpots().find(({ x, z, r }) => Math.hypot(x - pt.x, z - pt.z) < r);
  return spot ? roomSpot(spot) : null;
});

FINDERS.inside = (pt, pointer) =>
  inside.indoors ? (roomTarget(pt, pointer) ?? { kind: 'ground', x: pt.x, z: pt.z }) : null;

const edgeOf = (s: Spot) => besidePlayer(s) - s.r;

/** How much nearer he must be to a way out: nobody who means the bed finds himself outside. */
const OUT = 1.1;

/** The spot that the Use action reaches from here. */
const spotHere = () =>
  nearest(hereSpots(), (s) => edgeOf(s) + (spotKind(s.id).kind?.leaves ? OUT : 0), REACH_ROOM);

USES.inside = () => {
  const spot = spotHere();
  if (!spot) return null;
  const { verb = null } = spotKind(spot.id).kind ?? {};
  return { ...spotUse(spot, () => inTurn(() => act(roomSpot(spot)), spot)), verb };
};
USES.hint = () => {
  const { place } = inside;
  return place && { verb: null, use: () => toast(place.hint) };
};

// thumbs have no pointer: the ring lies around what their button would use
showAim.wrap((inner) => () => {
  if (!inside.indoors) {
    inner();
    return;
  }
  const spot = spotHere();
  if (spot) ringAround(spot, 0.8 * spot.r, true);
});
