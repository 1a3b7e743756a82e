import { audio } from '../../engine/sound/audio';
import { lineText } from './lines';

/** Maximum seconds of decoded recordings in the cache, about 8 MB. */
const FALA_RAM = 40;

/** Cache of decoded recordings by "voice/line", least recently used first; null if a recording couldn't be loaded. */
const recordings = new Map<string, AudioBuffer | null>();
/** Recordings that are being loaded. */
const pendingRecordings = new Map<string, Promise<AudioBuffer | null>>();

export const recordingUrl = (voice: string, id: string) => `audio/${voice}/${id}.mp3`;

/** Loads a line's recording. Returns null if there is none, or if sound isn't available yet. */
export async function falaLoad(voice: string, id: string): Promise<AudioBuffer | null> {
  const key = `${voice}/${id}`;
  const cached = recordings.get(key);
  if (cached !== undefined) {
    recordings.delete(key); // moves it to the end, as the most recently used
    recordings.set(key, cached);
    return cached;
  }
  const { ctx } = audio;
  if (!ctx) return null;
  const loadingSound = pendingRecordings.get(key) ?? fetchLine(ctx, key, voice, id);
  pendingRecordings.set(key, loadingSound);
  return loadingSound;
}

async function fetchLine(ctx: AudioContext, key: string, voice: string, id: string) {
  let sound: AudioBuffer | null = null;
  try {
    const response = await fetch(recordingUrl(voice, id));
    if (response.ok) sound = await ctx.decodeAudioData(await response.arrayBuffer());
  } catch {
    // loading or decoding failed: `say.ts` then tries to play the file in an audio element
  }
  pendingRecordings.delete(key);
  recordings.set(key, sound);
  falaTrim();
  return sound;
}

/** Removes the least recently used recordings until the cache is within its limit. */
function falaTrim() {
  const sounds = [...recordings].flatMap(([key, sound]) =>
    sound ? [{ key, duration: sound.duration }] : [],
  );
  let totalDuration = sounds.reduce((sum, { duration }) => sum + duration, 0);
  while (totalDuration > FALA_RAM && sounds.length > 1) {
    const { key, duration } = sounds.shift() as { key: string; duration: number };
    recordings.delete(key);
    totalDuration -= duration;
  }
}

/** Preloads the recordings with which a character first calls the player. */
export function falaPreload(voice: string): void {
  for (const id of ['chama', 'oi1', 'oi2']) if (lineText(voice, id)) void falaLoad(voice, id);
}
