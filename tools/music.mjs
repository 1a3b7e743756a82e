#!/usr/bin/env node
// Generates the game's music and writes it to public/audio/musica. Needs ffmpeg, but no npm packages.
//
//   node tools/music.mjs            both pieces
//   node tools/music.mjs girassois  one of them
import { spawnSync } from 'node:child_process';
import { mkdirSync } from 'node:fs';
import { join } from 'node:path';
import { composeSunflowerField } from './music/girassois.mjs';
import { SAMPLE_RATE } from './music/instruments.mjs';
import { composeTeaWaltz } from './music/vovo.mjs';
import { root } from './setup.mjs';

/** Loudness of each piece in LUFS, lower than the sound effects. */
const TARGET_LOUDNESS = -21;
/** Highest peak of the samples, where 1 is the maximum. */
const MAX_PEAK = 0.8;

const MUSIC_PIECES = {
  girassois: ['campo-de-girassois', composeSunflowerField],
  vovo: ['cha-com-a-vovo', composeTeaWaltz],
};

function runFfmpeg(samples, ...args) {
  const input = ['-f', 'f32le', '-ar', String(SAMPLE_RATE), '-ac', '2', '-i', '-'];
  const result = spawnSync('ffmpeg', ['-hide_banner', '-y', ...input, ...args], {
    input: Buffer.from(samples.buffer),
    encoding: 'utf8',
  });
  if (result.error) throw result.error;
  if (result.status) throw new Error(result.stderr);
  return result.stderr;
}

/** Gives a piece the TARGET_LOUDNESS, and keeps its peaks below MAX_PEAK. Returns left and right samples in turn. */
function normalizeLoudness([left, right]) {
  const stereoSamples = new Float32Array(left.length * 2);
  for (let i = 0; i < left.length; i++) {
    stereoSamples[2 * i] = left[i];
    stereoSamples[2 * i + 1] = right[i];
  }
  for (let round = 0; round < 3; round++) {
    const [, measuredLoudness] = /I:\s+(-?[\d.]+) LUFS\s+Threshold/.exec(
      runFfmpeg(stereoSamples, '-af', 'ebur128', '-f', 'null', '-'),
    );
    const gain = 10 ** ((TARGET_LOUDNESS - measuredLoudness) / 20);
    for (let i = 0; i < stereoSamples.length; i++) {
      const sample = stereoSamples[i] * gain;
      const excess = Math.abs(sample) - MAX_PEAK * 0.7;
      const headroom = MAX_PEAK * 0.3;
      stereoSamples[i] =
        excess <= 0
          ? sample
          : Math.sign(sample) * (MAX_PEAK * 0.7 + headroom * Math.tanh(excess / headroom));
    }
  }
  return stereoSamples;
}

const requestedPieces = process.argv.slice(2);
const folder = join(root, 'public', 'audio', 'musica');
mkdirSync(folder, { recursive: true });
for (const [key, [name, compose]] of Object.entries(MUSIC_PIECES)) {
  if (requestedPieces.length && !requestedPieces.includes(key)) continue;
  const file = join(folder, `${name}.mp3`);
  runFfmpeg(normalizeLoudness(compose()), '-c:a', 'libmp3lame', '-q:a', '5', file);
  console.log(file);
}
