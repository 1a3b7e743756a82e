import type { Pos } from '../core/points';
import { flushRocks, rocks, setRockVisual } from './rocks';
import { flushTrees, setTreeVisual, trees } from './trees';

/** Removes trees and rocks for good: nothing grows back there, whichever farm is loaded. */
export function clearGround(isTaken: (at: Pos, rock: boolean) => boolean): void {
  for (const tree of trees) {
    if (!isTaken(tree, false)) continue;
    tree.cleared = true;
    setTreeVisual(tree);
  }
  for (const rock of rocks) {
    if (!isTaken(rock, true)) continue;
    rock.cleared = true;
    setRockVisual(rock);
  }
  flushTrees();
  flushRocks();
}
