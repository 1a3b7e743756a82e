import { game } from '../../engine/core/game';
import { pick } from '../../engine/core/random';
import type { FarmerRig } from '../../engine/models/rigs';
import { placeFree } from '../../engine/page/says';
import { audio, initAudio } from '../../engine/sound/audio';
import { useHere } from '../../shell/controls/use/uses';
import { forgetAnswers, hasAnswers } from './answers';
import type { Speaker } from './lines';
import { falaPreload } from './recordings';
import { CALLS, falaSay, hearsOut, inTalk, onlyCalls, saying } from './say';

/** Metres at which somebody notices the player, speaks to him, and lets him go. */
const FALA_SEE = 14;
const FALA_NEAR = 3.6;
const FALA_LEAVE = 7.5;
/** Seconds between two calls, and between two talks that begin by themselves. */
const FALA_CALL_CD = 45;
const FALA_NEAR_CD = 25;
/** Metres at which his first words are loaded. */
const READY = 45;

/** What somebody has to say. Looked up at each use, so that later rooms can put theirs before it. */
export interface FalaBrain {
  /** there is something for the player */
  temAlgo(): boolean;
  /** he has come, or was tapped */
  conversa(w: Talker): void;
}

/** Those who talk with the player, by their voice. */
export const FALA_BRAIN: Record<string, FalaBrain> = {};

/** Somebody who calls the player and talks with him. */
export interface Talker extends Speaker {
  rig: FarmerRig;
  /** the player is in sight, and close by */
  saw?: boolean;
  nearIn?: boolean;
  /** seconds until he calls again, and begins to talk again by himself */
  callT?: number;
  nearT?: number;
  preload?: boolean;
}

export const brainOf = (w: Speaker): FalaBrain | undefined =>
  Object.hasOwn(FALA_BRAIN, w.voz) ? FALA_BRAIN[w.voz] : undefined;

const GREETINGS = ['oi1', 'oi2'] as const;
export const greeting = () => pick(GREETINGS);

/** Follows the player who comes and goes; `d` metres away. */
export function falaNpc(w: Talker, d: number, dt: number): void {
  const brain = brainOf(w);
  if (!brain) return;
  if (d < READY && !w.preload && audio.ctx) {
    w.preload = true;
    falaPreload(w.voz);
  }
  w.callT = Math.max(0, (w.callT ?? 0) - dt);
  w.nearT = Math.max(0, (w.nearT ?? 0) - dt);
  const free = !hasAnswers(w) && game.state === 'playing';
  // from afar he waits until the day's titles have gone: who isn't heard has called in vain
  if (!w.saw && d < FALA_SEE && (d < FALA_NEAR || placeFree('saysTop'))) {
    w.saw = true;
    if (d > FALA_NEAR && !w.callT && !saying(w) && free) {
      w.callT = FALA_CALL_CD;
      falaSay(w, brain.temAlgo() ? 'chama' : greeting());
    }
  } else if (w.saw && d > FALA_SEE + 4) w.saw = false;

  if (!w.nearIn && d < FALA_NEAR) {
    w.nearIn = true;
    if (!w.nearT && onlyCalls(w) && free) {
      w.nearT = FALA_NEAR_CD;
      brain.conversa(w);
    }
  } else if (w.nearIn && d > FALA_LEAVE) {
    w.nearIn = false;
    forgetAnswers(w);
  }
  gesture(w);
}

// while somebody speaks, or waits for an answer, there is nothing to press again
useHere.wrap((inner) => () => {
  const here = inner();
  return here?.verb === 'Conversar' && inTalk() ? { ...here, idle: true } : here;
});

/** The player taps somebody, or uses what is near beside him. */
export function falaTap(w: Talker): void {
  const brain = brainOf(w);
  if (!brain) return;
  initAudio();
  if (hearsOut(w)) return;
  w.nearT = FALA_NEAR_CD;
  w.nearIn = true;
  brain.conversa(w);
}

/** Hands and body while he speaks. */
export function gesture(w: Talker): void {
  const { armR, armL, body } = w.rig;
  const s = game.time;
  const line = saying(w);
  if (!line) {
    for (const joint of [armL.rotation, body.rotation]) joint.x *= 0.85;
    armR.rotation.z *= 0.85; // whoever he is brings it down
    return;
  }
  if (line.id === 'chama') {
    armR.rotation.x = -1.55 + 0.45 * Math.sin(9 * s);
    armR.rotation.z = -0.25;
    body.rotation.x = -0.06;
  } else if (CALLS.includes(line.id)) {
    armR.rotation.x = -2.7 + 0.35 * Math.sin(11 * s);
    armR.rotation.z = 0;
  } else {
    armR.rotation.x = -0.55 + 0.28 * Math.sin(5.3 * s);
    armR.rotation.z = -0.1;
    armL.rotation.x = -0.25 + 0.18 * Math.sin(4.1 * s + 1);
    body.rotation.x = 0.035 * Math.sin(7.5 * s);
  }
}
