import { hook } from '../core/hook';
import type { Pos } from '../core/points';
import { fmtN } from '../core/texts';

/** Side length of a cell of land, in metres. The first farm is the cell "0,0", around the origin. */
export const CELL = 24;

export interface Rect {
  x0: number;
  x1: number;
  z0: number;
  z1: number;
}

/** True if a point is inside a rectangle, or less than `margin` metres outside it. */
export const containsPoint = ({ x0, x1, z0, z1 }: Rect, { x, z }: Pos, margin = 0) =>
  x > x0 - margin && x < x1 + margin && z > z0 - margin && z < z1 + margin;

/** Returns the distance from a point to a rectangle, in metres; 0 inside it. */
export const distanceToRect = ({ x, z }: Pos, { x0, x1, z0, z1 }: Rect) =>
  Math.hypot(Math.max(x0 - x, 0, x - x1), Math.max(z0 - z, 0, z - z1));

/** The cells that belong to the farm, in the order in which they were bought. */
export const owned = new Set(['0,0']);

/** All cells that can be bought. */
export const SALE = ['1,0', '-1,0', '0,-1', '1,-1', '-1,-1'] as const;

export const LAND_NAMES: Record<string, string> = {
  '1,0': 'Terreno leste',
  '-1,0': 'Terreno oeste',
  '0,-1': 'Terreno norte',
  '1,-1': 'Terreno nordeste',
  '-1,-1': 'Terreno noroeste',
};

/**
 * Level that the player needs, and price in coins, for each purchase of land. The first entry is for the first
 * purchase, whichever cell the player buys.
 */
export const LAND_TIERS = [
  { level: 11, price: 10000 },
  { level: 16, price: 18000 },
  { level: 21, price: 28000 },
  { level: 26, price: 40000 },
  { level: 31, price: 55000 },
];

/** Returns the player's level. Implemented by the module of the profile. */
export const playerLevel = hook((): number => 1);

const cellCoordinate = (position: number) => Math.floor(position / CELL + 0.5) + 0;

export const cellOf = (x: number, z: number) => `${cellCoordinate(x)},${cellCoordinate(z)}`;

export const cellCoordinates = (key: string) => {
  const [cellX = 0, cellZ = 0] = key.split(',').map(Number);
  return { cellX, cellZ };
};

export function cellRect(key: string): Rect {
  const { cellX, cellZ } = cellCoordinates(key);
  const half = CELL / 2;
  return {
    x0: cellX * CELL - half,
    x1: cellX * CELL + half,
    z0: cellZ * CELL - half,
    z1: cellZ * CELL + half,
  };
}

/** The four sides of a cell: east, west, south, north. */
export const SIDES = [
  [1, 0],
  [-1, 0],
  [0, 1],
  [0, -1],
] as const;

/** Returns the cell next to another on one of its sides. */
export function cellBeside(key: string, [dx, dz]: (typeof SIDES)[number]): string {
  const { cellX, cellZ } = cellCoordinates(key);
  return `${cellX + dx},${cellZ + dz}`;
}

export const isOwned = (x: number, z: number) => owned.has(cellOf(x, z));

/** True if a rectangle and half a metre around it lie on the farm's land. Checks only the corners. */
export const rectOwned = (x0: number, x1: number, z0: number, z1: number) =>
  [x0 - 0.5, x1 + 0.5].every((x) => [z0 - 0.5, z1 + 0.5].every((z) => isOwned(x, z)));

/** True if a cell is for sale, isn't owned yet, and borders on the farm. */
export const buyable = (key: string) =>
  (SALE as readonly string[]).includes(key) &&
  !owned.has(key) &&
  SIDES.some((side) => owned.has(cellBeside(key, side)));

/** Level and price of the next piece of land. */
const landTier = () =>
  LAND_TIERS[Math.min(LAND_TIERS.length - 1, Math.max(0, owned.size - 1))] as {
    level: number;
    price: number;
  };
export const landPrice = () => landTier().price;
export const landLvl = () => landTier().level;
export const landLocked = () => playerLevel() < landLvl();

/** Second line of the text at a sale sign. */
export const landSignSub = () =>
  landLocked()
    ? `Libera no nível ${landLvl()} · ${fmtN(landPrice())} moedas`
    : `${fmtN(landPrice())} moedas · clique para comprar`;
