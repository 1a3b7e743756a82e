import { seedOf } from '../../../engine/world/crop-kinds';
import type { Spot } from '../../../engine/world/spots';
import { player } from '../../../farm/player';
import { spotKind } from '../../../farm/use';

/** What the Use action would do. */
export interface Use {
  /** its word on the phone's button, if it has one */
  verb: string | null;
  use(): void;
}

export function spotVerb({ id }: Spot): string {
  const { kind, ref } = spotKind(id);
  return kind?.verbNow?.(ref) ?? kind?.verb ?? 'Usar';
}

/** What is done with an item in hand, and with which; all else with bare hands. Rooms further up add theirs. */
export const DONE_WITH: Record<string, readonly string[]> = {
  Arar: ['enxada'],
  Regar: ['regador'],
  Encher: ['regador'],
  Adubar: ['adubo'],
  Cortar: ['machado'],
  Quebrar: ['picareta'],
  Atacar: ['espada'],
};

/** What does it: the item in hand, or the hands alone, whatever they hold. */
export function doneWith(verb: string | null): string {
  const { tool } = player;
  const works = !verb || DONE_WITH[verb]?.includes(tool) || (verb === 'Plantar' && seedOf(tool));
  return (works && tool) || 'maos';
}
