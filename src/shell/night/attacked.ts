import { runLater } from '../../engine/core/later';
import type { Pos } from '../../engine/core/points';
import { warnOfAttack } from '../../farm/haunts/bites';
import { setEdgeArrow } from '../edge-arrow';

/** Seconds for which an arrow is shown after each cry: slightly longer than the interval between two cries. */
const ARROW_TIME = 9;

/** Functions that cancel the removal of an arrow, by the arrow's id. */
const cancelRemoval = new Map<string, () => void>();

/** Shows an arrow towards animals that are under attack; one for each pen. */
export function showAttack(pen: number, at: Pos): void {
  const id = `ataque ${pen}`;
  cancelRemoval.get(id)?.();
  setEdgeArrow(id, at, 'danger');
  cancelRemoval.set(
    id,
    runLater(ARROW_TIME, () => setEdgeArrow(id, null)),
  );
}

warnOfAttack.after((_, a) => showAttack(a.home ?? 0, a.pos));
