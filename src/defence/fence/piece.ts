import { clamp } from '../../engine/core/maths';
import type { Way } from '../../engine/world/gates';
import type { Rect } from '../../engine/world/land';
import type { Box } from '../../engine/world/solid';

/** Number of each material, by its key. */
export type Materials = Record<string, number>;

/** One tier of the farm's fence. */
export interface FenceTierDef {
  /** name of a piece of fence, and of a gate */
  name: string;
  gname: string;
  /** hit points of a piece of fence; a gate has more */
  hp: number;
  /** player level required */
  lvl: number;
  /** price of upgrading a piece to this tier */
  sec: Materials;
  coins: number;
  /** the same for a gate; the first tier has the price of a new gate */
  gate: Materials;
  gateCoins: number;
  /** price of repairing a piece with no hit points left */
  repair: Materials;
}

const NO_PRICES = { sec: {}, coins: 0, gate: {}, gateCoins: 0, repair: {} };

/** The tiers by number, starting at 1. */
export const FENCE_TIERS: FenceTierDef[] = [
  { ...NO_PRICES, name: '', gname: '', hp: 0, lvl: 0 },
  {
    name: 'Cerca de madeira',
    gname: 'Portão de madeira',
    hp: 40,
    lvl: 1,
    sec: {},
    coins: 0,
    gate: { madeira: 8 },
    gateCoins: 0,
    repair: { madeira: 2 },
  },
  {
    name: 'Cerca reforçada',
    gname: 'Portão reforçado',
    hp: 100,
    lvl: 6,
    sec: { madeira: 3, cobre: 1 },
    coins: 10,
    gate: { madeira: 12, cobre: 2 },
    gateCoins: 25,
    repair: { madeira: 3 },
  },
  {
    name: 'Muro de pedra',
    gname: 'Portão de ferro',
    hp: 220,
    lvl: 10,
    sec: { pedra: 5 },
    coins: 25,
    gate: { pedra: 8, ferro: 1 },
    gateCoins: 60,
    repair: { pedra: 3 },
  },
  {
    name: 'Muro reforçado',
    gname: 'Portão de lanças',
    hp: 450,
    lvl: 14,
    sec: { pedra: 5, ferro: 1 },
    coins: 60,
    gate: { pedra: 10, ferro: 3 },
    gateCoins: 150,
    repair: { pedra: 4 },
  },
];
export const FENCE_TOP = FENCE_TIERS.length - 1;

export const fenceTier = (tier: number) => FENCE_TIERS[tier] as FenceTierDef;

/** Approximate length of a piece of fence, and width of a gate, in metres. */
export const FENCE_SEC = 2.7;
export const GATE_WIDTH = 2.6;
/** Factor by which a gate has more hit points than a piece of fence. */
const GATE_MUL = 1.25;
/** Hit points of a piece of a pen's fence. */
export const PEN_HP = 24;

/**
 * A piece of the farm's fence, an opening in it, or a piece of a pen's fence. `x` and `z` are its middle. Saved games
 * know it by its `id`, which holds its place, or for a pen the building's id and an index.
 */
export interface FencePiece extends Way {
  kind: 'side' | 'gate' | 'pen';
  /** first letter of its kind, followed by its key */
  id: string;
  key: string;
  /** both ends */
  ax: number;
  az: number;
  bx: number;
  bz: number;
  /** true if it runs along x */
  alongX: boolean;
  /** which end borders on an opening: -1 the first, 1 the second, 0 none */
  door: -1 | 0 | 1;
  /** for an opening: the pieces next to it; for a piece: the openings next to it */
  beside: FencePiece[];
  tier: number;
  /** false only for an opening without a gate */
  built: boolean;
  hp: number;
  max: number;
  /** true if no hit points are left; anybody can pass then */
  broken: boolean;
  obs: Box;
  /** how far the gate is open, from 0 to 1 */
  open: number;
  /** `game.time` of the last blow, and the seconds for which the piece still shakes */
  hurtAt: number;
  shakeT: number;
}

/** Returns the key of a place: its coordinates in decimetres. */
export const fenceKey = (x: number, z: number) =>
  `${Math.round(x * 10) + 0},${Math.round(z * 10) + 0}`;

/** Returns the rectangle around two points, with a margin of `pad` metres. */
export const boxAround = (ax: number, az: number, bx: number, bz: number, pad: number): Box => ({
  rect: true,
  x0: Math.min(ax, bx) - pad,
  x1: Math.max(ax, bx) + pad,
  z0: Math.min(az, bz) - pad,
  z1: Math.max(az, bz) + pad,
});

/** Returns a new undamaged piece of the first tier. */
export function newPiece(
  kind: FencePiece['kind'],
  key: string,
  [ax, az, bx, bz]: readonly [number, number, number, number],
  [nx, nz]: readonly [number, number],
  obs: Box,
): FencePiece {
  const piece: FencePiece = {
    kind,
    key,
    id: `${kind[0]}${key}`,
    x: (ax + bx) / 2,
    z: (az + bz) / 2,
    ax,
    az,
    bx,
    bz,
    nx,
    nz,
    alongX: nx === 0,
    door: 0,
    beside: [],
    obs,
    tier: 1,
    built: kind !== 'gate',
    hp: 0,
    max: 0,
    broken: false,
    open: 0,
    hurtAt: -99,
    shakeT: 0,
  };
  piece.max = pieceMax(piece);
  piece.hp = piece.max;
  return piece;
}

/** Returns the maximum hit points of a piece of that tier. */
export function pieceMax({ kind }: Pick<FencePiece, 'kind'>, tier = 1): number {
  if (kind === 'pen') return PEN_HP;
  return Math.round(fenceTier(tier).hp * (kind === 'gate' ? GATE_MUL : 1));
}

export function pieceName({ kind, tier }: FencePiece): string {
  if (kind === 'pen') return 'Cerca do cercado';
  return kind === 'gate' ? fenceTier(tier).gname : fenceTier(tier).name;
}

/** True if the piece is built of stone. */
export const stoneTier = ({ tier }: FencePiece) => tier >= 3;

/** True if the piece has lost hit points or is broken. */
export const isDamaged = ({ built, hp, max }: FencePiece) => built && hp < max;

/** Returns the remaining hit points in percent, as an integer: 100 only if undamaged, 0 only if broken. */
export function hpPct({ hp, max }: FencePiece): number {
  if (!hp || hp >= max) return hp ? 100 : 0;
  return clamp(Math.round((100 * hp) / max), 1, 99);
}

/** True if nobody can pass. A gate blocks only while its leaves are mostly closed. */
export const isBlocking = ({ built, broken, open }: FencePiece) => built && !broken && open < 0.6;

/** Returns the distance in metres from a point to a rectangle. */
export const distanceToBox = (x: number, z: number, { x0, x1, z0, z1 }: Rect) =>
  Math.hypot(Math.max(x0 - x, 0, x - x1), Math.max(z0 - z, 0, z - z1));
