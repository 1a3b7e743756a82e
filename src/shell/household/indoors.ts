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

/** Seconds before the interior of the house is prepared, so that this doesn't slow down the first frames. */
const SETTLED = 4;
gameBegun.after(() => void later(SETTLED, prepareRoom));

/** Distance in metres from a spot's edge within which it can be used indoors. */
const REACH_ROOM = 1.6;

const hereSpots = () => inside.place?.spots() ?? [];

function roomSpot({ id, x, z, r, label, sub }: Spot): Target {
  const below = typeof sub === 'function' ? sub() : sub;
  // `pad` shortens the usual reach to `INDOOR_REACH`
  return { kind: 'spot', id, x, z, r: 0.8 * r, pad: r - 1, label, sub: below };
}

/**
 * Returns what the pointer aims at indoors. Modules wrap it to add the targets of their places. With `pointer`, tall
 * things are found where they are seen.
 */
export const roomTarget = hook((pt: Pos, pointer?: Pixel): Target | null => {
  const seen = pointer && spotUnder(pointer, hereSpots());
  const spot = seen ?? hereSpots().find(({ x, z, r }) => Math.hypot(x - pt.x, z - pt.z) < r);
  return spot ? roomSpot(spot) : null;
});

FINDERS.inside = (pt, pointer) =>
  inside.indoors ? (roomTarget(pt, pointer) ?? { kind: 'ground', x: pt.x, z: pt.z }) : null;

const edgeOf = (s: Spot) => besidePlayer(s) - s.r;

/** Extra distance, in metres, that counts for exits, so that a player who means the bed doesn't leave the house. */
const OUT = 1.1;

/** Returns the spot that the Use action would use. */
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

// on touch screens, the ring marks what the Use button would use
showAim.wrap((inner) => () => {
  if (!inside.indoors) {
    inner();
    return;
  }
  const spot = spotHere();
  if (spot) ringAround(spot, 0.8 * spot.r, true);
});
