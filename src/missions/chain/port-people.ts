import { AREA, areaToWorld } from '../../places/inner/areas';
import { porto, portoFala } from '../../places/port/port';
import { shakeAnswerButtons } from '../../places/speech/answers';
import { makeAwayVisibilityCheck, type Speaker } from '../../places/speech/lines';
import { isTalking } from '../../places/speech/say';
import { campOfertaDe, campStep } from './chain';
import { campOferta, receiveGoods } from './talk';

// The people of the port who take part in the chain of missions.

/** Voices of the people in the port who give missions, by their index. */
const CAMP_PORTO: Record<number, string> = { 0: 'bento', 3: 'lourdes' };
/** Seconds for which a person in the port stands still after the player has spoken to them. */
export const LISTENING_TIME = 9;

const speakersByVoice = new Map<string, Speaker & { giver: string }>();

/** Returns a person of the port as a speaker with the given voice. */
export function portSpeaker(personIndex: number, voice: string): Speaker | null {
  const person = porto.people[personIndex];
  if (!person) return null;
  const knownSpeaker = speakersByVoice.get(voice);
  if (knownSpeaker) return knownSpeaker;
  const speaker = {
    voice,
    name: person.def.name,
    bubbleY: 2.7,
    giver: `porto:${personIndex}`,
    getPosition: () => areaToWorld(AREA.porto, person.x, person.z),
    isVisible: makeAwayVisibilityCheck(person.rig.root),
  };
  speakersByVoice.set(voice, speaker);
  return speaker;
}

/**
 * True if the person is talking with the player or waiting for an answer. Checks all their speakers: a person has one
 * for missions and another for orders.
 */
export const isTalkingInPort = (personIndex: number) =>
  [...speakersByVoice.values()].some(
    (speaker) => speaker.giver === `porto:${personIndex}` && isTalking(speaker),
  );

/** True if the person has a mission to offer, or waits for the goods of the current step. */
export const campPortoTem = (personIndex: number) =>
  Object.hasOwn(CAMP_PORTO, personIndex) &&
  (campStep()?.recipient === `porto:${personIndex}` ||
    campOfertaDe(`porto:${personIndex}`) !== null);

/** Lets the person talk about the chain of missions. Returns false if they have nothing to say about it. */
export function campPortoFala(personIndex: number): boolean {
  const speaker = CAMP_PORTO[personIndex]
    ? portSpeaker(personIndex, CAMP_PORTO[personIndex])
    : null;
  const person = porto.people[personIndex];
  if (!speaker || !person || !campPortoTem(personIndex)) return false;
  person.talk = LISTENING_TIME;
  if (isTalkingInPort(personIndex)) {
    shakeAnswerButtons();
    return true;
  }
  const step = campStep();
  const offer = campOfertaDe(`porto:${personIndex}`);
  if (step?.recipient === `porto:${personIndex}`) receiveGoods(speaker, step);
  else if (offer) campOferta(speaker, offer);
  return true;
}
portoFala.wrap((inner) => (personIndex) => void (campPortoFala(personIndex) || inner(personIndex)));
