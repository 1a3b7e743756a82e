import type { Object3D } from 'three';
import * as v from 'valibot';
import { hook } from '../../engine/core/hook';
import { nearest } from '../../engine/core/maths';
import { finiteNumber, strictList } from '../../engine/core/schemas';
import { SAVED_SECTIONS, section } from '../../engine/core/section';
import { setFields } from '../../engine/core/set';
import { containsPoint, type Rect } from '../../engine/world/land';
import { ITEMS, itemCountText } from '../../farm/items';
import { distanceToPlayer } from '../../farm/player';
import { AREAS, type AreaDef, areaToWorld, mineFundo } from '../inner/areas';

/** A kind of ore vein. */
export interface OreDef {
  name: string;
  /** colour of the ore */
  colour: number;
  /** number of blows that break the vein on the first level, with the simplest pickaxe */
  hp: number;
  /** number of items that a broken vein gives */
  itemCount: number;
  xp: number;
  /** seconds until a broken vein is back, on the first level */
  respawnTime: number;
}

/** Kinds of veins by the item that they give. Other modules add theirs. */
export const ORE: Record<string, OreDef> = {
  pedra: { name: 'Pedra', colour: 0xc9c4b8, hp: 6, itemCount: 3, xp: 2, respawnTime: 150 },
  cobre: {
    name: 'Minério de cobre',
    colour: 0x3fb59a,
    hp: 6,
    itemCount: 2,
    xp: 4,
    respawnTime: 200,
  },
  ferro: {
    name: 'Minério de ferro',
    colour: 0xb5652e,
    hp: 8,
    itemCount: 2,
    xp: 5,
    respawnTime: 220,
  },
  ouro: {
    name: 'Pepita de ouro',
    colour: 0xf2c230,
    hp: 10,
    itemCount: 1,
    xp: 10,
    respawnTime: 360,
  },
  diamante: { name: 'Diamante', colour: 0x8fe9ff, hp: 12, itemCount: 1, xp: 18, respawnTime: 480 },
};

/** Adds what a kind of vein gives to the game's items (`ITEMS`). `shortName` is shown in lists of costs. */
export const registerOreItem = (
  item: string,
  price: number,
  description: string,
  shortName?: string,
): void => {
  const name = ORE[item]?.name ?? item;
  ITEMS[item] = {
    name,
    shortName: shortName ?? name,
    sell: price,
    backpackTab: 'materiais',
    description,
    isMarketMaterial: true,
    goodsKind: 'minerio',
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
  /** number of the vein's place, see `AREA` */
  areaIndex: number;
  stage: 'ore' | 'gone';
  /** seconds since the vein was broken */
  timer: number;
  /** seconds left for which the vein trembles after a blow */
  shake: number;
  hp: number;
  maxHp: number;
  /** absent until the place is built */
  model?: Object3D;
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
const VEIN_WALL_DISTANCE = 1.4;
/** Minimum distance between veins and passages, in metres. */
const MIN_PASSAGE_DISTANCE = 1.7;

/**
 * Returns a point on the edge of a rectangle that is smaller by `inset` metres on each side. `distance` is measured
 * along the edge, clockwise from the north-west corner.
 */
export function perim({ x0, x1, z0, z1 }: Rect, inset: number, distance: number) {
  const width = x1 - x0 - 2 * inset;
  const depth = z1 - z0 - 2 * inset;
  const perimeter = 2 * (width + depth);
  const offset = ((distance % perimeter) + perimeter) % perimeter;
  if (offset < width) return { x: x0 + inset + offset, z: z0 + inset };
  if (offset < width + depth) return { x: x1 - inset, z: z0 + inset + offset - width };
  if (offset < 2 * width + depth)
    return { x: x1 - inset - (offset - width - depth), z: z1 - inset };
  return { x: x0 + inset, z: z1 - inset - (offset - 2 * width - depth) };
}

/** Lists the veins of a place: single ones, then rows along the walls of its rooms. */
function* listVeins(def: AreaDef): Generator<readonly [kind: string, x: number, z: number]> {
  yield* def.ores ?? [];
  for (const [roomIndex, kinds, spacing, start = 0] of def.rings ?? []) {
    const room = def.rooms[roomIndex];
    if (!room) continue;
    const perimeter = 2 * (room.x1 - room.x0 + room.z1 - room.z0 - 4 * VEIN_WALL_DISTANCE);
    let veinCount = 0;
    for (let distance = start; distance < start + perimeter - spacing / 2; distance += spacing) {
      const { x, z } = perim(room, VEIN_WALL_DISTANCE, distance);
      if (
        def.rooms.some(
          (other) => other !== room && containsPoint(other, { x, z }, MIN_PASSAGE_DISTANCE),
        )
      )
        continue;
      const kind = ORE_BY_LETTER[kinds[veinCount++ % kinds.length] ?? ''] ?? 'pedra';
      yield [kind, Math.round(10 * x) / 10, Math.round(10 * z) / 10];
    }
  }
}

/** Appends the veins of a place to `ores`. */
export function mineOresDe(areaIndex: number): void {
  const def = AREAS[areaIndex];
  if (!def) return;
  for (const [kind, x, z] of listVeins(def)) {
    const hp = ORE[kind]?.hp ?? 1;
    const maxHp = Math.max(hp, Math.round(hp * def.oreHardness));
    const vein = { kind, areaIndex, ...areaToWorld(areaIndex, x, z) };
    ores.push({ ...vein, stage: 'ore', timer: 0, shake: 0, hp: maxHp, maxHp });
  }
}

/**
 * Updates the model of a vein: it shrinks with each blow and disappears when the vein is broken. The code is in
 * `vein-models.ts`. Until that module is loaded, there are no models, and this function does nothing.
 */
export const setOreVisual = hook((_vein: Ore): void => {});

/** Returns the nearest unbroken vein within `radius` metres, or null. */
export const oreAt = (x: number, z: number, radius: number): Ore | null =>
  nearest(
    ores,
    (vein) => (vein.stage === 'ore' ? Math.hypot(vein.x - x, vein.z - z) : Infinity),
    radius,
  );

/** Returns what a vein gives, such as "+2 cobres e +1 pedra". */
export const oreGives = (veinKind: string) =>
  `+${itemCountText(ORE[veinKind]?.itemCount ?? 1, veinKind)}${veinKind === 'pedra' ? '' : ' e +1 pedra'}`;

/** Broken veins come back later on deeper levels: each level adds this share of `respawnTime`. */
const RESPAWN_TIME_INCREASE_PER_LEVEL = 0.35;
/** Minimum distance to the player, in metres, at which a vein may come back. */
const MIN_RESPAWN_DISTANCE = 4;

/** Animates trembling veins and brings back broken ones. */
export function updateOres(dt: number): void {
  for (const vein of ores) {
    if (vein.shake > 0) {
      vein.shake = Math.max(0, vein.shake - dt);
      setOreVisual(vein);
    }
    if (vein.stage === 'ore') continue;
    vein.timer += dt;
    const respawnTime =
      (ORE[vein.kind]?.respawnTime ?? 0) *
      (1 + RESPAWN_TIME_INCREASE_PER_LEVEL * mineFundo(vein.areaIndex));
    if (vein.timer > respawnTime && distanceToPlayer(vein) > MIN_RESPAWN_DISTANCE)
      restoreVein(vein);
  }
}

function restoreVein(vein: Ore) {
  setFields(vein, { stage: 'ore', timer: 0, shake: 0, hp: vein.maxHp });
  setOreVisual(vein);
}

/** Applies saved times, one for each vein: -1 if it is unbroken, else the seconds since it was broken. */
function loadOres(savedTimes: readonly unknown[]): void {
  ores.forEach((vein, i) => {
    const parsed = v.safeParse(finiteNumber(0), savedTimes[i]);
    setFields(vein, { stage: parsed.success ? 'gone' : 'ore', hp: vein.maxHp, shake: 0 });
    vein.timer = parsed.success ? parsed.output : 0;
    setOreVisual(vein);
  });
}

SAVED_SECTIONS.ores = section({
  read: strictList(v.unknown()),
  write: () =>
    ores.map(({ stage, timer: timeSinceBroken }) =>
      stage === 'ore' ? -1 : Math.round(timeSinceBroken),
    ),
  load: (saved = []) => loadOres(saved),
});
