import { later } from '../../engine/core/later';
import type { Pos } from '../../engine/core/points';
import { animalCries } from '../../farm/haunts/bites';
import { edgeArrow } from '../edge-arrow';

/** Seconds for which an arrow is shown after each cry: slightly longer than the interval between two cries. */
const SHOWN = 9;

/** Functions that cancel the removal of an arrow, by the arrow's id. */
const ends = new Map<string, () => void>();

/** Shows an arrow towards animals that are under attack; one for each pen. */
export function showAttack(pen: number, at: Pos): void {
  const id = `ataque ${pen}`;
  ends.get(id)?.();
  edgeArrow(id, at, 'danger');
  ends.set(
    id,
    later(SHOWN, () => edgeArrow(id, null)),
  );
}

animalCries.after((_, a) => showAttack(a.home ?? 0, a.pos));
