import { Raycaster, Vector2, Vector3 } from 'three';
import { hook } from '../engine/core/hook';
import { clamp } from '../engine/core/maths';
import { view } from '../engine/core/page';
import { between } from '../engine/core/random';
import { camera } from '../engine/core/stage';
import { floatText } from '../engine/effects/floaters';
import { buildFarmHouse } from '../engine/models/farm-house';
import { placeHouse } from '../engine/world/build';
import { CROPS, type CropKey } from '../engine/world/crop-kinds';
import { moveHouse, house as standing } from '../engine/world/moving';
import { HOUSE, houseSize } from '../engine/world/places';
import { spotOf } from '../engine/world/spots';
import { type Building, buildings } from './buildings';
import { BUILDS } from './catalogue';
import { addPuff, animalsProduce, hiveProduce, productOf, stoveOn, toast } from './hooks';
import { inside } from './player';
import { SPOT_USE, usoNaMarca } from './use';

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
    cost: { madeira: 40, pedra: 20 },
    coins: 150,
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
    cost: { madeira: 80, pedra: 50 },
    coins: 400,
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
    cost: { madeira: 140, pedra: 90, ferro: 12 },
    coins: 900,
    room: [7.3, 4.8],
  },
];

export const HOUSE_MAX = HOUSE_LVLS.length - 1;

/** Changed only by `setHouseLevel`. */
export const house = { lvl: 1 };

const levelDef = (lvl: number) => HOUSE_LVLS[lvl] ?? FIRST;

/** The present level. Read at each use, so that a new level also speeds up what already runs. */
export const houseL = () => levelDef(house.lvl);

/** Seconds of one portion of a recipe. */
export const cookTime = (recipe: { time: number }) =>
  Math.max(1, Math.round(recipe.time / houseL().cookSpd));

/** Seconds in which a watered crop ripens, as the player is told. */
export const growTime = (k: CropKey, lvl = house.lvl) =>
  Math.round(CROPS[k].grow / levelDef(lvl).grow);

/** Seconds from feeding a house to its products, and those still left. */
export const feedTimeOf = (b: Pick<Building, 'type'>) =>
  houseL().feedT * (BUILDS[b.type]?.feedMul ?? 1);
export const feedTimeLeft = (b: Pick<Building, 'type' | 'fedT'>) =>
  Math.max(0, feedTimeOf(b) - b.fedT);

/** Ends the feeding of a house: its animals produce. How many products became ready. */
export const produceAt = hook((b: Building): number => {
  if (BUILDS[b.type]?.hive) return hiveProduce(b);
  const n = animalsProduce(b);
  b.fed = false;
  b.fedT = 0;
  if (b.food) b.food.visible = false;
  return n;
});

export function updateFeeding(dt: number): void {
  for (const b of buildings) {
    if (!b.fed) continue;
    b.fedT += dt;
    if (b.fedT < feedTimeOf(b)) continue;
    const n = produceAt(b);
    if (n > 0 && b.feeder) {
      const ready = n > 1 ? 'prontos' : 'pronto';
      floatText({ ...b.feeder, y: 1.6 }, `${n} ${productOf(b, n)} ${ready}`, 'gold');
    }
  }
}

// --- the level and what follows it ---

/** The house has a new level: its room and its renovation follow. */
export const houseChanged = hook((): void => {});

/** Gives the house a level, 1 to 4, with model, size and names. */
export function setHouseLevel(level: number): void {
  house.lvl = clamp(Math.trunc(level) || 1, 1, HOUSE_MAX);
  const { name, w, d } = houseL();
  Object.assign(BUILDS.casa, { name, w, d });
  Object.assign(houseSize, { w, d });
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
  // as long as nothing can be rebuilt, the body is the way in for the pointer, and the door for hands
  body.sub = door.sub;
  body.semPerto = true;
}

placeHouse.replace(() => setHouseLevel(house.lvl));

/** The place beside the bed, in the room of the present size. */
export function bedside(): { x: number; z: number } {
  const [hw, hd] = houseL().room;
  return { x: 2.7 - hw, z: 2.1 - hd };
}

// --- its door ---

/** Goes into the house. */
export const enterHouse = hook((): void => {});

/** Whether the player stands on the mark before the door; without one he may stand anywhere. */
export const casaNaMarca = () => usoNaMarca('casa');

/** Using the door. */
export function casaEntra(): void {
  if (casaNaMarca()) enterHouse();
  else toast('Para entrar, fique na marca em frente à porta.');
}

/** Using the house's body. */
export const houseClick = hook((): void => casaEntra());

SPOT_USE.casa = casaEntra;
SPOT_USE.casainfo = () => houseClick();

const ray = new Raycaster();
const pointer = new Vector2();

/** What of the house is seen at a window pixel. */
export function houseUnderMouse(mx: number, my: number): 'porta' | 'casa' | null {
  const { group } = standing;
  if (inside.indoors || !group.visible) return null;
  pointer.set((mx / view.W) * 2 - 1, 1 - (my / view.H) * 2);
  ray.setFromCamera(pointer, camera);
  const [first] = ray.intersectObject(group);
  if (!first) return null;
  return first.object.userData.door ? 'porta' : 'casa';
}

/** What a pointer on that part of the house aims at. */
export function houseTarget(part: 'porta' | 'casa') {
  const spot = spotOf(part === 'porta' ? 'casa' : 'casainfo');
  if (!spot) return null;
  const { id, x, z, r, rect, label, sub } = spot;
  const below = typeof sub === 'function' ? sub() : sub;
  return { kind: 'spot', id, x, z, r: Math.min(r, 1.4), rect, label, sub: below } as const;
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
