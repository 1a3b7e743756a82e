import type { Pos } from '../../engine/core/points';
import { set } from '../../engine/core/set';
import { flushRocks, rocks, setRockVisual } from '../../engine/world/rocks';
import { flushTrees, setTreeVisual, trees } from '../../engine/world/trees';

/** Clears a piece of the woods for good: nothing grows there again, whatever farm is loaded. */
export function clearGround(isTaken: (at: Pos, rock: boolean) => boolean): void {
  for (const tree of trees) {
    if (!isTaken(tree, false)) continue;
    set(tree, { mine: true, stage: 'gone', timer: 0 });
    setTreeVisual(tree);
  }
  for (const rock of rocks) {
    if (!isTaken(rock, true)) continue;
    set(rock, { mine: true, stage: 'gone' });
    setRockVisual(rock);
  }
  flushTrees();
  flushRocks();
}
