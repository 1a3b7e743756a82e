import { game } from '../engine/core/game';
import { listPt } from '../engine/core/texts';
import { CROP_KEYS, CROPS, type CropKey, isCrop, type Season } from '../engine/world/crop-kinds';
import { showInst } from '../engine/world/instances';
import { worldLook } from '../engine/world/look';

/** Red, green and blue by which a material's own colours are multiplied. */
type Tint = readonly [r: number, g: number, b: number];

export interface SeasonDef {
  id: string;
  name: string;
  /** the banner of its first morning */
  chegou: string;
  ground: Tint;
  grass: Tint;
  leaves: Tint;
  /** share of the world's flowers that bloom */
  flowers: number;
}

/** Days in a season. */
export const SEASON_LEN = 7;

export const SEASONS: readonly [SeasonDef, SeasonDef, SeasonDef, SeasonDef] = [
  {
    id: 'primavera',
    name: 'Primavera',
    chegou: 'A primavera chegou!',
    ground: [1, 1, 1],
    grass: [1, 1, 1],
    leaves: [1, 1, 1],
    flowers: 1,
  },
  {
    id: 'verao',
    name: 'Verão',
    chegou: 'O verão chegou!',
    ground: [1.06, 1.04, 0.82],
    grass: [1.08, 1.04, 0.78],
    leaves: [0.92, 1.02, 0.82],
    flowers: 0.7,
  },
  {
    id: 'outono',
    name: 'Outono',
    chegou: 'O outono chegou!',
    ground: [1.12, 0.96, 0.72],
    grass: [1.25, 0.95, 0.6],
    leaves: [1.85, 0.92, 0.42],
    flowers: 0.35,
  },
  {
    id: 'inverno',
    name: 'Inverno',
    chegou: 'O inverno chegou!',
    ground: [1.2, 1.16, 1.38],
    grass: [1.42, 1.25, 1.8],
    leaves: [1.28, 1.1, 1.45],
    flowers: 0.15,
  },
];

export const SEASON_NA = ['na primavera', 'no verão', 'no outono', 'no inverno'] as const;

const icon = (...drawings: string[]) =>
  `<svg viewBox="0 0 24 24" aria-hidden="true">${drawings.join('')}</svg>`;

/** The same drawing several times around the middle. */
const around = (n: number, drawing: string, from = 0) =>
  Array.from(
    { length: n },
    (_, i) => `<g transform="rotate(${from + (i * 360) / n} 12 12)">${drawing}</g>`,
  ).join('');

/** A drawing of each season, as markup: flower, sun, leaf and snowflake. */
export const SEASON_SVG: readonly string[] = [
  icon(
    around(5, '<ellipse cx="12" cy="6.6" rx="3.7" ry="4.5" fill="#f48fb1" stroke="#c9587f"/>'),
    '<circle cx="12" cy="12" r="3.1" fill="#ffd54a" stroke="#d99a1b"/>',
  ),
  icon(
    around(8, '<path d="M12 1.6v3.2" stroke="#f0a020" stroke-width="2.6" stroke-linecap="round"/>'),
    '<circle cx="12" cy="12" r="5.4" fill="#ffd23f" stroke="#e79a12" stroke-width="1.4"/>',
  ),
  icon(
    '<path d="M20.4 3.6C11 3 4.6 7 4.4 13.4c-.1 3.6 2.6 6.3 6.2 6.2C17 19.4 21 13 20.4 3.6Z" fill="#ee8a2c" stroke="#b65a12" stroke-width="1.4" stroke-linejoin="round"/>',
    '<path d="M3.4 20.6 15.6 8.4M8.2 15.8l.3-4.6M8.2 15.8l4.6-.3" fill="none" stroke="#a04c0e" stroke-width="1.5" stroke-linecap="round"/>',
  ),
  icon(
    around(
      6,
      '<path d="M12 12V2.6M9.6 4.4 12 6.9l2.4-2.5" fill="none" stroke="#6cb8ea" stroke-width="2" stroke-linecap="round" stroke-linejoin="round"/>',
    ),
  ),
];

export const seasonIdx = (day = game.day) =>
  (Math.floor((day - 1) / SEASON_LEN) % SEASONS.length) as Season;

/** The day within its season, 1 to 7. */
export const seasonDay = (day = game.day) => ((day - 1) % SEASON_LEN) + 1;

/** Whether a crop may be planted on that day. */
export const inSeason = (k: string, day = game.day) =>
  isCrop(k) && (CROPS[k].seasons as readonly Season[]).includes(seasonIdx(day));

/** What may be planted in a season. */
export const seasonCrops = (s: Season) =>
  CROP_KEYS.filter((k) => (CROPS[k].seasons as readonly Season[]).includes(s));

/** "na primavera e no outono" */
export const seasonWhen = (k: CropKey) => listPt(CROPS[k].seasons.map((s) => SEASON_NA[s]));

/** The season whose colours the world wears. */
let worn = -1;

/** Colours the world for the day's season; behind the start screen it is spring, unless forced. */
export function applySeasonLook(force = false): void {
  const { ground, grass, leaves, flowers, flowersN = 0 } = worldLook;
  if (!ground) return;
  const s = game.state === 'menu' && !force ? 0 : seasonIdx();
  if (s === worn && !force) return;
  worn = s;
  const look = SEASONS[s];
  ground.color.setRGB(...look.ground);
  grass?.color.setRGB(...look.grass);
  leaves?.color.setRGB(...look.leaves);
  if (flowers) showInst(flowers, Math.round(flowersN * look.flowers));
}

/** What the dawn says when a season begins today. */
export function seasonDawn(): { title: string; sub: string } | undefined {
  applySeasonLook();
  if (game.day === 1 || seasonDay() !== 1) return undefined;
  const s = seasonIdx();
  const seeds = seasonCrops(s).map((k) => CROPS[k].name.toLowerCase());
  return { title: SEASONS[s].chegou, sub: `Sementes da estação: ${listPt(seeds)}` };
}
