import { clamp } from '../../engine/core/maths';
import type { BoxCollider } from '../../engine/world/colliders';
import type { Opening } from '../../engine/world/gates';

/** Number of each material, by its key. */
export type MaterialCounts = Record<string, number>;

/** One tier of the farm's fence. */
export interface FenceTierDef {
  /** name of a piece of fence of this tier */
  name: string;
  /** name of a gate of this tier */
  gateName: string;
  /** hit points of a piece of fence; a gate has more */
  hp: number;
  /** player level required */
  requiredLevel: number;
  /** materials for upgrading a piece to this tier */
  pieceMaterials: MaterialCounts;
  /** coins for upgrading a piece to this tier */
  coins: number;
  /** materials for upgrading a gate to this tier; for the first tier, those for a new gate */
  gate: MaterialCounts;
  /** coins for upgrading a gate to this tier */
  gateCoins: number;
  /** price of repairing a piece with no hit points left */
  repair: MaterialCounts;
}

const NO_PRICES = { pieceMaterials: {}, coins: 0, gate: {}, gateCoins: 0, repair: {} };

/** The fence's tiers by number, from 1 on; index 0 is unused. */
export const FENCE_TIERS: FenceTierDef[] = [
  { ...NO_PRICES, name: '', gateName: '', hp: 0, requiredLevel: 0 },
  {
    name: 'Cerca de madeira',
    gateName: 'Portão de madeira',
    hp: 40,
    requiredLevel: 1,
    pieceMaterials: {},
    coins: 0,
    gate: { madeira: 8 },
    gateCoins: 0,
    repair: { madeira: 2 },
  },
  {
    name: 'Cerca reforçada',
    gateName: 'Portão reforçado',
    hp: 100,
    requiredLevel: 6,
    pieceMaterials: { madeira: 3, cobre: 1 },
    coins: 10,
    gate: { madeira: 12, cobre: 2 },
    gateCoins: 25,
    repair: { madeira: 3 },
  },
  {
    name: 'Muro de pedra',
    gateName: 'Portão de ferro',
    hp: 220,
    requiredLevel: 10,
    pieceMaterials: { pedra: 5 },
    coins: 25,
    gate: { pedra: 8, ferro: 1 },
    gateCoins: 60,
    repair: { pedra: 3 },
  },
  {
    name: 'Muro reforçado',
    gateName: 'Portão de lanças',
    hp: 450,
    requiredLevel: 14,
    pieceMaterials: { pedra: 5, ferro: 1 },
    coins: 60,
    gate: { pedra: 10, ferro: 3 },
    gateCoins: 150,
    repair: { pedra: 4 },
  },
];
/** The fence's highest tier. */
export const FENCE_TOP = FENCE_TIERS.length - 1;
/** Height in metres at which the pointer meets a piece of fence: about half the height of a fence. */
export const FENCE_CLICK_HEIGHT = 0.5;

export const fenceTier = (tier: number) => FENCE_TIERS[tier] as FenceTierDef;

/** Approximate length of a piece of fence, in metres. */
export const FENCE_SEC = 2.7;
/** Width of a gate, in metres. */
export const GATE_WIDTH = 2.6;
/** Factor by which a gate has more hit points than a piece of fence. */
const GATE_MUL = 1.25;
/** Hit points of a piece of a pen's fence. */
export const PEN_HP = 24;

/**
 * A piece of the farm's fence, an opening in that fence, or a piece of a pen's fence. `x` and `z` are its middle. Saved
 * games refer to a piece by its `id`, which contains its position, or for a pen the building's id and an index.
 */
export interface FencePiece extends Opening {
  kind: 'side' | 'gate' | 'pen';
  /** first letter of its kind, followed by its key */
  id: string;
  /** position of its middle as text; for a piece of a pen, the pen's id and an index */
  key: string;
  /** coordinates of its two ends */
  startX: number;
  startZ: number;
  endX: number;
  endZ: number;
  /** true if the piece runs along x */
  isAlongX: boolean;
  /** which end borders on an opening: -1 the first, 1 the second, 0 none */
  endAtOpening: -1 | 0 | 1;
  /** for an opening: the pieces next to it; for a piece: the openings next to it */
  neighbours: FencePiece[];
  tier: number;
  /** false only for an opening without a gate */
  built: boolean;
  hp: number;
  maxHp: number;
  /** true if no hit points are left; anybody can pass then */
  broken: boolean;
  /** its collider */
  obs: BoxCollider;
  /** how far the gate is open, from 0 to 1 */
  open: number;
  /** `game.time` of the last blow */
  lastHitTime: number;
  /** seconds for which the piece still shakes after the blow */
  shakeTime: number;
}

/** Returns the key of a piece or opening: the coordinates of its middle in decimetres. */
export const fenceKey = (x: number, z: number) =>
  `${Math.round(x * 10) + 0},${Math.round(z * 10) + 0}`;

/** Returns the rectangle around two points, with a margin in metres. */
export const boxAround = (
  startX: number,
  startZ: number,
  endX: number,
  endZ: number,
  margin: number,
): BoxCollider => ({
  rect: true,
  x0: Math.min(startX, endX) - margin,
  x1: Math.max(startX, endX) + margin,
  z0: Math.min(startZ, endZ) - margin,
  z1: Math.max(startZ, endZ) + margin,
});

/** Returns a new undamaged piece of the first tier. */
export function newFencePiece(
  kind: FencePiece['kind'],
  key: string,
  [startX, startZ, endX, endZ]: readonly [number, number, number, number],
  [outwardsX, outwardsZ]: readonly [number, number],
  collider: BoxCollider,
): FencePiece {
  const piece: FencePiece = {
    kind,
    key,
    id: `${kind[0]}${key}`,
    x: (startX + endX) / 2,
    z: (startZ + endZ) / 2,
    startX,
    startZ,
    endX,
    endZ,
    outwardsX,
    outwardsZ,
    isAlongX: outwardsX === 0,
    endAtOpening: 0,
    neighbours: [],
    obs: collider,
    tier: 1,
    built: kind !== 'gate',
    hp: 0,
    maxHp: 0,
    broken: false,
    open: 0,
    lastHitTime: -99,
    shakeTime: 0,
  };
  piece.maxHp = pieceMax(piece);
  piece.hp = piece.maxHp;
  return piece;
}

/** Returns the maximum hit points of a piece of fence or a gate of that tier. */
export function pieceMax({ kind }: Pick<FencePiece, 'kind'>, tier = 1): number {
  if (kind === 'pen') return PEN_HP;
  return Math.round(fenceTier(tier).hp * (kind === 'gate' ? GATE_MUL : 1));
}

export function pieceName({ kind, tier }: FencePiece): string {
  if (kind === 'pen') return 'Cerca do cercado';
  return kind === 'gate' ? fenceTier(tier).gateName : fenceTier(tier).name;
}

/** True if a piece of fence is built of stone. */
export const stoneTier = ({ tier }: FencePiece) => tier >= 3;

/** True if the piece has lost hit points or is broken. */
export const isDamaged = ({ built: isBuilt, hp, maxHp }: FencePiece) => isBuilt && hp < maxHp;

/** Returns the remaining hit points in percent, as an integer: 100 only if undamaged, 0 only if broken. */
export function hpPct({ hp, maxHp }: FencePiece): number {
  if (!hp || hp >= maxHp) return hp ? 100 : 0;
  return clamp(Math.round((100 * hp) / maxHp), 1, 99);
}

/** True if nobody can pass. A gate blocks the way until it is 60 % open. */
export const isBlocking = ({ built: isBuilt, broken: isBroken, open: openShare }: FencePiece) =>
  isBuilt && !isBroken && openShare < 0.6;
