import { nearest } from '../../../engine/core/maths';
import { distanceToRect } from '../../../engine/world/land';
import { rockAt } from '../../../engine/world/rocks';
import { type Spot, spots } from '../../../engine/world/spots';
import { treeAt } from '../../../engine/world/trees';
import type { Building } from '../../../farm/buildings';
import { footprint } from '../../../farm/catalogue';
import { player } from '../../../farm/player';
import { isPlayerOnMark, parseSpotId } from '../../../farm/use';
import { spotDist } from '../targets';

// Where the player stands, and what can be done there.

/** Distance in metres up to which the player counts as standing at a thing. */
export const STANDING_DISTANCE = 1;

/** True if the player stands at a building, on any side of it. */
export const isPlayerAtBuilding = (building: Building) =>
  distanceToRect(
    player.pos,
    footprint(building.type, building.x, building.z, building.quarterTurns),
  ) < STANDING_DISTANCE;

/** True if there is nothing to do at a spot at the moment. */
export function hasNothingToDo({ id }: Spot): boolean {
  const { kind, idSuffix } = parseSpotId(id);
  return kind?.hasNothingToDo?.(idSuffix) ?? false;
}

/** Returns the spot on whose mark the player stands, preferably one where there is something to do. */
export function spotAtMark() {
  const distanceOf = (s: Spot) =>
    s.usePoint && !s.semPerto && isPlayerOnMark(s.usePoint) ? spotDist(s) : Infinity;
  return (
    nearest(spots, (s) => (hasNothingToDo(s) ? Infinity : distanceOf(s))) ??
    nearest(spots, distanceOf)
  );
}

/** True if the player stands at the house's door. */
export const isAtHouseDoor = () => spotAtMark()?.id === 'casa';

/**
 * Returns what the player could strike with the held tool within this distance: 'árvore' (tree) for the axe, 'pedra'
 * (rock) for the pickaxe, or an empty string.
 */
export function findToolTargetName(maxDistance: number): string {
  const { tool, pos } = player;
  if (tool === 'machado' && treeAt(pos.x, pos.z, maxDistance)) return 'árvore';
  return tool === 'picareta' && rockAt(pos.x, pos.z, maxDistance) ? 'pedra' : '';
}
