import { Color } from 'three';
import { game } from '../engine/core/game';
import { integer } from '../engine/core/schemas';
import { section } from '../engine/core/section';
import { listPt } from '../engine/core/texts';
import { CROPS, type CropKey, cropKeys, isCrop, type Season } from '../engine/world/crop-kinds';
import { groundUniforms } from '../engine/world/ground';
import { limitInst } from '../engine/world/instances';
import { frostAmount } from '../engine/world/leaves';
import { worldLook } from '../engine/world/seasonal-materials';

/** Factors on the red, green and blue of a material's colours. */
type Tint = readonly [r: number, g: number, b: number];

/** A season and its colours. */
export interface SeasonDef {
  id: string;
  name: string;
  /** title of the banner on the season's first morning */
  arrivalTitle: string;
  ground: Tint;
  grass: Tint;
  leaves: Tint;
  /** share of the world's flowers that are shown */
  flowerShare: number;
}

/** Length of a season, in days. */
export const SEASON_LEN = 7;

export const SEASONS: readonly [SeasonDef, SeasonDef, SeasonDef, SeasonDef] = [
  {
    id: 'primavera',
    name: 'Primavera',
    arrivalTitle: 'A primavera chegou!',
    ground: [1, 1, 1],
    grass: [1, 1, 1],
    leaves: [1, 1, 1],
    flowerShare: 1,
  },
  {
    id: 'verao',
    name: 'Verão',
    arrivalTitle: 'O verão chegou!',
    ground: [1.06, 1.04, 0.82],
    grass: [1.08, 1.04, 0.78],
    leaves: [0.92, 1.02, 0.82],
    flowerShare: 0.7,
  },
  {
    id: 'outono',
    name: 'Outono',
    arrivalTitle: 'O outono chegou!',
    ground: [1.12, 0.96, 0.72],
    grass: [1.25, 0.95, 0.6],
    leaves: [1.85, 0.92, 0.42],
    flowerShare: 0.35,
  },
  {
    id: 'inverno',
    name: 'Inverno',
    arrivalTitle: 'O inverno chegou!',
    ground: [1.2, 1.16, 1.38],
    grass: [1.42, 1.25, 1.8],
    leaves: [1.28, 1.1, 1.45],
    flowerShare: 0.15,
  },
];

const SEASON_NA = ['na primavera', 'no verão', 'no outono', 'no inverno'] as const;

/** Returns the index of a day's season in `SEASONS`. */
export const seasonIdx = (day = game.day) =>
  (Math.floor((day - 1) / SEASON_LEN) % SEASONS.length) as Season;

/** Returns the day of the season, 1 to 7. */
export const seasonDay = (day = game.day) => ((day - 1) % SEASON_LEN) + 1;

/** True if a crop can be planted on that day. */
export const inSeason = (crop: string, day = game.day) =>
  isCrop(crop) && (CROPS[crop].seasons as readonly Season[]).includes(seasonIdx(day));

/** Returns the crops that can be planted in a season. */
const seasonCrops = (season: Season) =>
  cropKeys().filter((crop) => (CROPS[crop].seasons as readonly Season[]).includes(season));

/** Returns when a crop can be planted: "na primavera e no outono". */
export const seasonWhen = (crop: CropKey) => {
  const { seasons } = CROPS[crop];
  return seasons.length < SEASONS.length
    ? listPt(seasons.map((season) => SEASON_NA[season]))
    : 'o ano todo';
};

/** Tint of grass in winter. Without it, the grass would look green on the white ground. */
const FROST_TINT = new Color(0.95, 0.82, 1.5);

/** Index of the season whose colours are shown. */
let shownSeason = -1;

/**
 * Colours the world for the current season, if that has changed. On the start screen it is always spring. With
 * `isForced`, always applies the current season.
 */
export function applySeasonLook(isForced = false): void {
  const { ground, grass, leaves, flowers, flowerCount = 0 } = worldLook;
  if (!ground) return;
  const season = game.state === 'menu' && !isForced ? 0 : seasonIdx();
  if (season === shownSeason && !isForced) return;
  shownSeason = season;
  const seasonDef = SEASONS[season];
  ground.color.setRGB(...seasonDef.ground);
  grass?.color.setRGB(...seasonDef.grass);
  leaves?.color.setRGB(...seasonDef.leaves);
  groundUniforms.bloom.value = seasonDef.flowerShare;
  frostAmount.value = season === 3 ? 0.85 : 0;
  if (frostAmount.value) grass?.color.multiply(FROST_TINT);
  if (flowers) limitInst(flowers, Math.round(flowerCount * seasonDef.flowerShare));
}

/** Updates the season's colours. Returns the texts of the banner if a season begins today. */
export function seasonDawn(): { title: string; subtitle: string } | undefined {
  applySeasonLook();
  if (game.day === 1 || seasonDay() !== 1) return undefined;
  const season = seasonIdx();
  const cropNames = seasonCrops(season).map((crop) => CROPS[crop].name.toLowerCase());
  return {
    title: SEASONS[season].arrivalTitle,
    subtitle: `Sementes da estação: ${listPt(cropNames)}`,
  };
}

export const daySection = section({
  read: integer(1),
  write: () => game.day,
  load: (saved = 1) => {
    game.day = saved;
    applySeasonLook(true);
  },
});
