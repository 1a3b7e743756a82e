// What the farm's rules ask of other rooms, and what happens until one answers.

import { game } from '../engine/core/game';
import { hook } from '../engine/core/hook';
import type { Pos } from '../engine/core/points';
import type { Building } from './buildings';

// --- the page ---

/** A short message; a new one replaces the one showing. */
export const toast = hook((_text: string): void => {});
/** Closes the topmost window. */
export const closePanels = hook((): void => {});
/** Writes the farm now; false when it could not be written. */
export const saveGame = hook((): boolean => false);
/** Opens the market, on a given tab if one is named. */
export const openShop = hook((_mode?: 'buy' | 'sell' | 'orders'): void => {});
/** Offers the land cell for sale. */
export const openLand = hook((_cell: string): void => {});
/** " (3)" when the item lies on the third place of the hotbar, else nothing. */
export const keyOf = hook((_item: string): string => '');

// --- money and experience; the profile counts them too ---

export const earn = hook((n: number, _why: string): void => {
  if (n > 0) game.coins += n;
});
/** Callers look first whether the coins suffice. */
export const spend = hook((n: number, _why: string): void => {
  if (n > 0) game.coins -= n;
});
/** Gives back what was spent for a reason. */
export const refund = hook((n: number, _why: string): void => {
  if (n > 0) game.coins += n;
});
/** Counts a deed and gives its experience. */
export const reward = hook((_stat: string, _xp: number, _n?: number): void => {});
export const addXp = hook((_xp: number): void => {});

// --- playing together ---

/** A guest's wish, sent to whoever runs the farm. */
export interface GuestAction {
  a: string;
  [field: string]: unknown;
}
/** Offers an action to the host of the room; true when it went there, and nothing happens here. */
export const coopSend = hook((_action: GuestAction): boolean => false);
/** host: this device runs the farm for others; guest: another does; null: alone. */
export const netMode = hook((): 'host' | 'guest' | null => null);
/** Fainting in a shared farm; true when it was dealt with. */
export const coopFaint = hook((): boolean => false);

// --- tools ---

/** Whether a tool can be used; a broken one says so itself. */
export const toolReady = hook((_tool: string): boolean => true);
/** How many blows one blow counts for. */
export const toolPower = hook((_tool: string): number => 1);
/** Share of the usual time that a stroke takes. */
export const toolSpeed = hook((_tool: string): number => 1);
/** Uses a tool up by one use. */
export const toolWear = hook((_tool: string): void => {});

// --- effects of dishes ---

export type BuffKey = 'forca' | 'trabalho' | 'rapido' | 'vida';
export interface DishBuff {
  name: string;
  /** what it changes, in a few words */
  does: string;
  seconds: number;
}
export const buffOn = hook((_buff: BuffKey): boolean => false);
/** The effect that eating an item gives, if any. */
export const dishBuff = hook((_item: string): DishBuff | null => null);
export const giveBuff = hook((_item: string): void => {});
/** Ends all effects; true when there was one. */
export const clearBuffs = hook((): boolean => false);

// --- where the farmer can go ---

/** He can't leave his place, whatever the hands ask for. */
export const rooted = hook((): boolean => false);
/** Keeps a walker of radius r inside the walls of a place indoors. */
export const indoorWalls = hook((_pos: Pos, _r: number): void => {});
/** Pushes a walker of radius r out of whatever stands there alive. */
export const pushOutOfHaunts = hook((_pos: Pos, _r: number): void => {});

// --- the night ---

/** How a night went that the player slept through. */
export interface Raid {
  /** haunts still to come when he lay down */
  threat: number;
  /** plants spoiled and fence pieces broken */
  lost: number;
  broke: number;
  /** the fence held them all */
  held: boolean;
}
/** No haunt comes tonight. */
export const calmMode = hook((): boolean => true);
export const fullMoon = hook((): boolean => false);
/** Sends the boss of a full moon. */
export const queenNight = hook((): void => {});
/** Lets the haunts of tonight do at once what they would have done until the morning. */
export const nightRaid = hook((): Raid | undefined => undefined);
export const clearHaunts = hook((): void => {});

/** Where the nearest living thing stands that the sword can strike, if one is within so many metres. */
export const nearestFoe = hook((_x: number, _z: number, _within: number): Pos | null => null);
/** Takes meat from a felled deer close by; true when there was one. */
export const tryButcherNear = hook((): boolean => false);
/** The moment at which a sword stroke lands. */
export const swordHit = hook((): void => {});

// --- sky, lamps, market, orchard and helpers ---

/** How hard it rains now, 0 to 1. */
export const rainNow = hook((): number => 0);
/** Draws the new day's weather; true when a shower will fall. */
export const rollWeather = hook((): boolean => false);
/** Lamps on the farm shine as the night grows, 0 to 1. */
export const updateLamps = hook((_night: number): void => {});
/** The market's new day; its news, if any, as a text. */
export const marketDawn = hook((): string => '');
/** The orchard's new day. */
export const pomarDawn = hook((): void => {});
/** The helpers' new day; how many of them have no meal. */
export const workersDawn = hook((): number => 0);
/** How much faster bees let a crop grow at a point. */
export const pollenMul = hook((_x: number, _z: number): number => 1);

// --- buildings and their animals ---

/** Ends the placing of a building. */
export const cancelPlacing = hook((): void => {});
/** Free places in the houses of a kind, for animals that don't wait yet. */
export const freeRoom = hook((_kind: string): number => 0);
/** Moves waiting animals into houses with room. */
export const housing = hook((): void => {});
/** Makes ready what the animals of a house give; how many products became so. */
export const animalsProduce = hook((_home: Building): number => 0);
/** Turns a beehive's food into honey; how many pots. */
export const hiveProduce = hook((_hive: Building): number => 0);
/** What a house gives, named for so many: "ovos". */
export const productOf = hook((_home: Building, _n: number): string => '');

// --- the farmer's house ---

export const enterHouse = hook((): void => {});
/** The house has a new level: its room and its renovation follow. */
export const houseChanged = hook((): void => {});
/** Window and light of its room, by night and evening, 0 to 1. */
export const roomTint = hook((_night: number, _eve: number): void => {});
/** Something cooks on the stove. */
export const stoveOn = hook((): boolean => false);
/** A puff of smoke that rises and fades. */
export const addPuff = hook((_x: number, _y: number, _z: number, _size: number): void => {});
