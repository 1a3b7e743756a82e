import { nearest } from '../../../engine/core/maths';
import { rockAt } from '../../../engine/world/rocks';
import { type Spot, spots } from '../../../engine/world/spots';
import { treeAt } from '../../../engine/world/trees';
import type { Building } from '../../../farm/buildings';
import { footprint } from '../../../farm/catalogue';
import { player } from '../../../farm/player';
import { isOnMark, spotKind } from '../../../farm/use';
import { distToRect, spotDist } from '../targets';

// Where the player stands, and what can be done there.

/** Distance in metres at which the player stands at a thing. */
export const AT_DISTANCE = 1;

/** True if the player stands at a building, on any side of it. */
export const isAt = (b: Building) =>
  distToRect(player.pos, footprint(b.type, b.x, b.z, b.rot)) < AT_DISTANCE;

/** True if there is nothing to do at a spot now. */
export function isIdle({ id }: Spot): boolean {
  const { kind, ref } = spotKind(id);
  return kind?.idle?.(ref) ?? false;
}

/** Returns the spot on whose mark the player stands, preferably one where there is something to do. */
export function spotAtMark() {
  const far = (s: Spot) => (s.u && !s.semPerto && isOnMark(s.u) ? spotDist(s) : Infinity);
  return nearest(spots, (s) => (isIdle(s) ? Infinity : far(s))) ?? nearest(spots, far);
}

/** True if the player stands at the house's door. */
export const isAtDoor = () => spotAtMark()?.id === 'casa';

/** Returns the name of the thing within this distance that the held tool is for, or an empty string. */
export function nearbyWorkName(within: number): string {
  const { tool, pos } = player;
  if (tool === 'machado' && treeAt(pos.x, pos.z, within)) return 'árvore';
  return tool === 'picareta' && rockAt(pos.x, pos.z, within) ? 'pedra' : '';
}
