#!/usr/bin/env node
// Generates the game's music and writes it to public/audio/musica. Needs ffmpeg, but no npm packages.
//
//   node tools/music.mjs            both pieces
//   node tools/music.mjs girassois  one of them
import { spawnSync } from 'node:child_process';
import { mkdirSync } from 'node:fs';
import { join } from 'node:path';
import { girassois } from './music/girassois.mjs';
import { RATE } from './music/instruments.mjs';
import { vovo } from './music/vovo.mjs';
import { root } from './ready.mjs';

/** Loudness of each piece in LUFS, lower than the sound effects. */
const LOUDNESS = -21;
/** Highest peak of the samples, where 1 is the maximum. */
const PEAK = 0.8;

const PIECES = {
  girassois: ['campo-de-girassois', girassois],
  vovo: ['cha-com-a-vovo', vovo],
};

function ffmpeg(samples, ...args) {
  const input = ['-f', 'f32le', '-ar', String(RATE), '-ac', '2', '-i', '-'];
  const done = spawnSync('ffmpeg', ['-hide_banner', '-y', ...input, ...args], {
    input: Buffer.from(samples.buffer),
    encoding: 'utf8',
  });
  if (done.error) throw done.error;
  if (done.status) throw new Error(done.stderr);
  return done.stderr;
}

/** Gives a piece the common loudness, and compresses its peaks. */
function level([left, right]) {
  const both = new Float32Array(left.length * 2);
  for (let i = 0; i < left.length; i++) {
    both[2 * i] = left[i];
    both[2 * i + 1] = right[i];
  }
  for (let round = 0; round < 3; round++) {
    const [, heard] = /I:\s+(-?[\d.]+) LUFS\s+Threshold/.exec(
      ffmpeg(both, '-af', 'ebur128', '-f', 'null', '-'),
    );
    const gain = 10 ** ((LOUDNESS - heard) / 20);
    for (let i = 0; i < both.length; i++) {
      const x = both[i] * gain;
      const over = Math.abs(x) - PEAK * 0.7;
      const room = PEAK * 0.3;
      both[i] = over <= 0 ? x : Math.sign(x) * (PEAK * 0.7 + room * Math.tanh(over / room));
    }
  }
  return both;
}

const wanted = process.argv.slice(2);
const folder = join(root, 'public', 'audio', 'musica');
mkdirSync(folder, { recursive: true });
for (const [key, [name, compose]] of Object.entries(PIECES)) {
  if (wanted.length && !wanted.includes(key)) continue;
  const file = join(folder, `${name}.mp3`);
  ffmpeg(level(compose()), '-c:a', 'libmp3lame', '-q:a', '5', file);
  console.log(file);
}
