import type { Spot } from '../../../engine/world/spots';
import { player } from '../../../farm/player';
import { parseSpotId } from '../../../farm/use';
import { hasNothingToDo } from './player-position';

/** What the Use action would do, and how the phone's button shows it. */
export interface UseAction {
  /** the button's label, if it has one */
  buttonLabel: string | null;
  /** whether the player does this with the held item, not with bare hands */
  usesHeldItem?: boolean;
  /** true if nothing can be done now: the button is dimmed, and pressing it only says why */
  isDimmed?: boolean;
  /** id of the spot that is used */
  spotId?: string;
  /** position in the crop grid of the square that the action works on; this square is highlighted */
  aimedTile?: { i: number; j: number };
  use(): void;
}

/** Returns the action that uses a spot. */
export function createSpotAction(spot: Spot, use: () => void): UseAction {
  const { kind, idSuffix } = parseSpotId(spot.id);
  return {
    buttonLabel: kind?.currentButtonLabel?.(idSuffix) ?? kind?.buttonLabel ?? 'Usar',
    usesHeldItem: kind?.tool === player.tool,
    isDimmed: hasNothingToDo(spot),
    spotId: spot.id,
    use,
  };
}
