import { game } from '../../engine/core/game';
import type { Pos } from '../../engine/core/points';
import { between } from '../../engine/core/random';
import { clampWorld } from '../../engine/world/sea';
import { fenceSolid, pushCircle, resolveObstacles } from '../../engine/world/solid';
import { inside, player } from '../player';
import { pushOutOfHaunts } from '../walking';
import { alive, type Slime, slimes } from './haunt';

/** Radius of the player's body for collisions with haunts, in metres. */
const BODY = 0.38;

/** Returns the radius of a haunt's body for collisions with players and other haunts, in metres. */
export const beastR = ({ K }: Slime) => (K.ghost ? 0.4 : 0.45) * K.scale;
/** Maximum radius of a haunt that follows a path, in metres. Paths are planned for the width of a person. */
const SQUEEZED = 0.32;
/** Returns the radius of a haunt's body for collisions with obstacles, in metres. */
const solidR = ({ K, guide }: Slime) =>
  guide?.nav ? Math.min(SQUEEZED, 0.5 * K.scale) : 0.5 * K.scale;

/** Pushes a haunt out of walls, fences and closed gates. */
export function keepOut(s: Slime): void {
  resolveObstacles(s.pos, solidR(s));
  fenceSolid(s.pos, solidR(s));
  clampWorld(s.pos);
}

/** Pushes a haunt away from the others and from the player. */
export function beastBodies(s: Slime): void {
  for (const o of slimes) {
    if (o === s || !alive(o)) continue;
    const least = beastR(s) + beastR(o);
    const dx = s.pos.x - o.pos.x;
    const dz = s.pos.z - o.pos.z;
    if (Math.abs(dx) >= least || Math.abs(dz) >= least) continue;
    const d = Math.hypot(dx, dz);
    if (d >= least) continue;
    if (d < 0.001) {
      const way = between(0, 2 * Math.PI);
      s.pos.x += (Math.sin(way) * least) / 2;
      s.pos.z += (Math.cos(way) * least) / 2;
    } else {
      const k = (least - d) / 2 / d;
      s.pos.x += dx * k;
      s.pos.z += dz * k;
    }
  }
  if (!inside.indoors && game.state !== 'menu') {
    pushCircle(s.pos, beastR(s), player.pos.x, player.pos.z, BODY);
  }
}

/** Haunts that `bodiesRelax` has moved in this frame. */
const moved = new Set<Slime>();

/** Pushes all overlapping haunts apart. Moving one at a time would never resolve a dense crowd. */
export function bodiesRelax(): void {
  moved.clear();
  for (let pass = 0; pass < 3; pass++) {
    for (let i = 0; i < slimes.length; i++) {
      const a = slimes[i] as Slime;
      if (!alive(a)) continue;
      for (let j = i + 1; j < slimes.length; j++) {
        const b = slimes[j] as Slime;
        if (alive(b)) part(a, b);
      }
    }
  }
  for (const s of moved) keepOut(s);
}

/** Pushes two haunts apart if they overlap. */
function part(a: Slime, b: Slime) {
  const least = beastR(a) + beastR(b);
  const dx = a.pos.x - b.pos.x;
  const dz = a.pos.z - b.pos.z;
  if (Math.abs(dx) >= least || Math.abs(dz) >= least) return;
  const d = Math.hypot(dx, dz);
  if (d >= least) return;
  const half = (least - d) / 2;
  const x = d < 0.001 ? half : (dx / d) * half;
  const z = d < 0.001 ? 0 : (dz / d) * half;
  a.pos.x += x;
  a.pos.z += z;
  b.pos.x -= x;
  b.pos.z -= z;
  moved.add(a).add(b);
}

pushOutOfHaunts.answer((pos: Pos, r: number) => {
  for (const s of slimes) if (alive(s)) pushCircle(pos, r, s.pos.x, s.pos.z, beastR(s));
});
