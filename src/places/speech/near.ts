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

/** Distance in metres at which a character notices the player. */
const FALA_SEE = 14;
/** Distance in metres at which a character starts a conversation. */
const FALA_NEAR = 3.6;
/** Distance in metres at which a conversation ends, because the player has walked away. */
const FALA_LEAVE = 7.5;
/** Minimum seconds between two calls to the player. */
const FALA_CALL_CD = 45;
/** Minimum seconds between two conversations that start without a key press. */
const FALA_NEAR_CD = 25;
/** Distance in metres at which a character's first lines are preloaded. */
const READY = 45;

/** A character's conversation. Its functions are hooks, so that later modules can put their own topics first. */
export interface FalaBrain {
  /** true if the character has something for the player, like a mission */
  temAlgo(): boolean;
  /** starts the conversation: the player has come close, or tapped the character */
  conversa(w: Talker): void;
}

/** The conversations of all characters who talk with the player, by voice. */
export const FALA_BRAIN: Record<string, FalaBrain> = {};

/** A character who calls the player and talks with them. */
export interface Talker extends Speaker {
  rig: FarmerRig;
  /** the player has been noticed, and is close enough for a conversation */
  saw?: boolean;
  nearIn?: boolean;
  /** seconds until the character may call again, and start a conversation again */
  callT?: number;
  nearT?: number;
  preload?: boolean;
}

export const brainOf = (w: Speaker): FalaBrain | undefined =>
  Object.hasOwn(FALA_BRAIN, w.voz) ? FALA_BRAIN[w.voz] : undefined;

const GREETINGS = ['oi1', 'oi2'] as const;
export const greeting = () => pick(GREETINGS);

/** Updates a character who talks, once a frame: they call the player from afar, and talk when the player is close. */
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
  // from afar, wait until no banner covers the bubble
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

// the prompt to talk is inactive while somebody speaks or waits for an answer
useHere.wrap((inner) => () => {
  const here = inner();
  return here?.verb === 'Conversar' && inTalk() ? { ...here, idle: true } : here;
});

/** The player taps a character, or presses the use key beside them. */
export function falaTap(w: Talker): void {
  const brain = brainOf(w);
  if (!brain) return;
  initAudio();
  if (hearsOut(w)) return;
  w.nearT = FALA_NEAR_CD;
  w.nearIn = true;
  brain.conversa(w);
}

/** Moves arms and body while a character speaks. */
export function gesture(w: Talker): void {
  const { armR, armL, body } = w.rig;
  const s = game.time;
  const line = saying(w);
  if (!line) {
    for (const joint of [armL.rotation, body.rotation]) joint.x *= 0.85;
    armR.rotation.z *= 0.85; // the module that animates this character lowers the arm's other axis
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
