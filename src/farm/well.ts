import { game } from '../engine/core/game';
import { hook } from '../engine/core/hook';
import { integer } from '../engine/core/schemas';
import { section } from '../engine/core/section';
import { well } from '../engine/world/house-and-well';
import { WELL } from '../engine/world/landmarks';
import { bag } from './bag';
import { RELOAD_GUESTS_WHEN_CHANGED } from './shared';

/** Sets the well's level, 1 or 2. It decides how much the watering can holds, and the colour of the well's roof. */
export function setWellLevel(level: number): void {
  const isUpgraded = level > 1;
  game.wellLevel = isUpgraded ? 2 : 1;
  game.wateringCanCapacity = isUpgraded ? 20 : 10;
  well.roof?.color.set(isUpgraded ? 0x3f6fa8 : 0x8a3a2a);
}

/** Fills the watering cans of all players on this farm. */
export const fillAllWateringCans = hook((): void => {
  bag.water = game.wateringCanCapacity;
});

export const wellLvlSection = section({
  read: integer(1, 2),
  write: () => game.wellLevel,
  load: (saved = 1) => setWellLevel(saved),
});
RELOAD_GUESTS_WHEN_CHANGED.well = () => [game.wellLevel, WELL.x, WELL.z, WELL.quarterTurns];
