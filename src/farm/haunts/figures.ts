import { Color, type Object3D } from 'three';
import { game } from '../../engine/core/game';
import { hook } from '../../engine/core/hook';
import { damp, easeOut, lerp } from '../../engine/core/maths';
import { scene } from '../../engine/core/stage';
import type { AnimalRig } from '../../engine/models/rigs';
import { repaint } from '../../engine/models/vertex-material';
import { sfx } from '../../engine/sound/sfx';
import { at } from '../hearing';
import { addPuff } from '../smoke';
import { alive, FADE, type Slime, slimes } from './haunt';
import { buildBeast } from './kinds';
import { swordLock } from './sword';

declare module './haunt' {
  interface Slime {
    /** number of the last step that was heard */
    stepN?: number;
    /** was drawing back in the last frame */
    windWas?: boolean;
    /** was striking in the last frame */
    strikeWas?: boolean;
    /** the present glow; null for the usual one of its kind */
    glow?: Color | null;
  }
}

/** Updates the models and sounds of all haunts. Runs on guests' devices, too. */
export function showSlimes(dt: number): void {
  let building = false;
  for (const s of slimes) {
    if (!s.rig && !building) {
      // at most one model is built in a frame, because building several at once makes the game stutter
      building = true;
      s.rig = buildBeast(s.kind);
      scene.add(s.rig.root);
    }
    if (!s.rig) continue;
    if (alive(s)) {
      beastPose(s, s.rig, dt);
      beastSounds(s, dt);
    } else fade(s, s.rig, dt);
    beastTint(s);
  }
}

/** Moves a haunt's model, and animates it. */
export const beastPose = hook((s: Slime, rig: AnimalRig, dt: number): void => {
  const { root, body, head, legs, arms, tail, float, floatY = 0 } = rig;
  root.position.set(s.pos.x, 0, s.pos.z);
  root.rotation.y = s.yaw;
  root.scale.setScalar(s.K.scale * (0.4 + 0.6 * s.spawn));

  s.gait = lerp(s.gait, s.moving ? 1 : 0, damp(12, dt));
  if (s.moving) s.walk += dt * 11 * Math.min(1.7, s.K.speed);
  const swing = 0.6 * Math.sin(s.walk) * s.gait;
  legs.forEach(turnLeg, swing);
  body.position.y = legs.length ? 0.05 * Math.abs(Math.sin(s.walk)) * s.gait : 0;
  if (float) float.position.y = floatY + 0.09 * Math.sin(3 * game.time + s.nid);
  if (tail) tail.rotation.y = 0.3 * Math.sin(game.time * (s.moving ? 10 : 3));
  if (s.bite) {
    batter(s, rig);
    return;
  }

  head.rotation.x = s.eating
    ? 0.4 + 0.15 * Math.sin(14 * game.time)
    : 0.05 * Math.sin(2 * s.walk) * s.gait;
  if (arms) for (const arm of arms) arm.rotation.x = lerp(arm.rotation.x, restOf(arm), damp(8, dt));
  body.position.z = lerp(body.position.z, 0, damp(13, dt));
  const quick = s.wind > 0 || s.strikeT > 0 || s.flash > STRUCK;
  body.rotation.x = lerp(body.rotation.x, leanOf(s, rig), damp(quick ? 22 : 8, dt));
});

function turnLeg(this: number, leg: Object3D, i: number) {
  leg.rotation.x = i === 0 || i === 3 ? this : -this;
}

/** Value of `flash` above which a haunt reels from a hit. Stakes set no more than this, so it walks on. */
const STRUCK = 0.06;

/** Returns the body's lean: back when the haunt is hit, stunned or draws back, and forward when it strikes. */
function leanOf(s: Slime, { lean = 0 }: AnimalRig): number {
  if (s.flash > STRUCK) return -0.6;
  if (s.stun > 0) return -0.25 + 0.14 * Math.sin(16 * game.time);
  if (s.wind > 0) return -0.38 + 0.04 * Math.sin(42 * game.time);
  return s.strikeT > 0 ? 0.45 : lean;
}

/** Rotation that each arm was built with. */
const rest = new WeakMap<Object3D, number>();

/** Returns the rotation that an arm was built with. */
function restOf(arm: Object3D): number {
  let turn = rest.get(arm);
  if (turn === undefined) {
    turn = arm.rotation.x;
    rest.set(arm, turn);
  }
  return turn;
}

/** Share of a blow at a fence in which the haunt raises itself. */
const RAISE = 0.68;
/** Share of such a blow in which it comes down. */
const DROP = 0.12;

/** Animates a blow at a fence. */
function batter(s: Slime, { body, head, arms, lean = 0 }: AnimalRig) {
  const raising = s.hitPh < RAISE;
  const up = easeOut(Math.min(1, s.hitPh / RAISE));
  const down = Math.min(1, (s.hitPh - RAISE) / DROP);
  const after = Math.min(1, (s.hitPh - RAISE) / (1 - RAISE));
  for (const arm of arms ?? []) {
    arm.rotation.x = restOf(arm) + (raising ? -2 * up : -2 + 2.6 * down);
  }
  const bow = raising ? lean - 0.45 * up : 0.55 - 0.45 * after;
  body.rotation.x = arms ? 0.6 * bow : bow;
  body.position.z = raising ? -0.06 * up : 0.28 * Math.sin(Math.PI * after);
  head.rotation.x = raising ? -0.25 * up : 0.3;
}

const HIT = new Color(0xffffff);
const GONE = new Color(0.35, 0.3, 0.45);
const AIMED_AT = new Color(0.32, 0.03, 0.03);
/** Glow before a blow, from dark to bright. */
const WRATH = [0.3, 0.425, 0.55, 0.675, 0.8].map((red) => new Color(red, 0.05, 0.02));

/** Returns the colour in which a haunt should glow; null for the usual one of its kind. */
function glowOf(s: Slime): Color | null {
  if (!alive(s)) return GONE;
  if (s.flash > 0) return HIT;
  if (s.wind > 0) return WRATH[Math.round(2 + 2 * Math.sin(30 * game.time))] ?? null;
  return swordLock() === s ? AIMED_AT : null;
}

/** Updates the haunt's glow: white when it is hit, red before it strikes. */
export function beastTint(s: Slime): void {
  const { root, mat } = s.rig ?? {};
  const glow = glowOf(s);
  if (!root || !mat || s.glow === glow) return;
  s.glow = glow;
  if (glow) mat.emissive.copy(glow);
  else mat.emissive.setHex(s.K.emissive);
  repaint(root, mat);
}

/** Animates a defeated haunt: it swells, then spins up into the air and shrinks. */
function fade(s: Slime, { root }: AnimalRig, dt: number) {
  const p = Math.min(1, s.dying / FADE);
  const size = p < 0.2 ? 1 + 0.8 * p : Math.max(0.01, 1.4 * (1 - p));
  root.scale.setScalar(s.K.scale * size);
  root.position.set(s.pos.x, 0.9 * p, s.pos.z);
  root.rotation.y = s.yaw + 5 * p;
  if (Math.random() >= 24 * dt) return;
  const aside = () => 0.7 * (Math.random() - 0.5);
  addPuff(s.pos.x + aside(), 0.3 + 1.3 * p, s.pos.z + aside(), 1.3 * s.K.scale);
}

/** Distances in metres at which a haunt's sounds can be heard. */
const HEARD = { voice: 30, step: 14, wind: 22, strike: 18 };

/** Plays a haunt's voice, steps and blows. */
export function beastSounds(s: Slime, dt: number): void {
  const { pos, K } = s;
  const ghost = K.ghost === true;
  s.voiceT -= dt;
  if (s.voiceT <= 0) {
    s.voiceT = 4 + 5 * Math.random();
    const out = at(pos.x, pos.z, HEARD.voice);
    const name = K.voices[Math.floor(Math.random() * K.voices.length)] ?? 'moan';
    if (out) sfx[name](out);
  }
  const step = Math.floor(s.walk / Math.PI);
  if (step !== s.stepN && s.moving && !ghost) {
    const out = at(pos.x, pos.z, HEARD.step);
    if (out) sfx[K.step ?? 'thud'](out);
  }
  s.stepN = step;

  const winds = s.wind > 0;
  if (winds && !s.windWas) {
    const out = at(pos.x, pos.z, HEARD.wind);
    if (out) sfx.windup(ghost, out);
  }
  s.windWas = winds;
  const strikes = s.strikeT > 0;
  if (strikes && !s.strikeWas) {
    const out = at(pos.x, pos.z, HEARD.strike);
    if (out) sfx.whoosh(out);
  }
  s.strikeWas = strikes;
}
