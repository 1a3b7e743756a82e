import type { Spot } from '../../../engine/world/spots';
import { player } from '../../../farm/player';
import { spotKind } from '../../../farm/use';
import { isIdle } from './standing';

/** What the Use action would do, and how the phone's button shows it. */
export interface Use {
  /** the button's label, if it has one */
  verb: string | null;
  /** done with the held item; otherwise with bare hands */
  held?: boolean;
  /** there is nothing to do now: pressing the button only says why */
  idle?: boolean;
  /** id of the spot that is used */
  spot?: string;
  /** the square of the field that is worked on, which is highlighted */
  bed?: { i: number; j: number };
  use(): void;
}

/** Returns the action that uses a spot. */
export function spotUse(spot: Spot, use: () => void): Use {
  const { kind, ref } = spotKind(spot.id);
  return {
    verb: kind?.verbNow?.(ref) ?? kind?.verb ?? 'Usar',
    held: kind?.tool === player.tool,
    idle: isIdle(spot),
    spot: spot.id,
    use,
  };
}
