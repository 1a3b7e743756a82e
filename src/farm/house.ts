import { Vector3 } from 'three';
import { hook } from '../engine/core/hook';
import { clamp } from '../engine/core/maths';
import { randomBetween } from '../engine/core/random';
import { integer } from '../engine/core/schemas';
import { section } from '../engine/core/section';
import { setFields } from '../engine/core/set';
import { rayThroughPixel } from '../engine/core/stage';
import { buildFarmHouse } from '../engine/models/farm-house';
import { placeHouse } from '../engine/world/build';
import { CROPS, type CropKey } from '../engine/world/crop-kinds';
import { farmHouse, moveHouse } from '../engine/world/house-and-well';
import { playerLevel, type Rect } from '../engine/world/land';
import { HOUSE, houseSize } from '../engine/world/landmarks';
import { findSpot } from '../engine/world/spots';
import { BUILDS } from './catalogue';
import { toast } from './page';
import { inside } from './player';
import { RELOAD_GUESTS_WHEN_CHANGED } from './shared';
import { addPuff } from './smoke';
import { SPOT_KINDS, usoNaMarca } from './use';

/** Moves the player into the house. Implemented by the module of its doorway. */
export const enterHouse = hook((): void => {});

/** Called after the house's level has been set. Other modules then update the room. */
export const houseChanged = hook((): void => {});

/** True if something is cooking on the stove. Implemented by the stove's module. */
export const isStoveOn = hook((): boolean => false);

/** A level of the farm house, and what the player gets from it. */
export interface HouseLevelDef {
  name: string;
  /** player level required to rebuild the house to this level */
  requiredLevel?: number;
  /** width of the front, in metres; the door faces south */
  width: number;
  /** distance from the front to the back, in metres */
  depth: number;
  /** maximum number of portions that cook on the stove at once */
  cook: number;
  /** factor on the cooking speed; 1 is normal */
  cookingSpeed: number;
  /** factor on the growth speed of watered crops; 1 is normal */
  grow: number;
  /** seconds from filling a trough to its products */
  productionTime: number;
  /** materials to rebuild to this level; other modules change them after loading */
  cost?: Record<string, number>;
  /** price in coins to rebuild to this level */
  coins?: number;
  /** seconds that the builders need after all materials have been delivered */
  buildTime?: number;
  /** half the width and half the depth of the room inside, in metres */
  roomHalfSize: readonly [halfWidth: number, halfDepth: number];
}

const FIRST_LEVEL: HouseLevelDef = {
  name: 'Casinha',
  width: 3.6,
  depth: 3.2,
  cook: 2,
  cookingSpeed: 1,
  grow: 0.8,
  productionTime: 300,
  roomHalfSize: [4.2, 3],
};

/** The house's levels. Index 0 is unused. */
export const HOUSE_LVLS: readonly (HouseLevelDef | null)[] = [
  null,
  FIRST_LEVEL,
  {
    name: 'Casa',
    requiredLevel: 8,
    width: 5.4,
    depth: 4.4,
    cook: 4,
    cookingSpeed: 1.15,
    grow: 1,
    productionTime: 240,
    cost: { madeira: 120, pedra: 60 },
    coins: 600,
    buildTime: 90,
    roomHalfSize: [5, 3.5],
  },
  {
    name: 'Casa grande',
    requiredLevel: 16,
    width: 6.6,
    depth: 5.2,
    cook: 6,
    cookingSpeed: 1.3,
    grow: 1.15,
    productionTime: 180,
    cost: { madeira: 250, pedra: 150 },
    coins: 2000,
    buildTime: 150,
    roomHalfSize: [6.2, 4.2],
  },
  {
    name: 'Casarão',
    requiredLevel: 30,
    width: 7.6,
    depth: 6,
    cook: 10,
    cookingSpeed: 1.5,
    grow: 1.3,
    productionTime: 120,
    cost: { madeira: 450, pedra: 300, ferro: 15 },
    coins: 6000,
    buildTime: 240,
    roomHalfSize: [7.3, 4.8],
  },
];

export const HOUSE_MAX = HOUSE_LVLS.length - 1;

/** The house's current level. Only `setHouseLevel` changes it. */
export const house = { lvl: 1 };

export const houseLevelDef = (lvl: number) => HOUSE_LVLS[lvl] ?? FIRST_LEVEL;

/**
 * Returns the definition of the house's current level. Call it whenever you need a value, because the level can change.
 */
export const houseL = () => houseLevelDef(house.lvl);

/** Returns the ground that the house covers at a level. */
export function houseRect({ width, depth }: HouseLevelDef): Rect {
  const { x, z, quarterTurns } = HOUSE;
  const [halfWidth, halfDepth] = quarterTurns % 2 ? [depth / 2, width / 2] : [width / 2, depth / 2];
  return { x0: x - halfWidth, x1: x + halfWidth, z0: z - halfDepth, z1: z + halfDepth };
}

/** Returns the next level, or null at the highest. */
export const nextHouseLevel = () => HOUSE_LVLS[house.lvl + 1] ?? null;

/** True if the player's own level is high enough to rebuild the house to the given level. */
export const lvlOk = ({ requiredLevel = 1 }: HouseLevelDef) => playerLevel() >= requiredLevel;

/** Returns how long one portion of a recipe cooks, in seconds. */
export const cookTime = (recipe: { cookingTime: number }) =>
  Math.max(1, Math.round(recipe.cookingTime / houseL().cookingSpeed));

/** Returns how long a watered crop takes to ripen with this level of the house, in seconds. */
export const growTime = (crop: CropKey, lvl = house.lvl) =>
  Math.round(CROPS[crop].grow / houseLevelDef(lvl).grow);

// --- the house's level ---

/** Sets the house's level, 1 to 4, and updates its model, size and names. */
export function setHouseLevel(level: number): void {
  house.lvl = clamp(Math.trunc(level) || 1, 1, HOUSE_MAX);
  const { name, width, depth } = houseL();
  setFields(BUILDS.casa, { name, width, depth });
  setFields(houseSize, { width, depth });
  rebuildHouseModel(name);
  houseChanged();
}

function rebuildHouseModel(name: string) {
  const door = findSpot('casa');
  const walls = findSpot('casainfo');
  if (!door || !walls) return; // the world is not built yet
  farmHouse.group.clear();
  farmHouse.group.add(buildFarmHouse(house.lvl));
  moveHouse(HOUSE.x, HOUSE.z, HOUSE.quarterTurns);
  farmHouse.group.updateMatrixWorld(true); // raycasts must hit the new model at once
  door.label = walls.label = `${name} · nível ${house.lvl}`;
  walls.hint = () => houseWallsAction().subtitle;
  door.hint = doorHint;
  // `semPerto` makes the Use action ignore the walls, so that it chooses the door. While the player has materials for
  // the renovation, it may choose the walls.
  Object.defineProperty(walls, 'semPerto', {
    get: () => !houseWallsAction().hasMaterials,
    configurable: true,
  });
}

placeHouse.answer(() => setHouseLevel(house.lvl));

/** Returns the position beside the bed in the house. */
export function bedsidePoint(): { x: number; z: number } {
  const [halfWidth, halfDepth] = houseL().roomHalfSize;
  return { x: 2.7 - halfWidth, z: 2.1 - halfDepth };
}

// --- the house's door ---

/** Enters the house if the player stands on the mark in front of the door. Otherwise tells the player to go there. */
export function casaEntra(): void {
  if (usoNaMarca('casa')) enterHouse();
  else toast('Para entrar, fique na marca em frente à porta.');
}

const doorHint = () =>
  usoNaMarca('casa') ? 'Entrar em casa' : 'Entrar: fique na marca em frente à porta e clique';

/**
 * Returns what happens when the player uses the house's walls: they enter the house. During a renovation, the
 * renovation module wraps this: the player brings materials, or sees the progress.
 */
export const houseWallsAction = hook(() => ({
  subtitle: doorHint(),
  buttonLabel: 'Entrar',
  use: casaEntra,
  /** true if the player has materials for the renovation */
  hasMaterials: false,
}));

const mustStepOnGroundMark = () => !usoNaMarca('casa');
SPOT_KINDS.casa = { use: casaEntra, buttonLabel: 'Entrar', mustStepOnGroundMark };
SPOT_KINDS.casainfo = {
  mustStepOnGroundMark: () => houseWallsAction().use === casaEntra && mustStepOnGroundMark(),
  use: () => houseWallsAction().use(),
  get buttonLabel() {
    return houseWallsAction().buttonLabel;
  },
};

/** Returns which part of the house is at a pixel of the window: the door ('porta'), the rest ('casa'), or null. */
export function houseUnderMouse(mouseX: number, mouseY: number): 'porta' | 'casa' | null {
  const { group } = farmHouse;
  if (inside.isAwayFromFarm || !group.visible) return null;
  const [nearestHit] = rayThroughPixel(mouseX, mouseY).intersectObject(group);
  if (!nearestHit) return null;
  return nearestHit.object.userData.door ? 'porta' : 'casa';
}

// --- the house's chimney ---

/** Seconds until the next puff of smoke leaves the chimney. */
let nextPuffDelay = 0;
const smokeOrigin = new Vector3();

/** Lets smoke rise from the chimney while something is cooking. */
export function houseSmoke(dt: number): void {
  const { group } = farmHouse;
  const chimneyPosition = group.children[0]?.userData.chimney as
    | [number, number, number]
    | undefined;
  if (!chimneyPosition || !group.visible || !isStoveOn()) return;
  nextPuffDelay -= dt;
  if (nextPuffDelay > 0) return;
  nextPuffDelay = randomBetween(0.3, 0.45);
  const { x, y, z } = group.localToWorld(smokeOrigin.set(...chimneyPosition));
  addPuff(x + randomBetween(-0.05, 0.05), y, z + randomBetween(-0.05, 0.05), 1.15);
}

export const houseLvlSection = section({
  read: integer(1, HOUSE_MAX),
  write: () => house.lvl,
  load: (saved, { savedData }) => {
    // farms that were saved before the house had levels get level 2
    const level = saved ?? (savedData.day ? 2 : 1);
    // guests load the farm often, and building the model is slow
    if (level !== house.lvl || !farmHouse.group.children.length) setHouseLevel(level);
  },
});
RELOAD_GUESTS_WHEN_CHANGED.house = () => [house.lvl, HOUSE.x, HOUSE.z, HOUSE.quarterTurns];
