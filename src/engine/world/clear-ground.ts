import type { Pos } from '../core/points';
import { flushRocks, rocks, setRockVisual } from './rocks';
import { flushTrees, setTreeVisual, trees } from './trees';

/** Removes the trees and rocks for which `shouldClear` is true. They never grow back, whichever farm is loaded. */
export function clearGround(shouldClear: (position: Pos, isRock: boolean) => boolean): void {
  for (const tree of trees) {
    if (!shouldClear(tree, false)) continue;
    tree.isRemovedForGood = true;
    setTreeVisual(tree);
  }
  for (const rock of rocks) {
    if (!shouldClear(rock, true)) continue;
    rock.isRemovedForGood = true;
    setRockVisual(rock);
  }
  flushTrees();
  flushRocks();
}
