import { $, view } from '../../engine/core/page';
import { atEdge, toScreen } from '../../engine/core/stage';
import { navTarget } from '../../engine/world/gates';
import { wayOut } from '../../farm/building/pen';
import { player } from '../../farm/player';
import { edgeMargins } from '../../shell/edge-arrow';
import { freeSpot } from '../../shell/free-spot';
import { arrowHeight, isSeen, uncover } from './covered';
import { edge } from './layers';
import { tutMarksUpdate } from './marks';
import { meant } from './meant';
import type { TutMark } from './tut';

// The way into the world: marks on the farm, and an arrow to what isn't seen.

/** Marks places, by the opening if there is a fence between; each frame. */
export function pointThere(places: readonly TutMark[], dt: number): void {
  const opening = openingTo(places[0]);
  const marks = opening ? [opening, ...places] : places;
  meant.marks = marks;
  tutMarksUpdate(
    marks.filter(({ marked }) => !marked),
    arrowHeight,
  );
  uncover(marks, dt);
  pointOff(marks[0]);
}

/** Where the way to a place leads through a fence. */
function openingTo(place: TutMark | undefined): TutMark | null {
  if (!place || place.comes) return null;
  const { x, z } = wayOut(player.pos, place) ?? navTarget(player.pos, place.x, place.z);
  return Math.hypot(x - place.x, z - place.z) > 1 ? { x, z, r: 1.5, h: 2.6 } : null;
}

/** Half the side of the arrow at the screen's edge, in pixels. */
const ARROW = 30;

const about = (x: number, y: number) => ({
  left: x - ARROW,
  right: x + ARROW,
  top: y - ARROW,
  bottom: y + ARROW,
});

/** An arrow shows the way to what isn't seen: at the screen's edge, or on the farmer's way if controls cover it. */
function pointOff(mark: TutMark | undefined) {
  const at = mark && toScreen(mark.x, 0, mark.z);
  edge.hidden = !at || isSeen(at);
  if (!at || edge.hidden) return;
  const { sides, ends } = edgeMargins(view);
  const covered = at.ok && at.x > 0 && at.y > 0 && at.x < view.W && at.y < view.H;
  const end = atEdge(at, sides, ends);
  const from = covered ? halfway(at) : overTools(end) ? halfway(end) : end;
  const by = freeSpot('tutorial', about(from.x, from.y));
  edge.style.translate = `${from.x + by.x}px ${from.y + by.y}px`;
  edge.style.rotate = `${from.turn - Math.PI / 2}rad`;
}

/** There an arrow would ask for one of the tools. */
function overTools({ x, y }: { x: number; y: number }): boolean {
  const bar = $('hotbar')?.getBoundingClientRect();
  return !!bar && x > bar.left - ARROW && x < bar.right + ARROW && y > bar.top - 3 * ARROW;
}

/** Half the way from the farmer to a point of the window; beside that point the arrow would ask for the control over it. */
function halfway({ x, y }: { x: number; y: number }) {
  const me = toScreen(player.pos.x, 0, player.pos.z);
  return { x: (x + me.x) / 2, y: (y + me.y) / 2, turn: Math.atan2(y - me.y, x - me.x) };
}
