// Generates a spoken line. The characters say the text's syllables one by one, in a merry sing-song. Each syllable
// sounds at the moment at which its letters appear in the speech bubble.
import { spawnSync } from 'node:child_process';

const SAMPLE_RATE = 22050;
const VOWELS = 'aeiouáéíóúâêôãõàü';
const SYLLABLE_PATTERN = new RegExp(
  `[^${VOWELS}\\s\\d.,!?…:;"()-]*[${VOWELS}]+(?:[nmrsl](?![${VOWELS}h]))?`,
  'g',
);

/** Returns a random generator that gives the same numbers for the same text. */
function createRandom(text) {
  let hash = 2166136261;
  for (const letter of text) hash = Math.imul(hash ^ letter.codePointAt(0), 16777619);
  return () => {
    hash = Math.imul(hash ^ (hash >>> 15), 2246822507);
    hash = Math.imul(hash ^ (hash >>> 13), 3266489909);
    hash ^= hash >>> 16;
    return (hash >>> 0) / 4294967296;
  };
}

const syllableCache = new Map();

/** Returns a syllable's samples, spoken by espeak-ng, without the silence around it. */
function speakSyllable(text, { variant, pitch }) {
  const key = `${variant} ${pitch} ${text}`;
  const cachedSyllable = syllableCache.get(key);
  if (cachedSyllable) return cachedSyllable;
  const args = ['-v', `pt-br+${variant}`, '-p', `${pitch}`, '-s', '190', '--stdout', text];
  const { stdout, error } = spawnSync('espeak-ng', args, { maxBuffer: 1e8 });
  if (error) throw error;
  const samples = new Float32Array((stdout.length - 44) >> 1);
  for (let i = 0; i < samples.length; i++) samples[i] = stdout.readInt16LE(44 + 2 * i) / 32768;
  let firstLoudIndex = 0;
  let lastLoudIndex = samples.length - 1;
  while (firstLoudIndex < lastLoudIndex && Math.abs(samples[firstLoudIndex]) < 0.02)
    firstLoudIndex++;
  while (lastLoudIndex > firstLoudIndex && Math.abs(samples[lastLoudIndex]) < 0.02) lastLoudIndex--;
  const trimmedSamples = samples.slice(firstLoudIndex, lastLoudIndex + 1);
  syllableCache.set(key, trimmedSamples);
  return trimmedSamples;
}

/** Adds a syllable to the line's samples. A higher `playbackSpeed` raises its pitch. */
function mixSyllable(lineSamples, syllableSamples, startSeconds, seconds, playbackSpeed, volume) {
  const sampleCount = Math.min(
    Math.floor(seconds * SAMPLE_RATE),
    Math.floor(syllableSamples.length / playbackSpeed),
  );
  const startIndex = Math.floor(startSeconds * SAMPLE_RATE);
  const attackLength = 0.006 * SAMPLE_RATE;
  const releaseLength = Math.min(sampleCount / 2, 0.05 * SAMPLE_RATE);
  for (let i = 0; i < sampleCount && startIndex + i < lineSamples.length; i++) {
    const position = i * playbackSpeed;
    const sampleIndex = Math.floor(position);
    const value =
      (syllableSamples[sampleIndex] ?? 0) +
      ((syllableSamples[sampleIndex + 1] ?? 0) - (syllableSamples[sampleIndex] ?? 0)) *
        (position - sampleIndex);
    lineSamples[startIndex + i] +=
      value * volume * Math.min(1, i / attackLength, (sampleCount - i) / releaseLength);
  }
}

/** Pitches in semitones, one of which is chosen at random for each syllable. */
const SYLLABLE_PITCHES = [-3, 0, 0, 2, 4, 5];

/** Returns a syllable's pitch in semitones: random, but higher before a question mark, and lower before a full stop. */
function pitchShift(text, letterIndex, textLength, random) {
  const remainingText = text.slice(letterIndex);
  const sentenceEnd = remainingText.search(/[.!?…]/);
  const isNearEnd = sentenceEnd >= 0 && sentenceEnd < 6;
  const sentenceEndShift = isNearEnd && remainingText[sentenceEnd] === '?' ? 5 : isNearEnd ? -3 : 0;
  const wordStartShift = letterIndex === 0 || /[\s]/.test(text[letterIndex - 1] ?? ' ') ? 1 : 0;
  return (
    SYLLABLE_PITCHES[Math.floor(random() * SYLLABLE_PITCHES.length)] * 0.55 +
    sentenceEndShift +
    wordStartShift +
    (remainingText[sentenceEnd] === '!' ? 1.5 : 0) -
    letterIndex / textLength
  );
}

/** Returns the line as an mp3 file, in the speaker's voice. */
export function createVoiceLine(text, speaker, lineId) {
  const random = createRandom(`${speaker.variant}${lineId}${text}`);
  const seconds = Math.max(1.6, 0.065 * text.length);
  const lineSamples = new Float32Array(Math.ceil((seconds + 0.05) * SAMPLE_RATE));
  const lowerCaseText = text.toLowerCase();
  const syllables = [...lowerCaseText.matchAll(SYLLABLE_PATTERN)];
  syllables.forEach(({ 0: syllableText, index }, syllableIndex) => {
    const startSeconds = (0.88 * seconds * index) / text.length;
    const nextStart = syllables[syllableIndex + 1]
      ? (0.88 * seconds * syllables[syllableIndex + 1].index) / text.length
      : startSeconds + 0.3;
    const duration = Math.min(0.3, Math.max(0.11, (nextStart - startSeconds) * 1.18));
    const playbackSpeed =
      speaker.size * 2 ** (pitchShift(lowerCaseText, index, text.length, random) / 12);
    mixSyllable(
      lineSamples,
      speakSyllable(syllableText, speaker),
      startSeconds,
      duration,
      playbackSpeed,
      0.75 + 0.25 * random(),
    );
  });
  const filters = [
    `highpass=f=${speaker.minFrequency ?? 110}`,
    `lowpass=f=${speaker.maxFrequency ?? 5200}`,
    'equalizer=f=2900:t=q:w=1.2:g=-4', // softens the synthetic sound
    'equalizer=f=420:t=q:w=1:g=2.5', // adds warmth
    'acompressor=threshold=0.12:ratio=3:attack=4:release=90',
    'aecho=0.9:0.6:17|29:0.13|0.08', // echo of a small room
    'apad=whole_dur=8', // `loudnorm` can't measure lines as short as two seconds
    'loudnorm=I=-19:TP=-2:LRA=7',
    `atrim=0:${seconds.toFixed(3)}`,
  ];
  const inputOptions = ['-f', 'f32le', '-ar', `${SAMPLE_RATE}`, '-ac', '1', '-i', '-'];
  const outputOptions = ['-ar', '24000', '-c:a', 'libmp3lame', '-b:a', '24k', '-f', 'mp3', '-'];
  const result = spawnSync(
    'ffmpeg',
    [
      '-hide_banner',
      '-loglevel',
      'error',
      ...inputOptions,
      '-af',
      filters.join(','),
      ...outputOptions,
    ],
    { input: Buffer.from(lineSamples.buffer), maxBuffer: 1e8 },
  );
  if (result.error) throw result.error;
  if (result.status) throw new Error(result.stderr.toString());
  return result.stdout;
}
