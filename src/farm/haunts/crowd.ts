import { game } from '../../engine/core/game';
import type { Pos } from '../../engine/core/points';
import { randomBetween } from '../../engine/core/random';
import { clampWorld } from '../../engine/world/sea';
import { fenceSolid, pushCircle, resolveObstacles } from '../../engine/world/solid';
import { inside, player } from '../player';
import { pushOutOfHaunts } from '../walking';
import { isAlive, type Slime, slimes } from './haunt';

/** Radius of the player's body for collisions with haunts, in metres. */
const PLAYER_RADIUS = 0.38;

/** Returns the radius of a haunt's body for collisions with players and other haunts, in metres. */
export const beastR = ({ K }: Slime) => (K.ghost ? 0.4 : 0.45) * K.scale;
/** Maximum radius of a haunt that follows a path, in metres. Paths are planned for the width of a person. */
const MAX_PATH_RADIUS = 0.32;
/** Returns the radius of a haunt's body for collisions with obstacles, in metres. */
const obstacleRadius = ({ K, guide }: Slime) =>
  guide?.nav ? Math.min(MAX_PATH_RADIUS, 0.5 * K.scale) : 0.5 * K.scale;

/** Pushes a haunt out of walls, fences and closed gates. */
export function pushOutOfObstacles(haunt: Slime): void {
  resolveObstacles(haunt.pos, obstacleRadius(haunt));
  fenceSolid(haunt.pos, obstacleRadius(haunt));
  clampWorld(haunt.pos);
}

/** Pushes a haunt away from the others and from the player. */
export function beastBodies(haunt: Slime): void {
  for (const other of slimes) {
    if (other === haunt || !isAlive(other)) continue;
    const minDistance = beastR(haunt) + beastR(other);
    const dx = haunt.pos.x - other.pos.x;
    const dz = haunt.pos.z - other.pos.z;
    if (Math.abs(dx) >= minDistance || Math.abs(dz) >= minDistance) continue;
    const distance = Math.hypot(dx, dz);
    if (distance >= minDistance) continue;
    if (distance < 0.001) {
      const angle = randomBetween(0, 2 * Math.PI);
      haunt.pos.x += (Math.sin(angle) * minDistance) / 2;
      haunt.pos.z += (Math.cos(angle) * minDistance) / 2;
    } else {
      const share = (minDistance - distance) / 2 / distance;
      haunt.pos.x += dx * share;
      haunt.pos.z += dz * share;
    }
  }
  if (!inside.indoors && game.state !== 'menu') {
    pushCircle(haunt.pos, beastR(haunt), player.pos.x, player.pos.z, PLAYER_RADIUS);
  }
}

/** Haunts that `bodiesRelax` has moved in this frame. */
const movedHaunts = new Set<Slime>();

/** Pushes all overlapping haunts apart. Moving one at a time would never resolve a dense crowd. */
export function bodiesRelax(): void {
  movedHaunts.clear();
  for (let pass = 0; pass < 3; pass++) {
    for (let i = 0; i < slimes.length; i++) {
      const a = slimes[i] as Slime;
      if (!isAlive(a)) continue;
      for (let j = i + 1; j < slimes.length; j++) {
        const b = slimes[j] as Slime;
        if (isAlive(b)) pushApart(a, b);
      }
    }
  }
  for (const haunt of movedHaunts) pushOutOfObstacles(haunt);
}

/** Pushes two haunts apart if they overlap. */
function pushApart(a: Slime, b: Slime) {
  const minDistance = beastR(a) + beastR(b);
  const dx = a.pos.x - b.pos.x;
  const dz = a.pos.z - b.pos.z;
  if (Math.abs(dx) >= minDistance || Math.abs(dz) >= minDistance) return;
  const distance = Math.hypot(dx, dz);
  if (distance >= minDistance) return;
  const half = (minDistance - distance) / 2;
  const x = distance < 0.001 ? half : (dx / distance) * half;
  const z = distance < 0.001 ? 0 : (dz / distance) * half;
  a.pos.x += x;
  a.pos.z += z;
  b.pos.x -= x;
  b.pos.z -= z;
  movedHaunts.add(a).add(b);
}

pushOutOfHaunts.answer((pos: Pos, r: number) => {
  for (const haunt of slimes)
    if (isAlive(haunt)) pushCircle(pos, r, haunt.pos.x, haunt.pos.z, beastR(haunt));
});
