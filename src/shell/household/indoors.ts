import { hook } from '../../engine/core/hook';
import { runLater } from '../../engine/core/later';
import { nearest } from '../../engine/core/maths';
import type { Pos } from '../../engine/core/points';
import type { Spot } from '../../engine/world/spots';
import { moveCameraToPlayer } from '../../farm/doors';
import { prepareHouse } from '../../farm/interior/room';
import { toast } from '../../farm/page';
import { distanceInScene, inside } from '../../farm/player';
import { spotKind } from '../../farm/use';
import { snapCamera } from '../camera';
import { act } from '../controls/act';
import { showAim, showRing } from '../controls/aim';
import { runWhenFree } from '../controls/in-turn';
import { FINDERS, type Pixel, spotUnder, type Target } from '../controls/targets';
import { spotUse } from '../controls/use/spot-use';
import { USES } from '../controls/use/uses';
import { gameStarted } from '../home/begin';

moveCameraToPlayer.answer(snapCamera);

/** Seconds before the interior of the house is prepared, so that this doesn't slow down the first frames. */
const PREPARE_DELAY = 4;
gameStarted.after(() => void runLater(PREPARE_DELAY, prepareHouse));

/** Distance in metres from a spot's edge within which the Use action reaches it indoors. */
const INDOOR_REACH = 1.6;

const indoorSpots = () => inside.place?.spots() ?? [];

function spotTarget({ id, x, z, r, label, sub }: Spot): Target {
  const subtitle = typeof sub === 'function' ? sub() : sub;
  // with this `pad`, a click reaches 1 m less than `CLICK_REACH`, measured from the spot's edge
  return { kind: 'spot', id, x, z, r: 0.8 * r, pad: r - 1, label, sub: subtitle };
}

/**
 * Returns what the pointer aims at indoors. Modules wrap it to add the targets of their places. With `pointer`, tall
 * things are found where they are seen.
 */
export const roomTarget = hook((pt: Pos, pointer?: Pixel): Target | null => {
  const seen = pointer && spotUnder(pointer, indoorSpots());
  const spot = seen ?? indoorSpots().find(({ x, z, r }) => Math.hypot(x - pt.x, z - pt.z) < r);
  return spot ? spotTarget(spot) : null;
});

FINDERS.inside = (pt, pointer) =>
  inside.indoors ? (roomTarget(pt, pointer) ?? { kind: 'ground', x: pt.x, z: pt.z }) : null;

const distanceToEdge = (s: Spot) => distanceInScene(s) - s.r;

/** Extra distance, in metres, that counts for exits, so that a player who means the bed doesn't leave the house. */
const EXIT_HANDICAP = 1.1;

/** Returns the spot that the Use action would use. */
const spotToUse = () =>
  nearest(
    indoorSpots(),
    (s) => distanceToEdge(s) + (spotKind(s.id).kind?.leaves ? EXIT_HANDICAP : 0),
    INDOOR_REACH,
  );

USES.inside = () => {
  const spot = spotToUse();
  if (!spot) return null;
  const { verb = null } = spotKind(spot.id).kind ?? {};
  return { ...spotUse(spot, () => runWhenFree(() => act(spotTarget(spot)), spot)), verb };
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
  const spot = spotToUse();
  if (spot) showRing(spot, 0.8 * spot.r, true);
});
