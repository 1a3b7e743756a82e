import { game } from '../../engine/core/game';
import type { Pos } from '../../engine/core/points';
import { randomBetween } from '../../engine/core/random';
import { fenceSolid, pushCircle, resolveObstacles } from '../../engine/world/colliders';
import { clampWorld } from '../../engine/world/sea';
import { inside, player } from '../player';
import { pushOutOfHaunts } from '../walking';
import { isAlive, type Slime, slimes } from './haunt';

/** Radius of the player's body for collisions with haunts (night creatures), in metres. */
const PLAYER_RADIUS = 0.38;

/** Returns the radius of a haunt's body for collisions with players and other haunts, in metres. */
export const beastR = ({ def }: Slime) => (def.isGhost ? 0.4 : 0.45) * def.scale;
/** Maximum radius of a haunt that follows a path, in metres. Paths are planned for the width of a person. */
const MAX_RADIUS_ON_PATH = 0.32;
/** Returns the radius of a haunt's body for collisions with obstacles, in metres. */
const bodyRadiusForObstacles = ({ def, navigation }: Slime) =>
  navigation?.plannedPath ? Math.min(MAX_RADIUS_ON_PATH, 0.5 * def.scale) : 0.5 * def.scale;

/** Pushes a haunt out of walls, fences and closed gates. */
export function pushOutOfObstacles(haunt: Slime): void {
  resolveObstacles(haunt.pos, bodyRadiusForObstacles(haunt));
  fenceSolid(haunt.pos, bodyRadiusForObstacles(haunt));
  clampWorld(haunt.pos);
}

/** Pushes a haunt out of the bodies of other haunts and of the player. */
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
      const pushFactor = (minDistance - distance) / 2 / distance;
      haunt.pos.x += dx * pushFactor;
      haunt.pos.z += dz * pushFactor;
    }
  }
  if (!inside.isAwayFromFarm && game.state !== 'menu') {
    pushCircle(haunt.pos, beastR(haunt), player.pos.x, player.pos.z, PLAYER_RADIUS);
  }
}

/** The haunts that `bodiesRelax` has moved in this frame. */
const movedHaunts = new Set<Slime>();

/** Pushes all overlapping haunts apart, in several passes: in a dense crowd, each push causes new overlaps. */
export function bodiesRelax(): void {
  movedHaunts.clear();
  for (let pass = 0; pass < 3; pass++) {
    for (let i = 0; i < slimes.length; i++) {
      const haunt = slimes[i] as Slime;
      if (!isAlive(haunt)) continue;
      for (let j = i + 1; j < slimes.length; j++) {
        const other = slimes[j] as Slime;
        if (isAlive(other)) pushApart(haunt, other);
      }
    }
  }
  for (const haunt of movedHaunts) pushOutOfObstacles(haunt);
}

/** Pushes two haunts apart if they overlap. */
function pushApart(haunt: Slime, other: Slime) {
  const minDistance = beastR(haunt) + beastR(other);
  const dx = haunt.pos.x - other.pos.x;
  const dz = haunt.pos.z - other.pos.z;
  if (Math.abs(dx) >= minDistance || Math.abs(dz) >= minDistance) return;
  const distance = Math.hypot(dx, dz);
  if (distance >= minDistance) return;
  const halfOverlap = (minDistance - distance) / 2;
  const pushX = distance < 0.001 ? halfOverlap : (dx / distance) * halfOverlap;
  const pushZ = distance < 0.001 ? 0 : (dz / distance) * halfOverlap;
  haunt.pos.x += pushX;
  haunt.pos.z += pushZ;
  other.pos.x -= pushX;
  other.pos.z -= pushZ;
  movedHaunts.add(haunt).add(other);
}

pushOutOfHaunts.answer((pos: Pos, radius: number) => {
  for (const haunt of slimes)
    if (isAlive(haunt)) pushCircle(pos, radius, haunt.pos.x, haunt.pos.z, beastR(haunt));
});
