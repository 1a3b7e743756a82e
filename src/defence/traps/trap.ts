import { Group } from 'three';
import type { Vec3 } from '../../engine/core/meshes';
import { finiteNumber } from '../../engine/core/outside';
import { pointAbove } from '../../engine/core/points';
import { set } from '../../engine/core/set';
import { articleOf, capitalize, verbFor, withArticle } from '../../engine/core/texts';
import { burst } from '../../engine/effects/particles';
import { ringFx } from '../../engine/effects/rings';
import { addIcons } from '../../engine/icons/factory';
import { blRig } from '../../engine/models/merge';
import { sfx } from '../../engine/sound/sfx';
import { removeBuilding, showBuilding } from '../../farm/building/building';
import { remembers } from '../../farm/building/remembers';
import { lifted } from '../../farm/building/rules';
import { rectL2W } from '../../farm/building/space';
import type { Building } from '../../farm/buildings';
import { BUILD_CATS, BUILDS, type BuildDef } from '../../farm/catalogue';
import { slimeDefeated } from '../../farm/haunts/defeat';
import { isAlive, type Slime } from '../../farm/haunts/haunt';
import { news, newsOver } from '../../farm/news';

// What all traps have in common, and behaviour that several kinds share. Each kind has its own module, which this
// folder's `index.ts` imports.

/** How worn a trap looks: 0 new, 1 half used, 2 nearly used up. */
type WearLevel = 0 | 1 | 2;

/** Look and behaviour of a kind of trap. */
export interface Trap {
  /** durability of a new trap: uses of a net or pit, wear that stakes and salt can take; 0 if it never wears out */
  dur: number;
  /** builds the model */
  shape: (g: Group, worn: WearLevel) => void;
  /** direction from which its icon is rendered */
  view: Vec3;
  /** acts on a haunt for one frame, `distance` metres away; returns true if that used up the trap */
  act: (building: Building, haunt: Slime, distance: number, dt: number) => boolean;
  /** collider, in the trap's own coordinates */
  solid?: { x0: number; x1: number; z0: number; z1: number };
}

declare module '../../farm/catalogue' {
  interface BuildDef {
    /** set if the building is a trap */
    trap?: Trap;
  }
}
declare module '../../farm/buildings' {
  interface Building {
    /** remaining durability of a trap */
    dur?: number;
    /** how worn the trap looks */
    worn?: WearLevel;
  }
}
declare module '../../farm/haunts/haunt' {
  interface Slime {
    /** seconds until a net or pit can catch the haunt again, and until the next text above it */
    trapT?: number;
    msgT?: number;
    /** the net or pit that holds the haunt */
    inPit?: Building | null;
  }
}

BUILD_CATS.splice(5, 0, ['armadilhas', 'Armadilhas', 'b_arm_buraco']);

export const trapOf = ({ type }: Building) => BUILDS[type]?.trap;
remembers('armadilhas', trapOf, { dur: finiteNumber(0, 1000) }, { laid: updateWear });

/** Returns the model of a kind of trap. */
const trapModel = (type: string, worn: WearLevel = 0): Group =>
  blRig(`${type} ${worn}`, () => {
    const group = new Group();
    BUILDS[type]?.trap?.shape(group, worn);
    return group;
  });

/** Registers a kind of trap: its row in the building catalogue and its icon. */
export function addTrap(type: string, row: BuildDef & { trap: Trap }): void {
  const { dur, solid, view } = row.trap;
  BUILDS[type] = {
    cat: 'armadilhas',
    outside: true,
    preview: () => trapModel(type),
    setup: (building, kept) => {
      building.dur = kept.dur ?? dur;
      if (solid) building.obs.push(rectL2W(building, solid));
      building.worn = wearLevel(building);
      return trapModel(type, building.worn);
    },
    ...row,
  };
  addIcons(() => [[`b_${type}`, () => trapModel(type), view]]);
}

/** Returns how worn a trap looks, from its remaining durability. */
function wearLevel(building: Building): WearLevel {
  const whole = trapOf(building)?.dur;
  const left = whole ? (building.dur ?? 0) / whole : 1;
  return left > 0.67 ? 0 : left > 0.34 ? 1 : 2;
}

/** Updates a trap's model when its wear has become visible. */
export function updateWear(building: Building): void {
  const worn = wearLevel(building);
  // while the player moves the trap, its model stays: a new one would appear at the old place
  if (worn === building.worn || building === lifted.building) return;
  building.worn = worn;
  showBuilding(building, trapModel(building.type, worn));
}

/** Removes a trap that is used up, and tells the player. */
function trapBreak(building: Building): void {
  burst(pointAbove(building, 0.4), 0xa9773f, 18, 3, 3.5, 0.7);
  sfx.poof();
  const name = BUILDS[building.type]?.name ?? '';
  const fell = verbFor(name, 'desfez', 'desfizeram');
  news(`${capitalize(withArticle(name))} se ${fell}. Dá para construir outr${articleOf(name)}.`);
  removeBuilding(building);
}

/** Reduces a trap's durability. Returns true if that used it up. */
export function wearDown(building: Building, by: number): boolean {
  building.dur = (building.dur ?? 0) - by;
  if (building.dur > 0) {
    updateWear(building);
    return false;
  }
  trapBreak(building);
  return true;
}

// --- behaviour that several kinds share ---

/** True for werewolves and other large haunts, on which traps have less effect. */
export const isBoss = ({ K }: Slime) => K.wolf === true || K.scale >= 1.6;

/** Damages a haunt, and shows the damage or another text above it. */
export function trapHurt(haunt: Slime, dmg: number, text = `${Math.round(dmg)}`): void {
  haunt.hp -= dmg;
  haunt.flash = 0.12;
  newsOver(pointAbove(haunt.pos, 1.3 * haunt.K.scale), text);
  if (haunt.hp <= 0 && isAlive(haunt)) slimeDefeated(haunt);
}

/** Shows a text above a haunt, at most once in `wait` seconds. */
export function showHauntText(
  haunt: Slime,
  text: string,
  high: number,
  color: number,
  wait: number,
) {
  if ((haunt.msgT ?? 0) > 0) return;
  haunt.msgT = wait;
  newsOver(pointAbove(haunt.pos, high), text, 'info');
  burst(pointAbove(haunt.pos, 0.5), color, 4, 2, 2, 0.4);
}

/** Seconds until a net or pit can catch the same haunt again. */
const CATCH_PAUSE = 5;

/** Returns the behaviour of a trap that catches haunts within `reach` metres and holds them for some seconds. */
export const catchAndHold =
  (
    reach: number,
    seconds: number,
    caught: (building: Building, haunt: Slime) => void,
  ): Trap['act'] =>
  (building, haunt, distance, dt) => {
    if (haunt.inPit === building && haunt.stun > 0) {
      const k = Math.min(1, 6 * dt);
      haunt.pos.x += (building.x - haunt.pos.x) * k;
      haunt.pos.z += (building.z - haunt.pos.z) * k;
      haunt.kb.x = haunt.kb.z = 0;
      return false;
    }
    if (haunt.K.ghost || (haunt.trapT ?? 0) > 0 || distance > reach) return false;
    set(haunt, { trapT: CATCH_PAUSE, inPit: building, wind: 0 });
    haunt.kb.x = haunt.kb.z = 0;
    haunt.stun = Math.max(haunt.stun, seconds) * (isBoss(haunt) ? 0.3 : 1);
    caught(building, haunt);
    ringFx({ x: building.x, y: 0, z: building.z }, 0xfff3c4, 0.6, 1.8, 0.5);
    return wearDown(building, 1);
  };
