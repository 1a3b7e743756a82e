import { Vector3 } from 'three';
import { hook } from '../engine/core/hook';
import { clamp } from '../engine/core/maths';
import { integer } from '../engine/core/outside';
import { randomBetween } from '../engine/core/random';
import { section } from '../engine/core/section';
import { set } from '../engine/core/set';
import { rayAt } from '../engine/core/stage';
import { buildFarmHouse } from '../engine/models/farm-house';
import { placeHouse } from '../engine/world/build';
import { CROPS, type CropKey } from '../engine/world/crop-kinds';
import { playerLevel, type Rect } from '../engine/world/land';
import { HOUSE, houseSize } from '../engine/world/landmarks';
import { farmHouse, moveHouse } from '../engine/world/moving';
import { spotOf } from '../engine/world/spots';
import { BUILDS } from './catalogue';
import { toast } from './page';
import { inside } from './player';
import { STRUCTURE } from './shared';
import { addPuff } from './smoke';
import { SPOT_KINDS, usoNaMarca } from './use';

export const enterHouse = hook((): void => {});

/** Called when the house has a new level, to update its room and its renovation. */
export const houseChanged = hook((): void => {});

/** True if something is cooking on the stove. */
export const isStoveOn = hook((): boolean => false);

export interface HouseLevelDef {
  name: string;
  /** player level required to rebuild the house to this level */
  req?: number;
  /** width and depth in metres; the door faces south */
  w: number;
  d: number;
  /** maximum portions on the stove */
  cook: number;
  /** cooking speed; 1 is normal */
  cookSpd: number;
  /** growth speed of watered crops; 1 is normal */
  grow: number;
  /** seconds from filling a trough to its products */
  feedT: number;
  /** materials to rebuild to this level; other modules change them after loading */
  cost?: Record<string, number>;
  /** price in coins to rebuild to this level */
  coins?: number;
  /** seconds that the builders need after all materials have been delivered */
  work?: number;
  /** half the width and half the depth of the room inside, in metres */
  room: readonly [hw: number, hd: number];
}

const FIRST_LEVEL: HouseLevelDef = {
  name: 'Casinha',
  w: 3.6,
  d: 3.2,
  cook: 2,
  cookSpd: 1,
  grow: 0.8,
  feedT: 300,
  room: [4.2, 3],
};

/** The house's levels. Index 0 is unused. */
export const HOUSE_LVLS: readonly (HouseLevelDef | null)[] = [
  null,
  FIRST_LEVEL,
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

/** The house's current level. Only `setHouseLevel` changes it. */
export const house = { lvl: 1 };

export const levelDef = (lvl: number) => HOUSE_LVLS[lvl] ?? FIRST_LEVEL;

/** Returns the current level's values. Call it at each use, so that a new level takes effect at once. */
export const houseL = () => levelDef(house.lvl);

/** Returns the ground that the house covers at a level. */
export function houseRect({ w, d }: HouseLevelDef): Rect {
  const { x, z, rot } = HOUSE;
  const [hx, hz] = rot % 2 ? [d / 2, w / 2] : [w / 2, d / 2];
  return { x0: x - hx, x1: x + hx, z0: z - hz, z1: z + hz };
}

/** Returns the next level, or null at the highest. */
export const nextHouseLevel = () => HOUSE_LVLS[house.lvl + 1] ?? null;

/** True if the player's level allows rebuilding the house to that level. */
export const lvlOk = ({ req = 1 }: HouseLevelDef) => playerLevel() >= req;

/** Returns how long one portion of a recipe cooks, in seconds. */
export const cookTime = (recipe: { time: number }) =>
  Math.max(1, Math.round(recipe.time / houseL().cookSpd));

/** Returns how long a watered crop takes to ripen, in seconds, as shown to the player. */
export const growTime = (crop: CropKey, lvl = house.lvl) =>
  Math.round(CROPS[crop].grow / levelDef(lvl).grow);

// --- its level ---

/** Sets the house's level, 1 to 4, and updates its model, size and names. */
export function setHouseLevel(level: number): void {
  house.lvl = clamp(Math.trunc(level) || 1, 1, HOUSE_MAX);
  const { name, w, d } = houseL();
  set(BUILDS.casa, { name, w, d });
  set(houseSize, { w, d });
  showHouse(name);
  houseChanged();
}

function showHouse(name: string) {
  const door = spotOf('casa');
  const body = spotOf('casainfo');
  if (!door || !body) return; // the world is not built yet
  farmHouse.group.clear();
  farmHouse.group.add(buildFarmHouse(house.lvl));
  moveHouse(HOUSE.x, HOUSE.z, HOUSE.rot);
  farmHouse.group.updateMatrixWorld(true); // raycasts must hit the new model at once
  door.label = body.label = `${name} · nível ${house.lvl}`;
  body.sub = () => houseWalls().sub;
  door.sub = doorHint;
  // the Use action takes the door, except while the walls need something from the player
  Object.defineProperty(body, 'semPerto', { get: () => !houseWalls().wants, configurable: true });
}

placeHouse.answer(() => setHouseLevel(house.lvl));

/** Returns the position beside the bed in the house. */
export function bedsideSpot(): { x: number; z: number } {
  const [hw, hd] = houseL().room;
  return { x: 2.7 - hw, z: 2.1 - hd };
}

// --- its door ---

/** Enters the house, if the player stands on the mark in front of the door. */
export function casaEntra(): void {
  if (usoNaMarca('casa')) enterHouse();
  else toast('Para entrar, fique na marca em frente à porta.');
}

const doorHint = () =>
  usoNaMarca('casa') ? 'Entrar em casa' : 'Entrar: fique na marca em frente à porta e clique';

/** Returns what using the walls of the house does now: entering, or bringing materials for the renovation. */
export const houseWalls = hook(() => ({
  sub: doorHint(),
  verb: 'Entrar',
  use: casaEntra,
  /** true if the player has something that the walls need */
  wants: false,
}));

const isOffMark = () => !usoNaMarca('casa');
SPOT_KINDS.casa = { use: casaEntra, verb: 'Entrar', offMark: isOffMark };
SPOT_KINDS.casainfo = {
  offMark: () => houseWalls().verb === 'Entrar' && isOffMark(),
  use: () => houseWalls().use(),
  get verb() {
    return houseWalls().verb;
  },
};

/** Returns which part of the house is at a pixel of the window, or null. */
export function houseUnderMouse(mouseX: number, mouseY: number): 'porta' | 'casa' | null {
  const { group } = farmHouse;
  if (inside.indoors || !group.visible) return null;
  const [first] = rayAt(mouseX, mouseY).intersectObject(group);
  if (!first) return null;
  return first.object.userData.door ? 'porta' : 'casa';
}

// --- its chimney ---

/** Seconds until the next puff of smoke. */
let nextPuffIn = 0;
const chimneyTop = new Vector3();

/** Lets smoke rise from the chimney while something is cooking. */
export function houseSmoke(dt: number): void {
  const { group } = farmHouse;
  const smoke = group.children[0]?.userData.chimney as [number, number, number] | undefined;
  if (!smoke || !group.visible || !isStoveOn()) return;
  nextPuffIn -= dt;
  if (nextPuffIn > 0) return;
  nextPuffIn = randomBetween(0.3, 0.45);
  const { x, y, z } = group.localToWorld(chimneyTop.set(...smoke));
  addPuff(x + randomBetween(-0.05, 0.05), y, z + randomBetween(-0.05, 0.05), 1.15);
}

export const houseLvlSection = section({
  read: integer(1, HOUSE_MAX),
  write: () => house.lvl,
  load: (saved, { raw }) => {
    // farms older than the house's levels have the house of level 2
    const level = saved ?? (raw.day ? 2 : 1);
    // guests load the farm often, and building the model is slow
    if (level !== house.lvl || !farmHouse.group.children.length) setHouseLevel(level);
  },
});
STRUCTURE.house = () => [house.lvl, HOUSE.x, HOUSE.z, HOUSE.rot];
