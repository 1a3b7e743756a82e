import type { Pos } from '../../engine/core/points';
import { runLater } from '../../engine/core/timers';
import { warnOfAttack } from '../../farm/haunts/bites';
import { setEdgeArrow } from '../edge-arrow';

/** Seconds for which an arrow is shown after an animal's cry: slightly longer than the interval between two cries. */
const ARROW_TIME = 9;

/** Functions that cancel the removal of an arrow, by the arrow's id. */
const removalCancellers = new Map<string, () => void>();

/** Shows an arrow that points to animals under attack. There is one arrow for each pen. */
export function showAttackArrow(penId: number, position: Pos): void {
  const arrowId = `ataque ${penId}`;
  removalCancellers.get(arrowId)?.();
  setEdgeArrow(arrowId, position, 'danger');
  removalCancellers.set(
    arrowId,
    runLater(ARROW_TIME, () => setEdgeArrow(arrowId, null)),
  );
}

warnOfAttack.after((_, animal) => showAttackArrow(animal.home ?? 0, animal.pos));
