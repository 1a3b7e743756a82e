import { game } from '../engine/core/game';
import { whole } from '../engine/core/outside';
import { section } from '../engine/core/section';
import { well } from '../engine/world/moving';

/** Gives the well a level, 1 or 2: the watering can grows with it, and the roof shows it. */
export function setWellLevel(level: number): void {
  const better = level > 1;
  game.wellLvl = better ? 2 : 1;
  game.waterMax = better ? 20 : 10;
  well.roof?.color.set(better ? 0x3f6fa8 : 0x8a3a2a);
}

export const wellLvlSection = section({
  read: whole(1, 2),
  write: () => game.wellLvl,
  load: (saved = 1) => setWellLevel(saved),
});
