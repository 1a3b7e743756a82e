import type { Object3D } from 'three';
import * as v from 'valibot';
import { hook } from '../../engine/core/hook';
import { nearest } from '../../engine/core/maths';
import { finiteNumber, strictList } from '../../engine/core/outside';
import { SAVED_SECTIONS, section } from '../../engine/core/section';
import { set } from '../../engine/core/set';
import type { Rect } from '../../engine/world/land';
import { ITEMS, itemCountText } from '../../farm/items';
import { distanceToPlayer } from '../../farm/player';
import { AREAS, type AreaDef, inRect, mineFundo, toInnerWorld } from '../inner/areas';

/** A kind of ore vein. */
export interface OreDef {
  name: string;
  /** colour of the ore */
  vein: number;
  /** blows that it takes with the simplest pickaxe on the first level */
  hp: number;
  /** number of items that a broken vein gives */
  n: number;
  xp: number;
  /** seconds until a broken vein is back, on the first level */
  respawn: number;
}

/** Kinds of veins by the item that they give. Other modules add theirs. */
export const ORE: Record<string, OreDef> = {
  pedra: { name: 'Pedra', vein: 0xc9c4b8, hp: 6, n: 3, xp: 2, respawn: 150 },
  cobre: { name: 'Minério de cobre', vein: 0x3fb59a, hp: 6, n: 2, xp: 4, respawn: 200 },
  ferro: { name: 'Minério de ferro', vein: 0xb5652e, hp: 8, n: 2, xp: 5, respawn: 220 },
  ouro: { name: 'Pepita de ouro', vein: 0xf2c230, hp: 10, n: 1, xp: 10, respawn: 360 },
  diamante: { name: 'Diamante', vein: 0x8fe9ff, hp: 12, n: 1, xp: 18, respawn: 480 },
};

/** Adds the item of a vein with its price. `short` is its name in lists of costs. */
export const registerOreItem = (k: string, sell: number, use: string, short?: string): void => {
  const name = ORE[k]?.name ?? k;
  ITEMS[k] = {
    name,
    short: short ?? name,
    sell,
    cat: 'materiais',
    use,
    sold: true,
    load: 'minerio',
  };
};
registerOreItem('cobre', 15, 'Reforça a cerca e os portões; também vende', 'Cobre');
registerOreItem('ferro', 25, 'Ferramentas de ferro, luminária, muro reforçado e obras', 'Ferro');
registerOreItem('ouro', 90, 'Ferramentas de ouro no mercado, ou vende bem', 'Ouro');
registerOreItem('diamante', 320, 'A pedra mais rara da mina, só lá no fundo: vende muito bem');

/** A vein of ore. Saved games and multiplayer rooms refer to it by its index in `ores`. */
export interface Ore {
  kind: string;
  x: number;
  z: number;
  /** number of its place */
  a: number;
  stage: 'ore' | 'gone';
  /** seconds since it was broken */
  timer: number;
  /** seconds for which it still trembles after a blow */
  shake: number;
  hp: number;
  max: number;
  /** its model, once the place is built */
  g?: Object3D;
}

export const ores: Ore[] = [];

/** Kinds of veins by their letters in `AreaDef.rings`. */
const ORE_BY_LETTER: Record<string, string> = {
  p: 'pedra',
  c: 'cobre',
  f: 'ferro',
  o: 'ouro',
  d: 'diamante',
};

/** Distance between veins and walls, in metres. */
const WALL_DISTANCE = 1.4;
/** Minimum distance between veins and passages, in metres. */
const PASSAGE_DISTANCE = 1.7;

/**
 * Returns the point `d` metres along the edge of a rectangle that is smaller by `i` metres on each side. The way begins
 * at the north-west corner and goes east.
 */
export function perim({ x0, x1, z0, z1 }: Rect, i: number, d: number) {
  const w = x1 - x0 - 2 * i;
  const h = z1 - z0 - 2 * i;
  const perimeter = 2 * (w + h);
  const at = ((d % perimeter) + perimeter) % perimeter;
  if (at < w) return { x: x0 + i + at, z: z0 + i };
  if (at < w + h) return { x: x1 - i, z: z0 + i + at - w };
  if (at < 2 * w + h) return { x: x1 - i - (at - w - h), z: z1 - i };
  return { x: x0 + i, z: z1 - i - (at - 2 * w - h) };
}

function* veinsOf(def: AreaDef): Generator<readonly [kind: string, x: number, z: number]> {
  yield* def.ores ?? [];
  for (const [at, kinds, step, from = 0] of def.rings ?? []) {
    const room = def.rooms[at];
    if (!room) continue;
    const perimeter = 2 * (room.x1 - room.x0 + room.z1 - room.z0 - 4 * WALL_DISTANCE);
    let n = 0;
    for (let d = from; d < from + perimeter - step / 2; d += step) {
      const { x, z } = perim(room, WALL_DISTANCE, d);
      if (def.rooms.some((other) => other !== room && inRect(x, z, other, PASSAGE_DISTANCE)))
        continue;
      const kind = ORE_BY_LETTER[kinds[n++ % kinds.length] ?? ''] ?? 'pedra';
      yield [kind, Math.round(10 * x) / 10, Math.round(10 * z) / 10];
    }
  }
}

/** Appends the veins of a place to `ores`. */
export function mineOresDe(a: number): void {
  const def = AREAS[a];
  if (!def) return;
  for (const [kind, x, z] of veinsOf(def)) {
    const hp = ORE[kind]?.hp ?? 1;
    const max = Math.max(hp, Math.round(hp * def.mul));
    const at = { kind, a, ...toInnerWorld(a, x, z) };
    ores.push({ ...at, stage: 'ore', timer: 0, shake: 0, hp: max, max });
  }
}

/** Updates the model of a vein: it shrinks with each blow and disappears when it is broken. */
export const setOreVisual = hook((_o: Ore): void => {});

/** Returns the nearest unbroken vein within `r` metres, or null. */
export const oreAt = (x: number, z: number, r: number): Ore | null =>
  nearest(ores, (o) => (o.stage === 'ore' ? Math.hypot(o.x - x, o.z - z) : Infinity), r);

/** Returns what a vein gives, such as "+2 cobres e +1 pedra". */
export const oreGives = (kind: string) =>
  `+${itemCountText(ORE[kind]?.n ?? 1, kind)}${kind === 'pedra' ? '' : ' e +1 pedra'}`;

/** Share by which the respawn time grows with each level down. */
const RESPAWN_PER_LEVEL = 0.35;
/** Minimum distance to the player, in metres, at which a vein may come back. */
const RESPAWN_DISTANCE = 4;

/** Animates trembling veins and brings back broken ones. */
export function updateOres(dt: number): void {
  for (const o of ores) {
    if (o.shake > 0) {
      o.shake = Math.max(0, o.shake - dt);
      setOreVisual(o);
    }
    if (o.stage === 'ore') continue;
    o.timer += dt;
    const respawnTime = (ORE[o.kind]?.respawn ?? 0) * (1 + RESPAWN_PER_LEVEL * mineFundo(o.a));
    if (o.timer > respawnTime && distanceToPlayer(o) > RESPAWN_DISTANCE) restoreVein(o);
  }
}

function restoreVein(o: Ore) {
  set(o, { stage: 'ore', timer: 0, shake: 0, hp: o.max });
  setOreVisual(o);
}

/** Applies a saved list: -1 for an unbroken vein, otherwise the seconds since it was broken. */
function loadOres(list: readonly unknown[]): void {
  ores.forEach((o, i) => {
    const read = v.safeParse(finiteNumber(0), list[i]);
    set(o, { stage: read.success ? 'gone' : 'ore', hp: o.max, shake: 0 });
    o.timer = read.success ? read.output : 0;
    setOreVisual(o);
  });
}

SAVED_SECTIONS.ores = section({
  read: strictList(v.unknown()),
  write: () => ores.map(({ stage, timer }) => (stage === 'ore' ? -1 : Math.round(timer))),
  load: (saved = []) => loadOres(saved),
});
