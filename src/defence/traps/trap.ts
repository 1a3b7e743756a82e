import { Group } from 'three';
import type { Vec3 } from '../../engine/core/meshes';
import { pointAbove } from '../../engine/core/points';
import { finiteNumber } from '../../engine/core/schemas';
import { setFields } from '../../engine/core/set';
import { articleOf, capitalize, verbFor, withArticle } from '../../engine/core/texts';
import { burst } from '../../engine/effects/particles';
import { ringFx } from '../../engine/effects/rings';
import { addIcons } from '../../engine/icons/factory';
import { blRig } from '../../engine/models/merge';
import { sfx } from '../../engine/sound/sfx';
import { removeBuilding, setBuildingModel } from '../../farm/building/building';
import { defineBuildingFields } from '../../farm/building/building-fields';
import { rectL2W } from '../../farm/building/geometry';
import { beingMoved } from '../../farm/building/placement-rules';
import type { Building } from '../../farm/buildings';
import { BUILD_CATS, BUILDS, type BuildDef } from '../../farm/catalogue';
import { damageHaunt } from '../../farm/haunts/defeat';
import type { Slime } from '../../farm/haunts/haunt';
import { showNews, showNewsAt } from '../../farm/news';

// What all traps have in common, and behaviour that several kinds share. Each kind has its own module, which this
// folder's `index.ts` imports.

/** How worn a trap looks: 0 new, 1 half used, 2 nearly used up. */
type WearLevel = 0 | 1 | 2;

/** Look and behaviour of a kind of trap. */
export interface TrapKind {
  /** wear that a new trap can take, where each catch of a net or pit counts as 1; 0 if the trap never wears out */
  fullDurability: number;
  /** adds the trap's parts to `group` */
  buildModel: (group: Group, wearLevel: WearLevel) => void;
  /** direction from which its icon is rendered */
  iconDirection: Vec3;
  /** called in each frame for every haunt, with its distance in metres; returns true if that used up the trap */
  affectHaunt: (building: Building, haunt: Slime, distance: number, dt: number) => boolean;
  /** collider, in the trap's own coordinates */
  collider?: { x0: number; x1: number; z0: number; z1: number };
}

declare module '../../farm/catalogue' {
  interface BuildDef {
    /** set if the building is a trap */
    trap?: TrapKind;
  }
}
declare module '../../farm/buildings' {
  interface Building {
    /** remaining durability of a trap */
    durability?: number;
    /** how worn the trap looks */
    wearLevel?: WearLevel;
  }
}
declare module '../../farm/haunts/haunt' {
  interface Slime {
    /** seconds until a net or pit can catch the haunt again */
    catchDelay?: number;
    /** seconds until a trap can show another text above the haunt */
    trapTextDelay?: number;
    /** the net or pit that holds the haunt */
    holdingTrap?: Building | null;
  }
}

BUILD_CATS.splice(5, 0, { key: 'armadilhas', label: 'Armadilhas', icon: 'b_arm_buraco' });

export const trapOf = ({ type }: Building) => BUILDS[type]?.trap;
defineBuildingFields(
  'armadilhas',
  trapOf,
  { durability: finiteNumber(0, 1000) },
  { afterLoad: updateTrapModel },
);

/** Returns the model of a kind of trap. */
const trapModel = (type: string, wearLevel: WearLevel = 0): Group =>
  blRig(`${type} ${wearLevel}`, () => {
    const group = new Group();
    BUILDS[type]?.trap?.buildModel(group, wearLevel);
    return group;
  });

/** Registers a kind of trap: its row in the building catalogue and its icon. */
export function addTrap(type: string, row: BuildDef & { trap: TrapKind }): void {
  const { fullDurability, collider, iconDirection } = row.trap;
  BUILDS[type] = {
    category: 'armadilhas',
    outside: true,
    preview: () => trapModel(type),
    setup: (building, savedFields) => {
      building.durability = savedFields.durability ?? fullDurability;
      if (collider) building.obs.push(rectL2W(building, collider));
      building.wearLevel = wearLevelOf(building);
      return trapModel(type, building.wearLevel);
    },
    ...row,
  };
  addIcons(() => [[`b_${type}`, () => trapModel(type), iconDirection]]);
}

/** Returns how worn a trap looks, from its remaining durability. */
function wearLevelOf(building: Building): WearLevel {
  const fullDurability = trapOf(building)?.fullDurability;
  const remainingShare = fullDurability ? (building.durability ?? 0) / fullDurability : 1;
  return remainingShare > 0.67 ? 0 : remainingShare > 0.34 ? 1 : 2;
}

/** Updates a trap's model when its wear has become visible. */
function updateTrapModel(building: Building): void {
  const wearLevel = wearLevelOf(building);
  // while the player moves the trap, its model stays: a new one would appear at the old place
  if (wearLevel === building.wearLevel || building === beingMoved.building) return;
  building.wearLevel = wearLevel;
  setBuildingModel(building, trapModel(building.type, wearLevel));
}

/** Removes a trap that is used up, and tells the player. */
function trapBreak(building: Building): void {
  burst(pointAbove(building, 0.4), 0xa9773f, 18, 3, 3.5, 0.7);
  sfx.poof();
  const name = BUILDS[building.type]?.name ?? '';
  const verb = verbFor(name, 'desfez', 'desfizeram');
  showNews(
    `${capitalize(withArticle(name))} se ${verb}. Dá para construir outr${articleOf(name)}.`,
  );
  removeBuilding(building);
}

/** Reduces a trap's durability. Returns true if that used it up. */
export function wearDown(building: Building, amount: number): boolean {
  building.durability = (building.durability ?? 0) - amount;
  if (building.durability > 0) {
    updateTrapModel(building);
    return false;
  }
  trapBreak(building);
  return true;
}

// --- behaviour that several kinds of traps share ---

/** True for werewolves and other large haunts, on which traps have less effect. */
export const isBoss = ({ def }: Slime) => def.isWolf === true || def.scale >= 1.6;

/** Damages a haunt, and shows the damage or another text above it. */
export function trapHurt(haunt: Slime, damage: number, text = `${Math.round(damage)}`): void {
  showNewsAt(pointAbove(haunt.pos, 1.3 * haunt.def.scale), text);
  damageHaunt(haunt, damage);
}

/**
 * Shows a text above a haunt, and then no other one for `interval` seconds. Traps call this in every frame in which
 * they hurt the haunt.
 */
export function showTrapText(
  haunt: Slime,
  text: string,
  height: number,
  color: number,
  interval: number,
) {
  if ((haunt.trapTextDelay ?? 0) > 0) return;
  haunt.trapTextDelay = interval;
  showNewsAt(pointAbove(haunt.pos, height), text, 'info');
  burst(pointAbove(haunt.pos, 0.5), color, 4, 2, 2, 0.4);
}

/** Seconds after a catch until a net or pit can catch the same haunt (night creature) again. */
const CATCH_PAUSE = 5;

/** Returns the behaviour of a trap that catches haunts within `reach` metres and holds them for `holdTime` seconds. */
export const catchingBehaviour =
  (
    reach: number,
    holdTime: number,
    onCatch: (building: Building, haunt: Slime) => void,
  ): TrapKind['affectHaunt'] =>
  (building, haunt, distance, dt) => {
    if (haunt.holdingTrap === building && haunt.stunTime > 0) {
      const pull = Math.min(1, 6 * dt);
      haunt.pos.x += (building.x - haunt.pos.x) * pull;
      haunt.pos.z += (building.z - haunt.pos.z) * pull;
      haunt.pushVelocity.x = haunt.pushVelocity.z = 0;
      return false;
    }
    if (haunt.def.isGhost || (haunt.catchDelay ?? 0) > 0 || distance > reach) return false;
    setFields(haunt, { catchDelay: CATCH_PAUSE, holdingTrap: building, windupTime: 0 });
    haunt.pushVelocity.x = haunt.pushVelocity.z = 0;
    haunt.stunTime = Math.max(haunt.stunTime, holdTime) * (isBoss(haunt) ? 0.3 : 1);
    onCatch(building, haunt);
    ringFx({ x: building.x, y: 0, z: building.z }, 0xfff3c4, 0.6, 1.8, 0.5);
    return wearDown(building, 1);
  };
