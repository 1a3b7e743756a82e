import { hook } from '../../engine/core/hook';
import { nearest } from '../../engine/core/maths';
import { flag, integer, optionalField, orDefault } from '../../engine/core/outside';
import { type Pos, pointAbove } from '../../engine/core/points';
import { randomBetween } from '../../engine/core/random';
import { floatText } from '../../engine/effects/floaters';
import { hitStop } from '../../engine/effects/hit-stop';
import { burst } from '../../engine/effects/particles';
import { shake } from '../../engine/effects/shake';
import { sfx } from '../../engine/sound/sfx';
import { foeNear, nearestFoe, swordHit } from '../actions';
import { bag } from '../bag';
import { buffOn } from '../buffs';
import { coopSend, onGuestRequest } from '../deed';
import { type Deer, deer } from '../deer/deer';
import { hitDeer } from '../deer/hunting';
import { distanceToPlayer, player } from '../player';
import { toolWear } from '../tools';
import { slimeDefeated } from './defeat';
import { isAlive, type Slime, slimes } from './haunt';

declare module '../player' {
  interface Act {
    /** number of the stroke in a series of three */
    combo?: number;
    /** the stroke hits all around the player */
    spin?: boolean;
  }
}

/** Returns the haunt that the sword is aimed at, if any. */
export const swordTarget = hook((): Slime | null => null);

/** Aims the next stroke at a haunt that the player has clicked, whatever else is nearer. */
export const aimSwordAt = hook((_s: Slime): void => {});

/** Returns the damage of a normal stroke, which varies at random. */
export const swordDmg = () =>
  Math.round((12 + 6 * bag.swordLvl) * randomBetween(0.9, 1.1) * (buffOn('forca') ? 1.5 : 1));

/** A kind of stroke. `dmg` and `push` are factors on the usual damage and push; `reach` is extra reach in metres. */
interface Stroke {
  dmg: number;
  push: number;
  reach: number;
  /** stuns the haunt, and shakes the camera more */
  heavy: boolean;
  /** hits all around the player */
  spin: boolean;
}

const LIGHT_STROKE: Stroke = { dmg: 1, push: 0.6, reach: 0, heavy: false, spin: false };
const THIRD_STROKE: Stroke = { dmg: 1.6, push: 1.5, reach: 0.3, heavy: true, spin: false };
const SPIN_STROKE: Stroke = { dmg: 1.3, push: 1.6, reach: 0.9, heavy: true, spin: true };

const strokeKind = (combo: number, spin: boolean) =>
  spin ? SPIN_STROKE : combo === 3 ? THIRD_STROKE : LIGHT_STROKE;

/**
 * True if a body is within reach, and in front of the player. The direction doesn't matter for a stroke that hits all
 * around, nor for a body within `touching` metres.
 */
function isInReach({ x, z }: Pos, reach: number, touching: number, { spin }: Stroke): boolean {
  const distance = distanceToPlayer({ x, z });
  if (distance > reach) return false;
  if (spin || distance <= touching) return true;
  const { pos, yaw } = player;
  return (Math.sin(yaw) * (x - pos.x) + Math.cos(yaw) * (z - pos.z)) / distance >= 0.2;
}

/** Returns the distance at which any stroke reaches a haunt, in metres. */
const hauntReach = (haunt: Slime) => 2.2 + 0.5 * haunt.K.scale;
/** Distance at which any stroke reaches a deer, in metres. */
const DEER_REACH = 2.9;

const canHit = (haunt: Slime, stroke: Stroke) =>
  isAlive(haunt) &&
  isInReach(haunt.pos, hauntReach(haunt) + stroke.reach, 0.6 * haunt.K.scale, stroke);

/** True if a stroke would hit the haunt that the sword is aimed at. Without one, any haunt or deer counts. */
export function wouldStrokeHit(): boolean {
  const target = swordTarget();
  return target ? distanceToPlayer(target.pos) < hauntReach(target) : !!foeNear(DEER_REACH);
}

/** Returns the haunts that a stroke hits: all in reach, or only one, preferably the one that the sword is aimed at. */
function findStruckHaunts(stroke: Stroke, target?: Slime | null): Slime[] {
  const inReach = slimes.filter((haunt) => canHit(haunt, stroke));
  if (stroke.spin) return inReach;
  const chosen =
    target && inReach.includes(target)
      ? target
      : nearest(inReach, (haunt) => distanceToPlayer(haunt.pos));
  return chosen ? [chosen] : [];
}

/** Seconds for which a heavy stroke stuns a haunt. */
const STUN_TIME = 0.7;

function hurtSlime(haunt: Slime, stroke: Stroke) {
  const { K, pos, kb } = haunt;
  const dmg = Math.round(swordDmg() * stroke.dmg);
  const distance = distanceToPlayer(pos);
  const push = distance > 0.001 ? (8 * K.knock * stroke.push) / distance : 0;
  haunt.hp -= dmg;
  haunt.flash = 0.12;
  kb.x = (pos.x - player.pos.x) * push;
  kb.z = (pos.z - player.pos.z) * push;
  if (stroke.heavy) {
    haunt.stun = Math.max(haunt.stun, STUN_TIME); // a net or a pit may already hold it for longer
    haunt.wind = 0;
  }
  floatText(pointAbove(pos, 1.3 * K.scale), `${dmg}`, stroke.heavy ? 'gold' : '');
  burst(pointAbove(pos, 0.6), K.color, stroke.heavy ? 14 : 8, 3, 3.5, 0.5);
  if (haunt.hp <= 0) slimeDefeated(haunt);
}

/**
 * Hits the deer in reach: one if the stroke hit nothing else, or all of them if it hits all around. Returns true if it
 * hit any.
 */
export function swordDeer(combo: number, spin: boolean, hit: boolean): boolean {
  const stroke = strokeKind(combo, spin);
  if (hit && !spin) return false;
  const inReach = deer.filter(
    (d) => !d.dead && isInReach(d.pos, DEER_REACH + stroke.reach, 0.8, stroke),
  );
  const targets: Deer[] = spin ? inReach : inReach.slice(0, 1);
  for (const animal of targets) hitDeer(animal, Math.round(swordDmg() * stroke.dmg));
  return targets.length > 0;
}

/** Plays the sound of a hit, and shakes the camera. */
function showImpact(heavy: boolean) {
  sfx.hit(heavy);
  shake(heavy ? 0.3 : 0.18);
}

/** Carries out a stroke. A guest's stroke never hits the host's deer, because each device has its own. */
function carryOutStroke(
  combo: number,
  spin: boolean,
  target: Slime | null | undefined,
  guest: boolean,
) {
  const stroke = strokeKind(combo, spin);
  const foes = findStruckHaunts(stroke, target);
  for (const haunt of foes) hurtSlime(haunt, stroke);
  const hit = foes.length > 0;
  const hasHitDeer = !guest && swordDeer(combo, spin, hit);
  if (!hit && !hasHitDeer) return;
  toolWear('espada');
  showImpact(stroke.heavy);
  if (!guest) freezeFrame(stroke);
}

/** Freezes the game for a moment, so that the hit is felt. */
function freezeFrame({ heavy }: Stroke) {
  hitStop.left = heavy ? 0.07 : 0.035;
}

swordHit.answer((combo = player.act?.combo ?? 1, spin = player.act?.spin ?? false) => {
  const target = swordTarget();
  if (!coopSend({ a: 'hit', cb: combo, sp: spin ? 1 : 0, at: target?.nid })) {
    carryOutStroke(combo, spin, target, false);
    return;
  }
  const stroke = strokeKind(combo, spin);
  const hasHitDeer = swordDeer(combo, spin, false);
  if (hasHitDeer) showImpact(stroke.heavy);
  // a guest feels the hit at once, without waiting for the host
  if (hasHitDeer || findStruckHaunts(stroke, target).length) freezeFrame(stroke);
});

const strokeSchema = {
  cb: orDefault(integer(1, 3), 1),
  sp: orDefault(flag, false),
  at: optionalField(integer()),
};
onGuestRequest('hit', strokeSchema, ({ cb, sp, at }) => {
  const target = slimes.find((haunt) => haunt.nid === at);
  carryOutStroke(cb, sp, target, true);
});

nearestFoe.answer((x, z, within) => {
  const distance = ({ pos }: Slime | Deer) => Math.hypot(pos.x - x, pos.z - z);
  const foe = nearest(slimes.filter(isAlive), distance, within);
  const prey = nearest(
    deer,
    (d) => (d.dead ? Infinity : distance(d)),
    foe ? distance(foe) : within,
  );
  return (prey ?? foe)?.pos ?? null;
});
