import { AREA, inWorld } from '../../places/inner/areas';
import { falaGuest } from '../../places/neighbours/tonico';
import { porto, portoFala } from '../../places/port/port';
import { shakeAnswers } from '../../places/speech/answers';
import { byFigureThere, type Speaker } from '../../places/speech/lines';
import { talksWith } from '../../places/speech/say';
import { campOfertaDe, campStep } from './chain';
import { campOferta, campRecebe } from './talk';

// The port's people who take part in the chain.

const CAMP_PORTO: Record<number, string> = { 0: 'bento', 3: 'lourdes' };
/** Seconds for which somebody stands still and listens. */
export const LISTENS = 9;

const speakers = new Map<string, Speaker & { giver: string }>();

/** Somebody of the port as he speaks, with a voice of that name. */
export function portSpeaker(i: number, voz: string): Speaker | null {
  const npc = porto.npcs[i];
  if (!npc) return null;
  const known = speakers.get(voz);
  if (known) return known;
  const made = {
    voz,
    nome: npc.d.name,
    headY: 2.7,
    giver: `porto:${i}`,
    at: () => inWorld(AREA.porto, npc.x, npc.z),
    seen: byFigureThere(npc.rig.root),
  };
  speakers.set(voz, made);
  return made;
}

/** He speaks with the player, or waits for an answer, in whichever of his voices. */
export const portTalks = (i: number) =>
  [...speakers.values()].some((w) => w.giver === `porto:${i}` && talksWith(w));

/** He has an offer of the chain, or waits for its goods. */
export const campPortoTem = (i: number) =>
  Object.hasOwn(CAMP_PORTO, i) &&
  (campStep()?.who === `porto:${i}` || campOfertaDe(`porto:${i}`) !== null);

/** He speaks of the chain; false when he has nothing to say of it. */
export function campPortoFala(i: number): boolean {
  const w = CAMP_PORTO[i] && !falaGuest() ? portSpeaker(i, CAMP_PORTO[i]) : null;
  const npc = porto.npcs[i];
  if (!w || !npc || !campPortoTem(i)) return false;
  npc.talk = LISTENS;
  if (portTalks(i)) {
    shakeAnswers();
    return true;
  }
  const step = campStep();
  const offer = campOfertaDe(`porto:${i}`);
  if (step?.who === `porto:${i}`) campRecebe(w, step);
  else if (offer) campOferta(w, offer);
  return true;
}
portoFala.wrap((inner) => (i) => void (campPortoFala(i) || inner(i)));
