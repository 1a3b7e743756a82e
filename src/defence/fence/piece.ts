import { clamp } from '../../engine/core/maths';
import type { Way } from '../../engine/world/gates';
import type { Rect } from '../../engine/world/land';
import type { Box } from '../../engine/world/solid';

/** Materials by their keys, and how many of each. */
export type Materials = Record<string, number>;

/** One strength of the farm's fence. */
export interface FenceTierDef {
  /** of a piece of fence, and of a gate */
  name: string;
  gname: string;
  /** of a piece of fence; a gate has more */
  hp: number;
  /** the player's level that it takes */
  lvl: number;
  /** what raising a piece to it costs */
  sec: Materials;
  coins: number;
  /** the same for a gate; the first row is the price of a new one */
  gate: Materials;
  gateCoins: number;
  /** for mending a piece that has nothing left */
  repair: Materials;
}

const NONE = { sec: {}, coins: 0, gate: {}, gateCoins: 0, repair: {} };

/** The strengths by their number, from 1 on. */
export const FENCE_TIERS: FenceTierDef[] = [
  { ...NONE, name: '', gname: '', hp: 0, lvl: 0 },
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

export const tierOf = (tier: number) => FENCE_TIERS[tier] as FenceTierDef;

/** Length that a piece of fence comes close to, and width of a gate, in metres. */
export const FENCE_SEC = 2.7;
export const GATE_W = 2.6;
const GATE_MUL = 1.25;
/** What every piece of a pen's fence can take. */
export const PEN_HP = 24;

/**
 * One piece of the farm's fence, one opening in it, or one piece of a pen's fence; x and z are its
 * middle. Its place is its name in saved games. Rooms that do more with it add their fields.
 */
export interface FencePiece extends Way {
  kind: 'side' | 'gate' | 'pen';
  /** a letter for its kind, and the key of its place */
  id: string;
  key: string;
  /** its two ends */
  ax: number;
  az: number;
  bx: number;
  bz: number;
  /** runs along x */
  alongX: boolean;
  /** which of its ends borders on an opening: -1 the first, 1 the second */
  door: -1 | 0 | 1;
  /** what stands beside a gate, and the gate beside such a piece */
  beside: FencePiece[];
  tier: number;
  /** false only for an opening without a gate */
  built: boolean;
  hp: number;
  max: number;
  /** nothing is left of it: everybody passes */
  broken: boolean;
  obs: Box;
  /** how far a gate's leaves are open, 0 to 1 */
  open: number;
  /** `game.time` of the last blow, and the seconds for which it still shakes */
  hurtAt: number;
  shakeT: number;
}

/** The name of a place: its coordinates in decimetres. */
export const fenceKey = (x: number, z: number) =>
  `${Math.round(x * 10) + 0},${Math.round(z * 10) + 0}`;

/** Everything between two points, and `pad` metres around. */
export const boxOf = (ax: number, az: number, bx: number, bz: number, pad: number): Box => ({
  rect: true,
  x0: Math.min(ax, bx) - pad,
  x1: Math.max(ax, bx) + pad,
  z0: Math.min(az, bz) - pad,
  z1: Math.max(az, bz) + pad,
});

/** A whole piece of the first strength. */
export function newPiece(
  kind: FencePiece['kind'],
  key: string,
  [ax, az, bx, bz]: readonly [number, number, number, number],
  [nx, nz]: readonly [number, number],
  obs: Box,
): FencePiece {
  const p: FencePiece = {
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
  p.max = pieceMax(p);
  p.hp = p.max;
  return p;
}

/** What a piece of that strength can take. */
export function pieceMax({ kind }: Pick<FencePiece, 'kind'>, tier = 1): number {
  if (kind === 'pen') return PEN_HP;
  return Math.round(tierOf(tier).hp * (kind === 'gate' ? GATE_MUL : 1));
}

export function pieceName({ kind, tier }: FencePiece): string {
  if (kind === 'pen') return 'Cerca do cercado';
  return kind === 'gate' ? tierOf(tier).gname : tierOf(tier).name;
}

/** Built of stone. */
export const stoneTier = ({ tier }: FencePiece) => tier >= 3;

/** It stands, but it has suffered; or nothing is left of it. */
export const damaged = ({ built, hp, max }: FencePiece) => built && hp < max;

/** What is left of it, in whole percent: 100 only of a whole one, 0 only of a broken one. */
export function hpPct({ hp, max }: FencePiece): number {
  if (!hp || hp >= max) return hp ? 100 : 0;
  return clamp(Math.round((100 * hp) / max), 1, 99);
}

/** It stands in the way: a gate only while its leaves are mostly shut. */
export const blocks = ({ built, broken, open }: FencePiece) => built && !broken && open < 0.6;

/** Metres from a point to a rectangle. */
export const toBox = (x: number, z: number, { x0, x1, z0, z1 }: Rect) =>
  Math.hypot(Math.max(x0 - x, 0, x - x1), Math.max(z0 - z, 0, z - z1));
