import { Plane, Vector3 } from 'three';
import { hook } from '../../engine/core/hook';
import { nearest } from '../../engine/core/maths';
import type { Pos } from '../../engine/core/points';
import { rayAt } from '../../engine/core/stage';
import { articleOf, plural } from '../../engine/core/texts';
import { CROPS, seedOf } from '../../engine/world/crop-kinds';
import { isOwned, type Rect } from '../../engine/world/land';
import { TILE } from '../../engine/world/landmarks';
import { type Rock, rockAt, rockRadius } from '../../engine/world/rocks';
import { type Body, type Spot, spotOf, spots } from '../../engine/world/spots';
import { type Tree, treeAt, treeRadius } from '../../engine/world/trees';
import {
  getTile,
  isPlotLimitReached,
  isRipe,
  type Tile,
  tileIJ,
  tileKey,
  tillBlock,
} from '../../farm/beds';
import { paths } from '../../farm/buildings';
import { seen, type TileLook, whyNotUse } from '../../farm/field-work';
import { houseUnderMouse } from '../../farm/house';
import { keyOf, tutorialOn } from '../../farm/page';
import { distanceInScene, distanceToPlayer, player } from '../../farm/player';
import { distanceToMark, isOnMark, spotKind } from '../../farm/use';
import { crownUnderMouse, rockUnderMouse, treeUnderMouse } from '../../farm/woods';
import { stoneYield, woodYield } from '../../farm/woodwork';
import { isTileTool } from '../hotbar';

/** Extra fields of each kind of target. Modules in upper layers add their kinds. */
export interface TargetKinds {
  spot: { id: string };
  tree: { tr: Tree };
  rock: { rk: Rock };
  /** what grew on the square when it was aimed at */
  tile: { i: number; j: number; s: TileLook };
  ground: object;
}

interface Aimed {
  /** the point that the player must reach and turns to */
  x: number;
  z: number;
  /** radius of the ring around it */
  r?: number;
  /** metres around that point that count as reached, such as a trunk's radius */
  pad?: number;
  /** if set, the distance is measured to its edge, and no ring is shown */
  rect?: Rect | undefined;
  /** the hint's two lines */
  label?: string;
  sub?: string;
}

/** What a click, a tap or the Use action aims at. */
export type Target<K extends keyof TargetKinds = keyof TargetKinds> = {
  [Kind in K]: { kind: Kind } & Aimed & TargetKinds[Kind];
}[K];

/** Pointer position in window pixels. */
export interface Pixel {
  x: number;
  y: number;
}

type Finder = (pt: Pos, pointer?: Pixel) => Target | null;

/** True if a square without a plant can be a target: the held item must work on squares. */
export const isBareTileTarget = hook((_tile?: Tile): boolean => isTileTool(player.tool));

/** Order in which the kinds are searched where things overlap. */
const SEARCH_ORDER = [
  'inside',
  'haunt',
  'fire',
  'worker',
  'animal',
  'house',
  'spot',
  'fence',
  'deer',
  'tree',
  'rock',
  'building',
  'tile',
] as const;

/** Functions that find each kind of thing at a point. Modules in upper layers add theirs. */
export const FINDERS: Partial<Record<(typeof SEARCH_ORDER)[number], Finder>> = {
  house: (_pt, pointer) => {
    const part = pointer && houseUnderMouse(pointer.x, pointer.y);
    return part ? houseTarget(part) : null;
  },
  spot: (pt, pointer) => {
    // on a tilled square beside the well, the square is the target unless the pointer is on the well itself
    const { i, j } = tileIJ(pt.x, pt.z);
    const around = getTile(i, j)?.soil ? ({ id }: Spot) => !spotKind(id).kind?.body : () => true;
    const spot =
      spots.find((s) => around(s) && isOnSpot(s, pt)) ?? (pointer && spotUnder(pointer, spots));
    // with the axe in hand, a tree in front of a sign is the target
    const tr = spot && pointer && player.tool === 'machado' && treeUnder(pointer);
    const hidden = tr && spot.z < tr.z && !isOnSpot(spot, pt);
    return spot && !hidden ? spotTarget(spot) : null;
  },
  tree: (pt, pointer) => {
    const tr = pointer ? treeUnder(pointer) : treeAt(pt.x, pt.z, 1.1);
    return tr && treeTarget(tr);
  },
  rock: (pt, pointer) => {
    const rk = pointer ? rockUnderMouse(pointer.x, pointer.y) : rockAt(pt.x, pt.z, 1.1);
    return rk && rockTarget(rk);
  },
  tile: (pt) => {
    const { i, j } = tileIJ(pt.x, pt.z);
    const tile = getTile(i, j);
    if (!tile?.crop && !isBareTileTarget(tile)) return null;
    const [label, sub] = tileInfo(tile, i, j);
    return { kind: 'tile', i, j, s: seen(tile), x: i * TILE, z: j * TILE, label, sub };
  },
};

/**
 * Returns what lies at a point of the ground, or the bare ground. With the pointer's pixels, tall things are found
 * where they are seen; without them, by distance.
 */
export const findTarget = hook((pt: Pos, mx?: number, my?: number): Target => {
  const pointer = mx === undefined || my === undefined ? undefined : { x: mx, y: my };
  for (const place of SEARCH_ORDER) {
    const found = FINDERS[place]?.(pt, pointer);
    if (found) return found;
  }
  return { kind: 'ground', x: pt.x, z: pt.z };
});

/** Returns the tree under the pointer. With the axe in hand, its crown counts, too. */
const treeUnder = ({ x, y }: Pixel) =>
  treeUnderMouse(x, y) ?? (player.tool === 'machado' ? crownUnderMouse(x, y) : null);

function isOnSpot(s: Spot, { x, z }: Pos): boolean {
  const { rect } = s;
  if (!rect) return Math.hypot(s.x - x, s.z - z) < s.r;
  return x > rect.x0 && x < rect.x1 && z > rect.z0 && z < rect.z1;
}

const NO_BODY: Body = [0, 0];

/** Returns the thing nearest to the camera whose body is under a window pixel. */
export function bodyUnder<T extends Pos>(
  { x, y }: Pixel,
  things: readonly T[],
  bodyOf: (thing: T) => Body | undefined,
): T | null {
  const { origin: o, direction: d } = rayAt(x, y).ray;
  const flat = d.x * d.x + d.z * d.z;
  return nearest(things, (thing) => {
    const [r, tall, { x, z } = thing] = bodyOf(thing) ?? NO_BODY;
    if (!r || !flat) return Infinity;
    const t = ((x - o.x) * d.x + (z - o.z) * d.z) / flat;
    const height = o.y + t * d.y;
    const hit = height > 0 && height < tall && Math.hypot(o.x + t * d.x - x, o.z + t * d.z - z) < r;
    return hit && t > 0 ? t : Infinity;
  });
}

/** Returns the spot whose body is under a window pixel. */
export const spotUnder = (pointer: Pixel, among: readonly Spot[]): Spot | null =>
  bodyUnder(pointer, among, ({ id, body }) => body ?? spotKind(id).kind?.body);

export function spotTarget({ id, x, z, r, rect, label, sub }: Spot): Target {
  const below = typeof sub === 'function' ? sub() : sub;
  return { kind: 'spot', id, x, z, r: Math.min(r, 1.4), rect, label, sub: below };
}

/** Returns the target for the part of the house under the pointer. */
export function houseTarget(part: 'porta' | 'casa'): Target | null {
  const spot = spotOf(part === 'porta' ? 'casa' : 'casainfo');
  return spot ? spotTarget(spot) : null;
}

export function treeTarget(tr: Tree): Target {
  const { x, z, pine, stage } = tr;
  const at = {
    kind: 'tree',
    tr,
    x,
    z,
    r: stage === 'tree' ? 0.9 : 0.6,
    pad: treeRadius(tr),
  } as const;
  if (stage === 'stump') {
    const after = isOwned(x, z)
      ? 'aqui dentro não nasce de novo'
      : 'brota de novo, mesmo arrancado';
    return { ...at, label: 'Toco', sub: `Machado: arrancar (+1 madeira) · ${after}` };
  }
  if (stage === 'sapling') {
    return { ...at, label: 'Muda de árvore', sub: 'Crescendo. Volta a ser árvore com o tempo' };
  }
  const blows = plural(tr.hp, 'golpe', 'golpes');
  const label = pine ? 'Pinheiro' : 'Árvore';
  return { ...at, label, sub: `Machado: ${blows} · ${woodYield(tr)} de madeira` };
}

export function rockTarget(rk: Rock): Target {
  const { x, z, s, hp } = rk;
  const sub = `Picareta: ${plural(hp, 'golpe', 'golpes')} · ${stoneYield(rk)} de pedra`;
  return { kind: 'rock', rk, x, z, r: 0.9 * s, pad: rockRadius(rk), label: 'Pedra', sub };
}

/** Returns the hint's two lines for a square of the crop grid. */
export function tileInfo(tile: Tile | undefined, i: number, j: number): [string, string] {
  if (paths.has(tileKey(i, j))) return ['Caminho de pedra', 'Você anda mais rápido aqui'];
  if (tile?.crop) {
    const { name, grow } = CROPS[tile.crop.type];
    const end = articleOf(name);
    if (isRipe(tile)) {
      const twice = tile.fert ? ` (adubad${end}: rende 2)` : '';
      return [`${name} pront${end}`, `Clique para colher${twice}`];
    }
    const grown = Math.floor((100 * tile.crop.g) / grow);
    const sub = tile.wet ? `Regad${end} hoje, crescendo` : `Sec${end}: precisa de água`;
    return [`${name} · ${grown}%${tile.fert ? ` · adubad${end}` : ''}`, sub];
  }
  const inTutorial = tutorialOn(); // the tutorial's card says which tool to use
  if (tile?.soil) {
    const label = `Canteiro arado${tile.fert ? ' · adubado' : ''}`;
    const whyNot = whyNotUse(player.tool, i, j);
    if (player.tool === 'adubo') {
      const does = whyNot ?? 'Clique para adubar: cresce mais rápido e rende o dobro';
      return [label, tile.fert ? 'Já adubado' : does];
    }
    const take = inTutorial ? '' : 'Pegue uma semente na barra e clique aqui';
    const sow = seedOf(player.tool) ? (whyNot ?? 'Clique para plantar') : take;
    return [label, `${tile.wet ? 'Regado. ' : ''}${sow}`];
  }
  const till =
    inTutorial && player.tool !== 'enxada' ? '' : `Use a enxada${keyOf('enxada')} para arar`;
  const use = isPlotLimitReached() ? 'Sem espaço de canteiro' : till;
  return ['Terra', tillBlock(i, j) ?? use];
}

/** True if a spot is used from a mark on the ground and the player doesn't stand on it. */
export function isOffMark(tg: Target): boolean {
  const { kind, ref } = spotKind(tg.kind === 'spot' ? tg.id : '');
  return kind?.offMark?.(ref) ?? false;
}

// --- how far things are ---

/** Returns the distance from a point to a rectangle; 0 inside it. */
export const distToRect = ({ x, z }: Pos, { x0, x1, z0, z1 }: Rect) =>
  Math.hypot(Math.max(x0 - x, 0, x - x1), Math.max(z0 - z, 0, z - z1));

/**
 * Returns the distance in metres from the player to a target, less what counts as reached. It is in reach up to
 * `CLICK_REACH`.
 */
export function distTo(tg: Target): number {
  const mark = tg.kind === 'spot' && spotOf(tg.id)?.u;
  if (mark && isOnMark(mark)) return 0;
  return tg.rect ? distToRect(player.pos, tg.rect) : distanceInScene(tg) - (tg.pad ?? 0);
}

/** Distance, as `spotDist` measures it, below which a spot can be used. */
export const USE_DIST = 2.3;

/** Returns a spot's distance from the player for the Use action. */
export function spotDist(s: Spot): number {
  if (s.semPerto) return 99;
  if (s.u) return distanceToMark(s.u) + USE_DIST; // in reach on its mark, and nowhere else
  return s.rect ? distToRect(player.pos, s.rect) : distanceToPlayer(s) - s.r + 1;
}

// --- the ground under the pointer ---

const ground = new Plane(new Vector3(0, 1, 0));

/** Returns the point of the ground under a window pixel, or null above the horizon. */
export const groundPoint = (x: number, y: number): Vector3 | null =>
  rayAt(x, y).ray.intersectPlane(ground, new Vector3());
