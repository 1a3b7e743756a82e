// A line as people of a small, merry world say it: real syllables, sung more than spoken, each at the
// moment at which its letters appear in the bubble.
import { spawnSync } from 'node:child_process';

const RATE = 22050;
const VOWELS = 'aeiouáéíóúâêôãõàü';
const SYLLABLE = new RegExp(
  `[^${VOWELS}\\s\\d.,!?…:;"()-]*[${VOWELS}]+(?:[nmrsl](?![${VOWELS}h]))?`,
  'g',
);

/** Chance that is the same each time for a text. */
function chanceOf(text) {
  let h = 2166136261;
  for (const letter of text) h = Math.imul(h ^ letter.codePointAt(0), 16777619);
  return () => {
    h = Math.imul(h ^ (h >>> 15), 2246822507);
    h = Math.imul(h ^ (h >>> 13), 3266489909);
    h ^= h >>> 16;
    return (h >>> 0) / 4294967296;
  };
}

const spoken = new Map();

/** One syllable from the machine, without the silence around it. */
function syllable(text, { variant, pitch }) {
  const key = `${variant} ${pitch} ${text}`;
  const known = spoken.get(key);
  if (known) return known;
  const args = ['-v', `pt-br+${variant}`, '-p', `${pitch}`, '-s', '190', '--stdout', text];
  const { stdout, error } = spawnSync('espeak-ng', args, { maxBuffer: 1e8 });
  if (error) throw error;
  const samples = new Float32Array((stdout.length - 44) >> 1);
  for (let i = 0; i < samples.length; i++) samples[i] = stdout.readInt16LE(44 + 2 * i) / 32768;
  let from = 0;
  let to = samples.length - 1;
  while (from < to && Math.abs(samples[from]) < 0.02) from++;
  while (to > from && Math.abs(samples[to]) < 0.02) to--;
  const cut = samples.slice(from, to + 1);
  spoken.set(key, cut);
  return cut;
}

/** Lays one sound into the line, higher or lower, with soft ends. */
function lay(line, sound, at, seconds, speed, loud) {
  const n = Math.min(Math.floor(seconds * RATE), Math.floor(sound.length / speed));
  const start = Math.floor(at * RATE);
  const rise = 0.006 * RATE;
  const fall = Math.min(n / 2, 0.05 * RATE);
  for (let i = 0; i < n && start + i < line.length; i++) {
    const p = i * speed;
    const k = Math.floor(p);
    const value = (sound[k] ?? 0) + ((sound[k + 1] ?? 0) - (sound[k] ?? 0)) * (p - k);
    line[start + i] += value * loud * Math.min(1, i / rise, (n - i) / fall);
  }
}

/** Steps of the tune in which everybody speaks, in half tones. */
const TUNE = [-3, 0, 0, 2, 4, 5];

/** The pitch of a syllable: a little tune, up at questions, down at the end of a sentence. */
function melody(text, at, end, next) {
  const rest = text.slice(at);
  const stop = rest.search(/[.!?…]/);
  const near = stop >= 0 && stop < 6;
  const up = near && rest[stop] === '?' ? 5 : near ? -3 : 0;
  const begins = at === 0 || /[\s]/.test(text[at - 1] ?? ' ') ? 1 : 0;
  return (
    TUNE[Math.floor(next() * TUNE.length)] * 0.55 +
    up +
    begins +
    (rest[stop] === '!' ? 1.5 : 0) -
    at / end
  );
}

/** The line as an mp3; `cast` is who says it. */
export function babble(text, cast, id) {
  const next = chanceOf(`${cast.variant}${id}${text}`);
  const seconds = Math.max(1.6, 0.065 * text.length);
  const line = new Float32Array(Math.ceil((seconds + 0.05) * RATE));
  const low = text.toLowerCase();
  const found = [...low.matchAll(SYLLABLE)];
  found.forEach(({ 0: part, index }, i) => {
    const at = (0.88 * seconds * index) / text.length;
    const then = found[i + 1] ? (0.88 * seconds * found[i + 1].index) / text.length : at + 0.3;
    const long = Math.min(0.3, Math.max(0.11, (then - at) * 1.18));
    const speed = cast.size * 2 ** (melody(low, index, text.length, next) / 12);
    lay(line, syllable(part, cast), at, long, speed, 0.75 + 0.25 * next());
  });
  const filters = [
    `highpass=f=${cast.low ?? 110}`,
    `lowpass=f=${cast.bright ?? 5200}`,
    'equalizer=f=2900:t=q:w=1.2:g=-4', // the machine's edge
    'equalizer=f=420:t=q:w=1:g=2.5', // warmth
    'acompressor=threshold=0.12:ratio=3:attack=4:release=90',
    'aecho=0.9:0.6:17|29:0.13|0.08', // a small room
    'apad=whole_dur=8', // a line of two seconds is too short to be measured
    'loudnorm=I=-19:TP=-2:LRA=7',
    `atrim=0:${seconds.toFixed(3)}`,
  ];
  const input = ['-f', 'f32le', '-ar', `${RATE}`, '-ac', '1', '-i', '-'];
  const output = ['-ar', '24000', '-c:a', 'libmp3lame', '-b:a', '24k', '-f', 'mp3', '-'];
  const done = spawnSync(
    'ffmpeg',
    ['-hide_banner', '-loglevel', 'error', ...input, '-af', filters.join(','), ...output],
    { input: Buffer.from(line.buffer), maxBuffer: 1e8 },
  );
  if (done.error) throw done.error;
  if (done.status) throw new Error(done.stderr.toString());
  return done.stdout;
}
