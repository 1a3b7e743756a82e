import { Group } from 'three';
import type { Trio } from '../../engine/core/meshes';
import { real } from '../../engine/core/outside';
import { over } from '../../engine/core/points';
import { set } from '../../engine/core/set';
import { does, oA, the, upFirst } from '../../engine/core/texts';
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
import { alive, type Slime } from '../../farm/haunts/haunt';
import { news, newsOver } from '../../farm/news';

// What all traps have in common, and behaviour that several kinds share. Each kind has its own module, which this
// folder's `index.ts` imports.

/** How worn a trap looks: 0 new, 1 half used, 2 nearly used up. */
type Worn = 0 | 1 | 2;

/** Look and behaviour of a kind of trap. */
export interface Trap {
  /** durability of a new trap: uses of a net or pit, wear that stakes and salt can take; 0 if it never wears out */
  dur: number;
  /** builds the model */
  shape: (g: Group, worn: Worn) => void;
  /** direction from which its icon is rendered */
  view: Trio;
  /** acts on a haunt for one frame, `distance` metres away; returns true if that used up the trap */
  act: (b: Building, s: Slime, d: number, dt: number) => boolean;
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
    worn?: Worn;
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
remembers('armadilhas', trapOf, { dur: real(0, 1000) }, { laid: showWear });

/** Returns the model of a kind of trap. */
const trapModel = (type: string, worn: Worn = 0): Group =>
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
    setup: (b, kept) => {
      b.dur = kept.dur ?? dur;
      if (solid) b.obs.push(rectL2W(b, solid));
      b.worn = wornOf(b);
      return trapModel(type, b.worn);
    },
    ...row,
  };
  addIcons(() => [[`b_${type}`, () => trapModel(type), view]]);
}

/** Returns how worn a trap looks, from its remaining durability. */
function wornOf(b: Building): Worn {
  const whole = trapOf(b)?.dur;
  const left = whole ? (b.dur ?? 0) / whole : 1;
  return left > 0.67 ? 0 : left > 0.34 ? 1 : 2;
}

/** Updates a trap's model when its wear has become visible. */
export function showWear(b: Building): void {
  const worn = wornOf(b);
  // while the player moves the trap, its model stays: a new one would appear at the old place
  if (worn === b.worn || b === lifted.building) return;
  b.worn = worn;
  showBuilding(b, trapModel(b.type, worn));
}

/** Removes a trap that is used up, and tells the player. */
function trapBreak(b: Building): void {
  burst(over(b, 0.4), 0xa9773f, 18, 3, 3.5, 0.7);
  sfx.poof();
  const name = BUILDS[b.type]?.name ?? '';
  const fell = does(name, 'desfez', 'desfizeram');
  news(`${upFirst(the(name))} se ${fell}. Dá para construir outr${oA(name)}.`);
  removeBuilding(b);
}

/** Reduces a trap's durability. Returns true if that used it up. */
export function wear(b: Building, by: number): boolean {
  b.dur = (b.dur ?? 0) - by;
  if (b.dur > 0) {
    showWear(b);
    return false;
  }
  trapBreak(b);
  return true;
}

// --- behaviour that several kinds share ---

/** True for werewolves and other large haunts, on which traps have less effect. */
export const isBoss = ({ K }: Slime) => K.wolf === true || K.scale >= 1.6;

/** Damages a haunt, and shows the damage or another text above it. */
export function trapHurt(s: Slime, dmg: number, text = `${Math.round(dmg)}`): void {
  s.hp -= dmg;
  s.flash = 0.12;
  newsOver(over(s.pos, 1.3 * s.K.scale), text);
  if (s.hp <= 0 && alive(s)) slimeDefeated(s);
}

/** Shows a text above a haunt, at most once in `wait` seconds. */
export function cry(s: Slime, text: string, high: number, color: number, wait: number) {
  if ((s.msgT ?? 0) > 0) return;
  s.msgT = wait;
  newsOver(over(s.pos, high), text, 'info');
  burst(over(s.pos, 0.5), color, 4, 2, 2, 0.4);
}

/** Seconds until a net or pit can catch the same haunt again. */
const SPARED = 5;

/** Returns the behaviour of a trap that catches haunts within `reach` metres and holds them for some seconds. */
export const holds =
  (reach: number, seconds: number, caught: (b: Building, s: Slime) => void): Trap['act'] =>
  (b, s, d, dt) => {
    if (s.inPit === b && s.stun > 0) {
      const k = Math.min(1, 6 * dt);
      s.pos.x += (b.x - s.pos.x) * k;
      s.pos.z += (b.z - s.pos.z) * k;
      s.kb.x = s.kb.z = 0;
      return false;
    }
    if (s.K.ghost || (s.trapT ?? 0) > 0 || d > reach) return false;
    set(s, { trapT: SPARED, inPit: b, wind: 0 });
    s.kb.x = s.kb.z = 0;
    s.stun = Math.max(s.stun, seconds) * (isBoss(s) ? 0.3 : 1);
    caught(b, s);
    ringFx({ x: b.x, y: 0, z: b.z }, 0xfff3c4, 0.6, 1.8, 0.5);
    return wear(b, 1);
  };
