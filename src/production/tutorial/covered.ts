import { view } from '../../engine/core/page';
import { apart, type Pos } from '../../engine/core/points';
import { set } from '../../engine/core/set';
import { toScreen } from '../../engine/core/stage';
import { placement } from '../../farm/building/placing';
import { player } from '../../farm/player';
import { glance } from '../../shell/camera';
import { type Box, keptBoxes } from '../../shell/free-spot';
import type { TutMark } from './tut';

// Toolbars, buttons and the tutorial's own card may cover the place that its text is about. The camera then moves to
// show it, until the player walks.

/** Margin around a point that must be visible, in pixels. */
const PLACE = 10;

/** True if a point is inside the window. */
const inWindow = ({ x, y, ok }: ReturnType<typeof toScreen>) =>
  ok && x >= PLACE && y >= PLACE && x <= view.W - PLACE && y <= view.H - PLACE;

/**
 * True if a point is inside the window and not covered by controls or texts. The gap above a card at the top counts as
 * covered, too.
 */
export function isSeen(at: ReturnType<typeof toScreen>): boolean {
  const { x, y } = at;
  const covers = ({ left, right, top, bottom }: Box) =>
    x - PLACE < right &&
    x + PLACE > left &&
    y - PLACE < bottom &&
    (y + PLACE > top || top < view.H / 3);
  return inWindow(at) && !keptBoxes().some(covers);
}

/** Seconds for which nothing may move before the camera does: only then is it certain what is covered. */
const STILL = 0.7;
/** Shares of the way from the player to a covered place at which the camera may look. */
const WAYS = Array.from({ length: 20 }, (_, n) => (n + 1) / 20);
/** Lowest height of an arrow above its place, in metres. */
const LOW = 0.9;
/** Length of the arrow that must be visible, in metres. */
const TIP = 0.4;
/** Height of the player's waist, in metres. Waist or hat must stay visible: a phone's screen is too low for both. */
const BELT = 1;
/** Height of the player's hat, in metres. */
const HAT = 2;

/** The camera's target, the mark it is for, whether the camera has moved for it, and seconds since anything moved. */
const look = { at: null as Pos | null, mark: null as Pos | null, done: false, still: 0 };

/** Distance behind a building's centre, in metres, at which the ground appears as high on the screen as the roof. */
const FAR_WALL = 3.5;

/**
 * Moves the camera, each frame, so that no marked place is covered. Returns it to the player when they walk, or when
 * there are no marks.
 */
export function uncover(marked: readonly TutMark[], dt: number): void {
  const { now } = placement;
  const ghost = now ? [now.z, now.z - FAR_WALL].map((z) => ({ x: now.x, z, h: 0 })) : [];
  const marks = [...ghost, ...marked];
  const [first = null] = marks;
  if (!first || player.moveAmt > 0.15) {
    if (look.at && glance.at === look.at) glance.at = null;
    set(look, { at: null, mark: null, done: false, still: 0 });
    return;
  }
  if (!look.mark || apart(first, look.mark) > 1) look.done = false; // another mark
  look.mark = first;
  look.still = player.act || now?.drag ? 0 : look.still + dt;
  if (look.still < STILL || (look.done && isSeen(toScreen(first.x, 0, first.z)))) return;
  // a card may appear later: from then on only the first mark counts, or the camera would move back and forth
  const at = wayTo(look.done ? [first] : marks);
  set(look, { done: true, still: 0 });
  if (at) glance.at = look.at = at;
}

/**
 * Returns where the camera has to look so that all marks and the player are visible, as near to the player as possible.
 * Null if no mark is covered.
 */
function wayTo(marks: readonly TutMark[]): Pos | null {
  const now = glance.at ?? player.pos;
  /** true if a point would be visible with the camera looking at `to` */
  const sees = (to: Pos, { x, z }: Pos, y: number) =>
    isSeen(toScreen(x - to.x + now.x, y, z - to.z + now.z));
  const shows = (to: Pos, mark: TutMark) =>
    sees(to, mark, 0) && sees(to, mark, mark.h && LOW + TIP);
  const near = marks.filter(({ x, z }) => inWindow(toScreen(x, 0, z)));
  const hidden = near.find((mark) => !shows(now, mark));
  if (!hidden) return null;
  const me = player.pos;
  const ways = WAYS.map((by) => ({
    x: me.x + by * (hidden.x - me.x),
    z: me.z + by * (hidden.z - me.z),
  })).filter((to) => sees(to, me, BELT) || sees(to, me, HAT));
  return (
    ways.find((to) => near.every((mark) => shows(to, mark))) ??
    ways.find((to) => shows(to, hidden)) ??
    ways.find((to) => sees(to, hidden, 0)) ??
    null
  );
}

/** Height at which an arrow over a mark is visible; undefined if it would be covered and seem to point at a control. */
export const arrowHeight = ({ x, z, h, bare, grows }: TutMark): number | undefined => {
  if (grows || !isSeen(toScreen(x, 0, z))) return undefined;
  if (isSeen(toScreen(x, h, z))) return h;
  return bare ? undefined : Math.min(h, LOW);
};
