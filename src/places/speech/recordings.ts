import { audio } from '../../engine/sound/audio';
import { lineText } from './lines';

/** Maximum seconds of decoded recordings in the cache, about 8 MB. */
const FALA_RAM = 40;

/** Cache of decoded recordings by "voice/line", least recently used first; null if a recording couldn't be loaded. */
const recordings = new Map<string, AudioBuffer | null>();
/** Recordings that are being loaded. */
const loading = new Map<string, Promise<AudioBuffer | null>>();

export const recordingUrl = (voice: string, id: string) => `audio/${voice}/${id}.mp3`;

/** Loads a line's recording; null if there is none, or if sound isn't available yet. */
export async function falaLoad(voice: string, id: string): Promise<AudioBuffer | null> {
  const key = `${voice}/${id}`;
  const known = recordings.get(key);
  if (known !== undefined) {
    recordings.delete(key); // moves it to the end, as the most recently used
    recordings.set(key, known);
    return known;
  }
  const { ctx } = audio;
  if (!ctx) return null;
  const load = loading.get(key) ?? fetchLine(ctx, key, voice, id);
  loading.set(key, load);
  return load;
}

async function fetchLine(ctx: AudioContext, key: string, voice: string, id: string) {
  let sound: AudioBuffer | null = null;
  try {
    const reply = await fetch(recordingUrl(voice, id));
    if (reply.ok) sound = await ctx.decodeAudioData(await reply.arrayBuffer());
  } catch {
    // the line is shown without a voice
  }
  loading.delete(key);
  recordings.set(key, sound);
  falaTrim();
  return sound;
}

/** Removes the least recently used recordings until the cache is within its limit. */
function falaTrim() {
  const sounds = [...recordings].flatMap(([key, sound]) =>
    sound ? [{ key, dur: sound.duration }] : [],
  );
  let sum = sounds.reduce((all, { dur }) => all + dur, 0);
  while (sum > FALA_RAM && sounds.length > 1) {
    const { key, dur } = sounds.shift() as { key: string; dur: number };
    recordings.delete(key);
    sum -= dur;
  }
}

/** Preloads the lines with which a character first calls the player. */
export function falaPreload(voice: string): void {
  for (const id of ['chama', 'oi1', 'oi2']) if (lineText(voice, id)) void falaLoad(voice, id);
}
