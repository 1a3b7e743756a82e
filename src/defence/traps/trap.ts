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

// What a trap is, and what several kinds do. Each kind is a file of its own, which this folder's door names.

/** How worn a trap looks: whole, half gone, or near its end. */
type Worn = 0 | 1 | 2;

/** How a kind of trap looks and fights. */
export interface Trap {
  /** uses of a new net or pit, or how much stakes and salt bear; 0: it never wears */
  dur: number;
  /** builds it, as worn as it is */
  shape: (g: Group, worn: Worn) => void;
  /** from where its picture is taken */
  view: Trio;
  /** what it does in one frame to a haunt that is `d` metres away; true when that was the trap's end */
  act: (b: Building, s: Slime, d: number, dt: number) => boolean;
  /** what nobody walks through */
  solid?: { x0: number; x1: number; z0: number; z1: number };
}

declare module '../../farm/catalogue' {
  interface BuildDef {
    /** it is a trap */
    trap?: Trap;
  }
}
declare module '../../farm/buildings' {
  interface Building {
    /** what is left of a trap: uses, or wear that it still bears */
    dur?: number;
    /** how worn it looks */
    worn?: Worn;
  }
}
declare module '../../farm/haunts/haunt' {
  interface Slime {
    /** seconds before a net or pit may catch it again, and before it is said again that it suffers */
    trapT?: number;
    msgT?: number;
    /** the net or pit that holds it */
    inPit?: Building | null;
  }
}

BUILD_CATS.splice(5, 0, ['armadilhas', 'Armadilhas', 'b_arm_buraco']);

export const trapOf = ({ type }: Building) => BUILDS[type]?.trap;
remembers('armadilhas', trapOf, { dur: real(0, 1000) }, { laid: showWear });

/** The model of a kind, as worn as it is. */
const trapModel = (type: string, worn: Worn = 0): Group =>
  blRig(`${type} ${worn}`, () => {
    const group = new Group();
    BUILDS[type]?.trap?.shape(group, worn);
    return group;
  });

/** Brings a kind of trap into the game: to the catalogue, with its picture. */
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

/** How worn a trap looks, by the share that is left of it. */
function wornOf(b: Building): Worn {
  const whole = trapOf(b)?.dur;
  const left = whole ? (b.dur ?? 0) / whole : 1;
  return left > 0.67 ? 0 : left > 0.34 ? 1 : 2;
}

/** Lets a trap look as worn as it has become. */
export function showWear(b: Building): void {
  const worn = wornOf(b);
  // in the hand it stays as it is: another model would stand where it was taken up
  if (worn === b.worn || b === lifted.building) return;
  b.worn = worn;
  showBuilding(b, trapModel(b.type, worn));
}

/** A worn trap falls apart. */
function trapBreak(b: Building): void {
  burst(over(b, 0.4), 0xa9773f, 18, 3, 3.5, 0.7);
  sfx.poof();
  const name = BUILDS[b.type]?.name ?? '';
  const fell = does(name, 'desfez', 'desfizeram');
  news(`${upFirst(the(name))} se ${fell}. Dá para construir outr${oA(name)}.`);
  removeBuilding(b);
}

/** Wears a trap; true when it is gone. */
export function wear(b: Building, by: number): boolean {
  b.dur = (b.dur ?? 0) - by;
  if (b.dur > 0) {
    showWear(b);
    return false;
  }
  trapBreak(b);
  return true;
}

// --- what several kinds do ---

/** The werewolf and its like shrug off half of it. */
export const isBoss = ({ K }: Slime) => K.wolf === true || K.scale >= 1.6;

/** Hurts a haunt, and tells by how much or why. */
export function trapHurt(s: Slime, dmg: number, text = `${Math.round(dmg)}`): void {
  s.hp -= dmg;
  s.flash = 0.12;
  newsOver(over(s.pos, 1.3 * s.K.scale), text);
  if (s.hp <= 0 && alive(s)) slimeDefeated(s);
}

/** Says something over a haunt, now and then. */
export function cry(s: Slime, text: string, high: number, color: number, wait: number) {
  if ((s.msgT ?? 0) > 0) return;
  s.msgT = wait;
  newsOver(over(s.pos, high), text, 'info');
  burst(over(s.pos, 0.5), color, 4, 2, 2, 0.4);
}

/** Seconds before a net or pit may catch the same one again. */
const SPARED = 5;

/** The work of what catches whoever comes within its reach, and holds him for a while. */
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
