import type { Pos } from '../../../engine/core/points';
import { TILE } from '../../../engine/world/landmarks';
import { rockAt } from '../../../engine/world/rocks';
import { treeAt } from '../../../engine/world/trees';
import { getTile, isRipe } from '../../../farm/beds';
import { CLICK_REACH, distanceToPlayerInScene, player } from '../../../farm/player';
import { act } from '../act';
import { rockTarget, type Target, treeTarget } from '../targets';
import { runWhenPlayerIsFree } from '../waiting-actions';
import { aimTile } from './field-aim';
import type { UseAction } from './spot-use';

/** True if the aimed square has a ripe crop and is nearer to the player than the thing. */
function isRipeCropNearer(thing: Pos): boolean {
  const { i, j } = aimTile();
  const cropPosition = { x: i * TILE, z: j * TILE };
  return (
    isRipe(getTile(i, j)) && distanceToPlayerInScene(cropPosition) < distanceToPlayerInScene(thing)
  );
}

/**
 * Returns a function that creates the action for using a tool on the nearest thing. That function returns null if the
 * player doesn't hold the tool, or nothing is in reach.
 */
export const createToolActionFinder =
  <T extends Pos>(
    tool: string,
    buttonLabel: string,
    findThing: (x: number, z: number, maxDistance: number) => T | null,
    createTarget: (thing: T) => Target,
  ) =>
  (): UseAction | null => {
    if (player.tool !== tool) return null;
    const thing = findThing(player.pos.x, player.pos.z, CLICK_REACH);
    if (!thing || isRipeCropNearer(thing)) return null;
    return {
      buttonLabel,
      usesHeldItem: true,
      use: () => runWhenPlayerIsFree(() => act(createTarget(thing)), thing),
    };
  };

export const findTreeAction = createToolActionFinder('machado', 'Cortar', treeAt, treeTarget);
export const findRockAction = createToolActionFinder('picareta', 'Quebrar', rockAt, rockTarget);
