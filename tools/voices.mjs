#!/usr/bin/env node
// Generates the characters' voices: public/audio/<voice>/<line>.mp3 for every line of dialogue. Needs espeak-ng and
// ffmpeg. To use a real recording instead, save it under the same name and remove its entry from
// `tools/voices/made.json`. This program then keeps the recording, unless you generate all lines of that voice.
//
//   node tools/voices.mjs           lines whose text has changed
//   node tools/voices.mjs tonico    all lines of one voice
import { existsSync, mkdirSync, readdirSync, readFileSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { createServer } from 'vite';
import { root } from './setup.mjs';
import { createVoiceLine } from './voices/babble.mjs';
import { findSpeaker } from './voices/cast.mjs';

/** Returns all lines by voice. They are in `.words.ts` files, which import nothing else. */
async function readLinesByVoice() {
  const vite = await createServer({
    root,
    appType: 'custom',
    server: { middlewareMode: true, ws: false },
    optimizeDeps: { noDiscovery: true, include: [] },
    logLevel: 'error',
  });
  try {
    for (const file of readdirSync(join(root, 'src'), { recursive: true })) {
      if (file.endsWith('.words.ts')) await vite.ssrLoadModule(`/src/${file}`);
    }
    return (await vite.ssrLoadModule('/src/places/speech/lines.ts')).FALAS;
  } finally {
    await vite.close();
  }
}

const requestedVoices = process.argv.slice(2);
const generatedLinesFile = join(root, 'tools', 'voices', 'made.json');
const generatedLines = existsSync(generatedLinesFile)
  ? JSON.parse(readFileSync(generatedLinesFile, 'utf8'))
  : {};
let totalBytes = 0;
for (const [voice, lines] of Object.entries(await readLinesByVoice())) {
  const folder = join(root, 'public', 'audio', voice);
  mkdirSync(folder, { recursive: true });
  const previousLines = generatedLines[voice] ?? {};
  generatedLines[voice] = {};
  for (const [id, text] of Object.entries(lines)) {
    const file = join(folder, `${id}.mp3`);
    const isUpToDate = existsSync(file) && (!(id in previousLines) || previousLines[id] === text);
    if (!isUpToDate || requestedVoices.includes(voice))
      writeFileSync(file, createVoiceLine(text, findSpeaker(voice), id));
    if (!isUpToDate || id in previousLines) generatedLines[voice][id] = text;
    totalBytes += readFileSync(file).length;
  }
}
writeFileSync(generatedLinesFile, `${JSON.stringify(generatedLines, null, 2)}\n`);
console.log(`All voices: ${(totalBytes / 1e6).toFixed(2)} MB`);
