import { MeshBasicMaterial } from 'three';
import { game } from '../../engine/core/game';
import { clamp, nearest } from '../../engine/core/maths';
import { add } from '../../engine/core/meshes';
import type { Pos } from '../../engine/core/points';
import { ringGeo } from '../../engine/core/shapes';
import { scene } from '../../engine/core/stage';
import { moveHouse, moveWell, well } from '../../engine/world/moving';
import { frontPt, HOUSE, houseSize, type Place, WELL } from '../../engine/world/places';
import { resolveObstacles } from '../../engine/world/solid';
import { spotOf, type UsePoint } from '../../engine/world/spots';
import { getTile, tileIJ } from '../../farm/beds';
import { inside, toPlayer } from '../../farm/player';
import { offMark } from '../../farm/use';

/** Radius of a mark, in metres. */
const R = 0.8;
/** From how far it is seen, and over how many metres it appears. */
const SEEN = R + 3.4;
const APPEARS = 1.8;

const GREEN = 0xb4f0a0;
const STRAW = 0xfff0b8;

/** What stands among the beds and is used from a mark before it, so that the rest is left to field work. */
const MARKED: Record<string, { place: Place; edge: () => number; turns: readonly number[] }> = {
  casa: { place: HOUSE, edge: () => houseSize.d / 2 + 0.15, turns: [0] },
  poco: { place: WELL, edge: () => well.obs.r, turns: [0, 1, 3, 2] },
};

/** Nobody who stands there is pushed away. */
function free({ x, z }: Pos): boolean {
  const body = { x, z };
  resolveObstacles(body, 0.3);
  return body.x === x && body.z === z;
}

function tilled({ x, z }: Pos): boolean {
  const { i, j } = tileIJ(x, z);
  return getTile(i, j)?.soil ?? false;
}

/** Where the marks lie now. */
const marks: UsePoint[] = [];

/** Puts each mark on the first side, from the front on, where one can stand and nothing grows. */
export function placeMarks(): void {
  marks.length = 0;
  for (const id in MARKED) {
    const spot = spotOf(id);
    const plan = MARKED[id];
    if (!spot || !plan) continue;
    if (spot.semPerto) {
      delete spot.u;
      continue;
    }
    const { place, edge, turns } = plan;
    const { x, z, rot } = place;
    const sides = turns.map((turn) => frontPt(x, z, rot + turn, edge() + R));
    const best = sides.find((p) => free(p) && !tilled(p)) ?? sides.find(free) ?? sides[0];
    if (!best) continue;
    spot.u = { ...best, r: R, fx: x, fz: z };
    marks.push(spot.u);
  }
}

for (const move of [moveHouse, moveWell]) {
  move.wrap((inner) => (...to) => {
    inner(...to);
    placeMarks();
  });
}

const paint = new MeshBasicMaterial({ transparent: true, depthWrite: false });
const ring = add(scene, ringGeo(), paint, 0, 0.1, 0, false);
ring.visible = false;

/** Seconds to the next look at what has been built and tilled around the marks. */
let lookIn = 0;

/** Shows the mark that is near the farmer, green when he stands on it. */
export function updateMarks(dt: number): void {
  lookIn -= dt;
  if (lookIn <= 0 && !inside.indoors) {
    lookIn = 1;
    placeMarks();
  }
  const mark = game.state === 'playing' && !inside.indoors ? nearest(marks, toPlayer, SEEN) : null;
  ring.visible = mark !== null;
  if (!mark) return;
  const d = toPlayer(mark);
  const on = offMark(mark) < 0;
  const pulse = Math.sin(game.time * (on ? 6 : 3.2));
  ring.position.set(mark.x, tilled(mark) ? 0.22 : 0.1, mark.z);
  ring.scale.setScalar(R * (1 + 0.04 * pulse));
  paint.color.setHex(on ? GREEN : STRAW);
  paint.opacity = ((on ? 0.72 : 0.5) + 0.05 * pulse) * clamp((SEEN - d) / APPEARS, 0, 1);
}
