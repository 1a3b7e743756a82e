import { view } from '../../engine/core/page';
import { apart, type Pos } from '../../engine/core/points';
import { set } from '../../engine/core/set';
import { toScreen } from '../../engine/core/stage';
import { placement } from '../../farm/building/placing';
import { player } from '../../farm/player';
import { glance } from '../../shell/camera';
import { type Box, keptBoxes } from '../../shell/free-spot';
import type { TutMark } from './tut';

// Bars, buttons and the lesson's own card may lie over the very place that it speaks of: the camera
// then glances there, until the farmer walks.

/** What must be seen around a point, in pixels. */
const PLACE = 10;

/** It lies in the window. */
const inWindow = ({ x, y, ok }: ReturnType<typeof toScreen>) =>
  ok && x >= PLACE && y >= PLACE && x <= view.W - PLACE && y <= view.H - PLACE;

/** It lies in the window, and neither controls nor words cover it; what peeps out over a card isn't seen. */
export function isSeen(at: ReturnType<typeof toScreen>): boolean {
  const { x, y } = at;
  const covers = ({ left, right, top, bottom }: Box) =>
    x - PLACE < right &&
    x + PLACE > left &&
    y - PLACE < bottom &&
    (y + PLACE > top || top < view.H / 3);
  return inWindow(at) && !keptBoxes().some(covers);
}

/** Seconds after which picture and words stand still, so that what they cover is known. */
const STILL = 0.7;
/** Shares of the way from the farmer to a covered place that the camera may go. */
const WAYS = Array.from({ length: 20 }, (_, n) => (n + 1) / 20);
/** How low an arrow may hang over its place, and up to where most of it is seen from there, in metres. */
const LOW = 0.9;
const TIP = 0.4;
/** Of the farmer, one of them is seen: a phone's picture is low. */
const BELT = 1;
const HAT = 2;

/** Where the tutorial lets the camera look, for which place, and for how long nothing has moved. */
const look = { at: null as Pos | null, mark: null as Pos | null, done: false, still: 0 };

/** From the middle of what is to be built up to where its far wall's roof lies in the picture, in metres. */
const FAR_WALL = 3.5;

/** Shows what is covered of the places marked, each frame; without any, it shows the farmer again. */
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
  if (!look.mark || apart(first, look.mark) > 1) look.done = false; // the next one
  look.mark = first;
  look.still = player.act || now?.drag ? 0 : look.still + dt;
  if (look.still < STILL || (look.done && isSeen(toScreen(first.x, 0, first.z)))) return;
  // a card may come later: then only the first counts, or the camera would go to and fro
  const at = wayTo(look.done ? [first] : marks);
  set(look, { done: true, still: 0 });
  if (at) glance.at = look.at = at;
}

/** Where the camera has to look so that what is marked is seen, if it isn't, and the farmer, too: as near to him as it can. */
function wayTo(marks: readonly TutMark[]): Pos | null {
  const now = glance.at ?? player.pos;
  /** whether a point would be seen if the camera looked there */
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

/** Where an arrow over a mark is seen; over what isn't seen it would point at a control. */
export const arrowHeight = ({ x, z, h, bare, grows }: TutMark): number | undefined => {
  if (grows || !isSeen(toScreen(x, 0, z))) return undefined;
  if (isSeen(toScreen(x, h, z))) return h;
  return bare ? undefined : Math.min(h, LOW);
};
