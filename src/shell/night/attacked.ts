import { later } from '../../engine/core/later';
import type { Pos } from '../../engine/core/points';
import { animalCries } from '../../farm/haunts/bites';
import { edgeArrow } from '../edge-arrow';

/** Seconds for which the way to an attack is shown after each cry: a little longer than between two. */
const SHOWN = 9;

/** What takes each arrow away again. */
const ends = new Map<string, () => void>();

/** Shows the way to animals that are under attack; one arrow for each pen. */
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
