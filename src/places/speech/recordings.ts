import { audio } from '../../engine/sound/audio';
import { lineOf } from './lines';

/** Seconds of decoded speech that are kept: some 8 MB. */
const FALA_RAM = 40;

/** Decoded recordings by voice and line, the least used first; null: it didn't load. */
const kept = new Map<string, AudioBuffer | null>();
/** Those on their way. */
const coming = new Map<string, Promise<AudioBuffer | null>>();

export const fileOf = (voice: string, id: string) => `audio/${voice}/${id}.mp3`;

/** The recording of a line; null when there is none, or no sound yet. */
export async function falaLoad(voice: string, id: string): Promise<AudioBuffer | null> {
  const key = `${voice}/${id}`;
  const known = kept.get(key);
  if (known !== undefined) {
    kept.delete(key); // and in again, as the one used last
    kept.set(key, known);
    return known;
  }
  const { ctx } = audio;
  if (!ctx) return null;
  const load = coming.get(key) ?? fetchLine(ctx, key, voice, id);
  coming.set(key, load);
  return load;
}

async function fetchLine(ctx: AudioContext, key: string, voice: string, id: string) {
  let sound: AudioBuffer | null = null;
  try {
    const reply = await fetch(fileOf(voice, id));
    if (reply.ok) sound = await ctx.decodeAudioData(await reply.arrayBuffer());
  } catch {
    // the bubble tells it without a voice
  }
  coming.delete(key);
  kept.set(key, sound);
  falaTrim();
  return sound;
}

/** Forgets the recordings used longest ago, until the rest is short enough. */
function falaTrim() {
  const sounds = [...kept].flatMap(([key, sound]) => (sound ? [{ key, dur: sound.duration }] : []));
  let sum = sounds.reduce((all, { dur }) => all + dur, 0);
  while (sum > FALA_RAM && sounds.length > 1) {
    const { key, dur } = sounds.shift() as { key: string; dur: number };
    kept.delete(key);
    sum -= dur;
  }
}

/** Loads with what somebody will call the player first. */
export function falaPreload(voice: string): void {
  for (const id of ['chama', 'oi1', 'oi2']) if (lineOf(voice, id)) void falaLoad(voice, id);
}
