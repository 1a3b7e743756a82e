import { Color, type Object3D } from 'three';
import { game } from '../../engine/core/game';
import { hook } from '../../engine/core/hook';
import { damp, easeOut, lerp } from '../../engine/core/maths';
import { scene } from '../../engine/core/stage';
import type { AnimalRig } from '../../engine/models/rigs';
import { repaintModel } from '../../engine/models/vertex-material';
import { sfx } from '../../engine/sound/sfx';
import { addPuff } from '../smoke';
import { soundOutputAt } from '../spatial-sound';
import { FADE_TIME, isAlive, type Slime, slimes } from './haunt';
import { buildBeast } from './kinds';
import { swordTarget } from './sword';

declare module './haunt' {
  interface Slime {
    /** number of the last step of the haunt (night creature), counted by the walking animation */
    lastStepNumber?: number;
    /** true if the haunt was drawing back for a blow in the last frame */
    wasWindingUp?: boolean;
    /** true if the haunt was striking in the last frame */
    wasStriking?: boolean;
    /** colour in which the haunt glows now; null if it is the usual one of its kind */
    currentGlow?: Color | null;
  }
}

/** Updates the models and sounds of all haunts (night creatures). Runs on guests' devices, too. */
export function updateHauntModels(dt: number): void {
  let hasBuiltModel = false;
  for (const haunt of slimes) {
    if (!haunt.rig && !hasBuiltModel) {
      // at most one model is built in a frame, because building several at once makes the game stutter
      hasBuiltModel = true;
      haunt.rig = buildBeast(haunt.kind);
      scene.add(haunt.rig.root);
    }
    if (!haunt.rig) continue;
    if (isAlive(haunt)) {
      beastPose(haunt, haunt.rig, dt);
      beastSounds(haunt, dt);
    } else animateFading(haunt, haunt.rig, dt);
    beastTint(haunt);
  }
}

/** Moves a haunt's model, and animates it. */
export const beastPose = hook((haunt: Slime, rig: AnimalRig, dt: number): void => {
  const { root, body, head, legs, arms, tail, floatingPart, floatY = 0 } = rig;
  root.position.set(haunt.pos.x, 0, haunt.pos.z);
  root.rotation.y = haunt.yaw;
  root.scale.setScalar(haunt.def.scale * (0.4 + 0.6 * haunt.spawnProgress));

  haunt.walkAnimationStrength = lerp(
    haunt.walkAnimationStrength,
    haunt.isMoving ? 1 : 0,
    damp(12, dt),
  );
  if (haunt.isMoving) haunt.walk += dt * 11 * Math.min(1.7, haunt.def.speedFactor);
  const legSwing = 0.6 * Math.sin(haunt.walk) * haunt.walkAnimationStrength;
  legs.forEach(turnLeg, legSwing);
  body.position.y = legs.length
    ? 0.05 * Math.abs(Math.sin(haunt.walk)) * haunt.walkAnimationStrength
    : 0;
  if (floatingPart) floatingPart.position.y = floatY + 0.09 * Math.sin(3 * game.time + haunt.id);
  if (tail) tail.rotation.y = 0.3 * Math.sin(game.time * (haunt.isMoving ? 10 : 3));
  if (haunt.bite) {
    animateFenceBlow(haunt, rig);
    return;
  }

  head.rotation.x = haunt.isEating
    ? 0.4 + 0.15 * Math.sin(14 * game.time)
    : 0.05 * Math.sin(2 * haunt.walk) * haunt.walkAnimationStrength;
  if (arms)
    for (const arm of arms)
      arm.rotation.x = lerp(arm.rotation.x, initialArmRotation(arm), damp(8, dt));
  body.position.z = lerp(body.position.z, 0, damp(13, dt));
  const shouldLeanFast =
    haunt.windupTime > 0 || haunt.strikeTime > 0 || haunt.flash > MIN_FLASH_TO_LEAN_BACK;
  body.rotation.x = lerp(body.rotation.x, bodyLean(haunt, rig), damp(shouldLeanFast ? 22 : 8, dt));
});

/**
 * Turns a leg for the walking animation. The angle is passed as `this`, so that `forEach` needs no new function in each
 * frame.
 */
function turnLeg(this: number, leg: Object3D, i: number) {
  leg.rotation.x = i === 0 || i === 3 ? this : -this;
}

/**
 * A haunt leans back from a hit while its `flash` is above this value. The stakes trap sets `flash` to exactly this
 * value: haunts glow on the stakes, but don't lean back.
 */
const MIN_FLASH_TO_LEAN_BACK = 0.06;

/**
 * Returns the angle at which the body leans: back if the haunt is hit, stunned or draws back, forward if it strikes.
 */
function bodyLean(haunt: Slime, { lean = 0 }: AnimalRig): number {
  if (haunt.flash > MIN_FLASH_TO_LEAN_BACK) return -0.6;
  if (haunt.stunTime > 0) return -0.25 + 0.14 * Math.sin(16 * game.time);
  if (haunt.windupTime > 0) return -0.38 + 0.04 * Math.sin(42 * game.time);
  return haunt.strikeTime > 0 ? 0.45 : lean;
}

/** The rotation of each arm before any animation. */
const initialArmRotations = new WeakMap<Object3D, number>();

/**
 * Returns the rotation that an arm had before any animation. The first call stores it, so it must come before the arm
 * is turned.
 */
function initialArmRotation(arm: Object3D): number {
  let rotation = initialArmRotations.get(arm);
  if (rotation === undefined) {
    rotation = arm.rotation.x;
    initialArmRotations.set(arm, rotation);
  }
  return rotation;
}

/** How long the haunt raises its body and arms for a blow at a fence, as a share of the whole blow. */
const BLOW_RAISE_SHARE = 0.68;
/** How long its arms then take to come down, as a share of the whole blow. */
const BLOW_DROP_SHARE = 0.12;

/** Animates a blow at a fence. */
function animateFenceBlow(haunt: Slime, { body, head, arms, lean = 0 }: AnimalRig) {
  const isRaising = haunt.fenceHitProgress < BLOW_RAISE_SHARE;
  const raiseProgress = easeOut(Math.min(1, haunt.fenceHitProgress / BLOW_RAISE_SHARE));
  const dropProgress = Math.min(1, (haunt.fenceHitProgress - BLOW_RAISE_SHARE) / BLOW_DROP_SHARE);
  const recoverProgress = Math.min(
    1,
    (haunt.fenceHitProgress - BLOW_RAISE_SHARE) / (1 - BLOW_RAISE_SHARE),
  );
  for (const arm of arms ?? []) {
    arm.rotation.x =
      initialArmRotation(arm) + (isRaising ? -2 * raiseProgress : -2 + 2.6 * dropProgress);
  }
  const bodyBend = isRaising ? lean - 0.45 * raiseProgress : 0.55 - 0.45 * recoverProgress;
  body.rotation.x = arms ? 0.6 * bodyBend : bodyBend;
  body.position.z = isRaising ? -0.06 * raiseProgress : 0.28 * Math.sin(Math.PI * recoverProgress);
  head.rotation.x = isRaising ? -0.25 * raiseProgress : 0.3;
}

const HIT_GLOW = new Color(0xffffff);
const DEFEATED_GLOW = new Color(0.35, 0.3, 0.45);
const TARGET_GLOW = new Color(0.32, 0.03, 0.03);
/** Colours in which a haunt flickers before it strikes, from dark to bright. */
const ATTACK_GLOWS = [0.3, 0.425, 0.55, 0.675, 0.8].map((red) => new Color(red, 0.05, 0.02));

/** Returns the colour in which a haunt should glow; null for the usual one of its kind. */
function chooseGlow(haunt: Slime): Color | null {
  if (!isAlive(haunt)) return DEFEATED_GLOW;
  if (haunt.flash > 0) return HIT_GLOW;
  if (haunt.windupTime > 0)
    return ATTACK_GLOWS[Math.round(2 + 2 * Math.sin(30 * game.time))] ?? null;
  return swordTarget() === haunt ? TARGET_GLOW : null;
}

/** Updates the haunt's glow: white when it is hit, red before it strikes. */
export function beastTint(haunt: Slime): void {
  const { root, skinMaterial } = haunt.rig ?? {};
  const glow = chooseGlow(haunt);
  if (!root || !skinMaterial || haunt.currentGlow === glow) return;
  haunt.currentGlow = glow;
  if (glow) skinMaterial.emissive.copy(glow);
  else skinMaterial.emissive.setHex(haunt.def.glowColor);
  repaintModel(root, skinMaterial);
}

/** Animates a defeated haunt: it swells, then spins up into the air and shrinks. */
function animateFading(haunt: Slime, { root }: AnimalRig, dt: number) {
  const progress = Math.min(1, haunt.fadeTime / FADE_TIME);
  const size = progress < 0.2 ? 1 + 0.8 * progress : Math.max(0.01, 1.4 * (1 - progress));
  root.scale.setScalar(haunt.def.scale * size);
  root.position.set(haunt.pos.x, 0.9 * progress, haunt.pos.z);
  root.rotation.y = haunt.yaw + 5 * progress;
  if (Math.random() >= 24 * dt) return;
  const randomOffset = () => 0.7 * (Math.random() - 0.5);
  addPuff(
    haunt.pos.x + randomOffset(),
    0.3 + 1.3 * progress,
    haunt.pos.z + randomOffset(),
    1.3 * haunt.def.scale,
  );
}

/** Distances in metres up to which a haunt's sounds can be heard. */
const HEARING_DISTANCES = { voice: 30, step: 14, windup: 22, strike: 18 };

/** Plays a haunt's voice, steps and blows. */
export function beastSounds(haunt: Slime, dt: number): void {
  const { pos, def } = haunt;
  const isGhost = def.isGhost === true;
  haunt.voiceDelay -= dt;
  if (haunt.voiceDelay <= 0) {
    haunt.voiceDelay = 4 + 5 * Math.random();
    const output = soundOutputAt(pos.x, pos.z, HEARING_DISTANCES.voice);
    const voice = def.voices[Math.floor(Math.random() * def.voices.length)] ?? 'moan';
    if (output) sfx[voice](output);
  }
  const stepNumber = Math.floor(haunt.walk / Math.PI);
  if (stepNumber !== haunt.lastStepNumber && haunt.isMoving && !isGhost) {
    const output = soundOutputAt(pos.x, pos.z, HEARING_DISTANCES.step);
    if (output) sfx[def.stepSound ?? 'thud'](output);
  }
  haunt.lastStepNumber = stepNumber;

  const isWindingUp = haunt.windupTime > 0;
  if (isWindingUp && !haunt.wasWindingUp) {
    const output = soundOutputAt(pos.x, pos.z, HEARING_DISTANCES.windup);
    if (output) sfx.windup(isGhost, output);
  }
  haunt.wasWindingUp = isWindingUp;
  const isStriking = haunt.strikeTime > 0;
  if (isStriking && !haunt.wasStriking) {
    const output = soundOutputAt(pos.x, pos.z, HEARING_DISTANCES.strike);
    if (output) sfx.whoosh(output);
  }
  haunt.wasStriking = isStriking;
}
