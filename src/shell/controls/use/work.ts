import type { Pos } from '../../../engine/core/points';
import { TILE } from '../../../engine/world/landmarks';
import { rockAt } from '../../../engine/world/rocks';
import { treeAt } from '../../../engine/world/trees';
import { getTile, isRipe } from '../../../farm/beds';
import { CLICK_REACH, distanceInScene, player } from '../../../farm/player';
import { act } from '../act';
import { runWhenFree } from '../in-turn';
import { rockTarget, type Target, treeTarget } from '../targets';
import { aimTile } from './field-aim';
import type { Use } from './spot-use';

/** True if a ripe crop is nearer to the player than the thing. */
function isRipeCropNearer(thing: Pos): boolean {
  const { i, j } = aimTile();
  const bed = { x: i * TILE, z: j * TILE };
  return isRipe(getTile(i, j)) && distanceInScene(bed) < distanceInScene(thing);
}

/** Returns a function that finds the nearest thing for a tool, while the player holds that tool. */
export const workOn =
  <T extends Pos>(
    tool: string,
    verb: string,
    thingAt: (x: number, z: number, within: number) => T | null,
    targetOf: (thing: T) => Target,
  ) =>
  (): Use | null => {
    if (player.tool !== tool) return null;
    const thing = thingAt(player.pos.x, player.pos.z, CLICK_REACH);
    if (!thing || isRipeCropNearer(thing)) return null;
    return { verb, held: true, use: () => runWhenFree(() => act(targetOf(thing)), thing) };
  };

export const treeUse = workOn('machado', 'Cortar', treeAt, treeTarget);
export const rockUse = workOn('picareta', 'Quebrar', rockAt, rockTarget);
