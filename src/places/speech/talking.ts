import { game } from '../../engine/core/game';
import { pick } from '../../engine/core/random';
import type { FarmerRig } from '../../engine/models/rigs';
import { isMessageAreaFree } from '../../engine/page/messages';
import { audio, initAudio } from '../../engine/sound/audio';
import { findUseAction } from '../../shell/controls/use/action-finders';
import { isAwaitingAnswer, removeAnswers } from './answers';
import type { Speaker } from './lines';
import { falaPreload } from './recordings';
import {
  CALL_LINES,
  falaSay,
  isAnybodyTalking,
  isInterruptible,
  lineSpokenBy,
  refuseTalkIfBusy,
} from './say';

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
const PRELOAD_DISTANCE = 45;

/** A character's conversation. Its functions are hooks, so that other modules can put their own topics first. */
export interface FalaBrain {
  /** true if the character has something for the player, such as a mission */
  hasNews(): boolean;
  /** called when the player has come close or tapped the character */
  startConversation(character: ConversationPartner): void;
}

/** The conversations of all characters who talk with the player, by the key of the character's voice. */
export const FALA_BRAIN: Record<string, FalaBrain> = {};

/** A speaker who calls the player from afar, and has conversations in which the player chooses answers. */
export interface ConversationPartner extends Speaker {
  rig: FarmerRig;
  hasSeenPlayer?: boolean;
  /** true while the player is close enough for a conversation */
  isPlayerNear?: boolean;
  /** seconds until the character may shout to the player from afar again */
  shoutDelay?: number;
  /** seconds until the character may start a conversation again */
  talkDelay?: number;
  /** true once the recordings of the first lines are requested */
  isPreloaded?: boolean;
}

export const findConversation = (character: Speaker): FalaBrain | undefined =>
  Object.hasOwn(FALA_BRAIN, character.voice) ? FALA_BRAIN[character.voice] : undefined;

const GREETINGS = ['oi1', 'oi2'] as const;
export const randomGreeting = () => pick(GREETINGS);

/** Runs in every frame. Lets a character call the player from afar, and start to talk when the player is close. */
export function falaNpc(character: ConversationPartner, distance: number, dt: number): void {
  const conversation = findConversation(character);
  if (!conversation) return;
  if (distance < PRELOAD_DISTANCE && !character.isPreloaded && audio.ctx) {
    character.isPreloaded = true;
    falaPreload(character.voice);
  }
  character.shoutDelay = Math.max(0, (character.shoutDelay ?? 0) - dt);
  character.talkDelay = Math.max(0, (character.talkDelay ?? 0) - dt);
  const canTalk = !isAwaitingAnswer(character) && game.state === 'playing';
  // from afar, wait until no message at the top of the screen (`saysTop`) covers the speech bubble
  if (
    !character.hasSeenPlayer &&
    distance < FALA_SEE &&
    (distance < FALA_NEAR || isMessageAreaFree('saysTop'))
  ) {
    character.hasSeenPlayer = true;
    if (distance > FALA_NEAR && !character.shoutDelay && !lineSpokenBy(character) && canTalk) {
      character.shoutDelay = FALA_CALL_CD;
      falaSay(character, conversation.hasNews() ? 'chama' : randomGreeting());
    }
  } else if (character.hasSeenPlayer && distance > FALA_SEE + 4) character.hasSeenPlayer = false;

  if (!character.isPlayerNear && distance < FALA_NEAR) {
    character.isPlayerNear = true;
    if (!character.talkDelay && isInterruptible(character) && canTalk) {
      character.talkDelay = FALA_NEAR_CD;
      conversation.startConversation(character);
    }
  } else if (character.isPlayerNear && distance > FALA_LEAVE) {
    character.isPlayerNear = false;
    removeAnswers(character);
  }
  animateSpeech(character);
}

// on touch screens, the button to talk is dimmed while somebody speaks or waits for an answer
findUseAction.wrap((inner) => () => {
  const use = inner();
  return use?.buttonLabel === 'Conversar' && isAnybodyTalking() ? { ...use, isDimmed: true } : use;
});

/** Called when the player taps a character, or presses the use key near one. */
export function falaTap(character: ConversationPartner): void {
  const conversation = findConversation(character);
  if (!conversation) return;
  initAudio();
  if (refuseTalkIfBusy(character)) return;
  character.talkDelay = FALA_NEAR_CD;
  character.isPlayerNear = true;
  conversation.startConversation(character);
}

/** Moves arms and body while a character speaks. */
export function animateSpeech(character: ConversationPartner): void {
  const { armR, armL, body } = character.rig;
  const time = game.time;
  const line = lineSpokenBy(character);
  if (!line) {
    for (const joint of [armL.rotation, body.rotation]) joint.x *= 0.85;
    armR.rotation.z *= 0.85; // `rotation.x` is reset by the module that animates this character
    return;
  }
  if (line.id === 'chama') {
    armR.rotation.x = -1.55 + 0.45 * Math.sin(9 * time);
    armR.rotation.z = -0.25;
    body.rotation.x = -0.06;
  } else if (CALL_LINES.includes(line.id)) {
    armR.rotation.x = -2.7 + 0.35 * Math.sin(11 * time);
    armR.rotation.z = 0;
  } else {
    armR.rotation.x = -0.55 + 0.28 * Math.sin(5.3 * time);
    armR.rotation.z = -0.1;
    armL.rotation.x = -0.25 + 0.18 * Math.sin(4.1 * time + 1);
    body.rotation.x = 0.035 * Math.sin(7.5 * time);
  }
}
