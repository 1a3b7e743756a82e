import { Vector3 } from 'three';
import { hook } from '../engine/core/hook';
import { clamp } from '../engine/core/maths';
import { whole } from '../engine/core/outside';
import { between } from '../engine/core/random';
import { section } from '../engine/core/section';
import { set } from '../engine/core/set';
import { rayAt } from '../engine/core/stage';
import { buildFarmHouse } from '../engine/models/farm-house';
import { placeHouse } from '../engine/world/build';
import { CROPS, type CropKey } from '../engine/world/crop-kinds';
import { playerLevel, type Rect } from '../engine/world/land';
import { HOUSE, houseSize } from '../engine/world/landmarks';
import { moveHouse, standing } from '../engine/world/moving';
import { spotOf } from '../engine/world/spots';
import { BUILDS } from './catalogue';
import { toast } from './page';
import { inside } from './player';
import { STRUCTURE } from './shared';
import { addPuff } from './smoke';
import { SPOT_KINDS, usoNaMarca } from './use';

export const enterHouse = hook((): void => {});

/** The house has a new level: its room and its renovation follow. */
export const houseChanged = hook((): void => {});

/** Something cooks on the stove. */
export const stoveOn = hook((): boolean => false);

export interface HouseLevelDef {
  name: string;
  /** the player's level from which the house can be rebuilt to this one */
  req?: number;
  /** metres, the door looking south */
  w: number;
  d: number;
  /** portions on the stove at once, and how many times as fast it cooks */
  cook: number;
  cookSpd: number;
  /** how many times as fast watered crops grow */
  grow: number;
  /** seconds from a filled trough to the products */
  feedT: number;
  /** of rebuilding to this level; prices change after loading */
  cost?: Record<string, number>;
  coins?: number;
  /** seconds that the builders need to build it, once the materials are there */
  work?: number;
  /** half the width and half the depth of the room inside */
  room: readonly [hw: number, hd: number];
}

const FIRST: HouseLevelDef = {
  name: 'Casinha',
  w: 3.6,
  d: 3.2,
  cook: 2,
  cookSpd: 1,
  grow: 0.8,
  feedT: 300,
  room: [4.2, 3],
};

/** The house at each level; index 0 holds nothing. */
export const HOUSE_LVLS: readonly (HouseLevelDef | null)[] = [
  null,
  FIRST,
  {
    name: 'Casa',
    req: 8,
    w: 5.4,
    d: 4.4,
    cook: 4,
    cookSpd: 1.15,
    grow: 1,
    feedT: 240,
    cost: { madeira: 120, pedra: 60 },
    coins: 600,
    work: 90,
    room: [5, 3.5],
  },
  {
    name: 'Casa grande',
    req: 16,
    w: 6.6,
    d: 5.2,
    cook: 6,
    cookSpd: 1.3,
    grow: 1.15,
    feedT: 180,
    cost: { madeira: 250, pedra: 150 },
    coins: 2000,
    work: 150,
    room: [6.2, 4.2],
  },
  {
    name: 'Casarão',
    req: 30,
    w: 7.6,
    d: 6,
    cook: 10,
    cookSpd: 1.5,
    grow: 1.3,
    feedT: 120,
    cost: { madeira: 450, pedra: 300, ferro: 15 },
    coins: 6000,
    work: 240,
    room: [7.3, 4.8],
  },
];

export const HOUSE_MAX = HOUSE_LVLS.length - 1;

/** Changed only by `setHouseLevel`. */
export const house = { lvl: 1 };

export const levelDef = (lvl: number) => HOUSE_LVLS[lvl] ?? FIRST;

/** The present level. Read at each use, so that a new level also speeds up what already runs. */
export const houseL = () => levelDef(house.lvl);

/** The ground that the house takes at a level. */
export function houseRect({ w, d }: HouseLevelDef): Rect {
  const { x, z, rot } = HOUSE;
  const [hx, hz] = rot % 2 ? [d / 2, w / 2] : [w / 2, d / 2];
  return { x0: x - hx, x1: x + hx, z0: z - hz, z1: z + hz };
}

/** The level to which the house can be rebuilt next; none at the highest. */
export const nextHouse = () => HOUSE_LVLS[house.lvl + 1] ?? null;

/** The player may rebuild the house to that level. */
export const lvlOk = ({ req = 1 }: HouseLevelDef) => playerLevel() >= req;

/** Seconds of one portion of a recipe. */
export const cookTime = (recipe: { time: number }) =>
  Math.max(1, Math.round(recipe.time / houseL().cookSpd));

/** Seconds in which a watered crop ripens, as the player is told. */
export const growTime = (k: CropKey, lvl = house.lvl) =>
  Math.round(CROPS[k].grow / levelDef(lvl).grow);

// --- the level and what follows it ---

/** Gives the house a level, 1 to 4, with model, size and names. */
export function setHouseLevel(level: number): void {
  house.lvl = clamp(Math.trunc(level) || 1, 1, HOUSE_MAX);
  const { name, w, d } = houseL();
  set(BUILDS.casa, { name, w, d });
  set(houseSize, { w, d });
  standHouse(name);
  houseChanged();
}

function standHouse(name: string) {
  const door = spotOf('casa');
  const body = spotOf('casainfo');
  if (!door || !body) return; // the world is not built yet
  standing.group.clear();
  standing.group.add(buildFarmHouse(house.lvl));
  moveHouse(HOUSE.x, HOUSE.z, HOUSE.rot);
  standing.group.updateMatrixWorld(true); // pointing must find the new model at once
  door.label = body.label = `${name} · nível ${house.lvl}`;
  body.sub = () => houseBody().sub;
  door.sub = inOrWhere;
  // hands go in by the door, unless the walls want something
  Object.defineProperty(body, 'semPerto', { get: () => !houseBody().wants, configurable: true });
}

placeHouse.answer(() => setHouseLevel(house.lvl));

/** The place beside the bed, in the room of the present size. */
export function bedside(): { x: number; z: number } {
  const [hw, hd] = houseL().room;
  return { x: 2.7 - hw, z: 2.1 - hd };
}

// --- its door ---

/** Using the door. */
export function casaEntra(): void {
  if (usoNaMarca('casa')) enterHouse();
  else toast('Para entrar, fique na marca em frente à porta.');
}

const inOrWhere = () =>
  usoNaMarca('casa') ? 'Entrar em casa' : 'Entrar: fique na marca em frente à porta e clique';

/** What the walls of the house are for now: a way in, or a place that wants materials. */
export const houseBody = hook(() => ({
  sub: inOrWhere(),
  verb: 'Entrar',
  use: casaEntra,
  /** the farmer has something for them */
  wants: false,
}));

const offMark = () => !usoNaMarca('casa');
SPOT_KINDS.casa = { use: casaEntra, verb: 'Entrar', offMark };
SPOT_KINDS.casainfo = {
  offMark: () => houseBody().verb === 'Entrar' && offMark(),
  use: () => houseBody().use(),
  get verb() {
    return houseBody().verb;
  },
};

/** What of the house is seen at a window pixel. */
export function houseUnderMouse(mx: number, my: number): 'porta' | 'casa' | null {
  const { group } = standing;
  if (inside.indoors || !group.visible) return null;
  const [first] = rayAt(mx, my).intersectObject(group);
  if (!first) return null;
  return first.object.userData.door ? 'porta' : 'casa';
}

// --- its chimney ---

/** Seconds to the next puff. */
let puffIn = 0;
const outlet = new Vector3();

/** Smoke rises while something cooks. */
export function houseSmoke(dt: number): void {
  const { group } = standing;
  const smoke = group.children[0]?.userData.chimney as [number, number, number] | undefined;
  if (!smoke || !group.visible || !stoveOn()) return;
  puffIn -= dt;
  if (puffIn > 0) return;
  puffIn = between(0.3, 0.45);
  const { x, y, z } = group.localToWorld(outlet.set(...smoke));
  addPuff(x + between(-0.05, 0.05), y, z + between(-0.05, 0.05), 1.15);
}

export const houseLvlSection = section({
  read: whole(1, HOUSE_MAX),
  write: () => house.lvl,
  load: (saved, { raw }) => {
    // farms from before the house had levels keep the house they had
    const level = saved ?? (raw.day ? 2 : 1);
    // guests load often, and building a house takes long
    if (level !== house.lvl || !standing.group.children.length) setHouseLevel(level);
  },
});
STRUCTURE.house = () => [house.lvl, HOUSE.x, HOUSE.z, HOUSE.rot];
