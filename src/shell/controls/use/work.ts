import type { Pos } from '../../../engine/core/points';
import { TILE } from '../../../engine/world/landmarks';
import { rockAt } from '../../../engine/world/rocks';
import { treeAt } from '../../../engine/world/trees';
import { getTile, isRipe } from '../../../farm/beds';
import { besidePlayer, PRESS_REACH, player } from '../../../farm/player';
import { act } from '../act';
import { inTurn } from '../in-turn';
import { rockTarget, type Target, treeTarget } from '../targets';
import { aimTile } from './field-aim';
import type { Use } from './spot-use';

/** True if a ripe crop is nearer to the player than the thing. */
function ripeBefore(thing: Pos): boolean {
  const { i, j } = aimTile();
  const bed = { x: i * TILE, z: j * TILE };
  return isRipe(getTile(i, j)) && besidePlayer(bed) < besidePlayer(thing);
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
    const thing = thingAt(player.pos.x, player.pos.z, PRESS_REACH);
    if (!thing || ripeBefore(thing)) return null;
    return { verb, held: true, use: () => inTurn(() => act(targetOf(thing)), thing) };
  };

export const treeHere = workOn('machado', 'Cortar', treeAt, treeTarget);
export const rockHere = workOn('picareta', 'Quebrar', rockAt, rockTarget);
