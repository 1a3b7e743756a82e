import type { Spot } from '../../../engine/world/spots';
import { player } from '../../../farm/player';
import { spotKind } from '../../../farm/use';
import { rests } from './standing';

/** What the Use action would do, and all that the phone's button says of it. */
export interface Use {
  /** its word, if it has one */
  verb: string | null;
  /** what he holds does it; without that his bare hands do */
  held?: boolean;
  /** pressed now, it only tells why nothing comes of it */
  idle?: boolean;
  /** the id of the spot that it is about */
  spot?: string;
  /** the square of the field that it is about, which is marked */
  bed?: { i: number; j: number };
  use(): void;
}

/** Using a thing at a spot. */
export function spotUse(spot: Spot, use: () => void): Use {
  const { kind, ref } = spotKind(spot.id);
  return {
    verb: kind?.verbNow?.(ref) ?? kind?.verb ?? 'Usar',
    held: kind?.tool === player.tool,
    idle: rests(spot),
    spot: spot.id,
    use,
  };
}
