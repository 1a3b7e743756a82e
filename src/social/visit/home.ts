import { serializeGame } from '../../farm/saved';
import { asVisitor } from './purse';

// The player's own farm while he visits another. Whatever is saved meanwhile is this farm, with what
// he carries with him: nothing of the visited one is ever written or sent.

/** What a visitor keeps with him, by its fields of the saved game. */
const PART = [
  ...['coins', 'wood', 'inv', 'seeds', 'racao', 'water', 'swordLvl', 'hasRod', 'hp'],
  ...['toolDur', 'toolLvl', 'hotbar', 'bag', 'profile', 'buffs'],
] as const;

type Farm = Record<string, unknown>;

const home = { farm: null as Farm | null, savedAt: 0 };

/** What the visitor has with him now, as his saved game writes it. */
export const visParte = (farm: Farm): Farm =>
  Object.fromEntries(PART.filter((field) => field in farm).map((field) => [field, farm[field]]));

serializeGame.wrap((inner) => () => {
  if (!home.farm) return inner();
  // later than before, so that copies elsewhere follow, but not now: the farm's own time stands
  home.savedAt++;
  return { ...home.farm, ...visParte(asVisitor(inner)), savedAt: home.savedAt };
});

/** The farm as it was stored when he left it stays as it is, until he is back. */
export function keepHome(farm: Farm): void {
  Object.assign(home, { farm, savedAt: Number(farm.savedAt) || Date.now() });
}

/** He is back, or never got away: what stands in the world is his own farm again. */
export function backHome(): void {
  home.farm = null;
}
