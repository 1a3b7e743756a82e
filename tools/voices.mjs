#!/usr/bin/env node
// Generates the characters' voices: public/audio/<voice>/<line>.mp3 for every line of dialogue. Needs espeak-ng and
// ffmpeg. To use a real recording instead, put it there under the same name and remove its line from
// `tools/voices/made.json`. Then it is kept, unless you generate all lines of that voice.
//
//   node tools/voices.mjs           lines whose text has changed
//   node tools/voices.mjs tonico    all lines of one voice
import { existsSync, mkdirSync, readdirSync, readFileSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { createServer } from 'vite';
import { root } from './ready.mjs';
import { babble } from './voices/babble.mjs';
import { castOf } from './voices/cast.mjs';

/** Returns all lines by voice. They are in `.words.ts` files, which import nothing else. */
async function allLines() {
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

const wanted = process.argv.slice(2);
const list = join(root, 'tools', 'voices', 'made.json');
const made = existsSync(list) ? JSON.parse(readFileSync(list, 'utf8')) : {};
let bytes = 0;
for (const [voice, lines] of Object.entries(await allLines())) {
  const folder = join(root, 'public', 'audio', voice);
  mkdirSync(folder, { recursive: true });
  const before = made[voice] ?? {};
  made[voice] = {};
  for (const [id, text] of Object.entries(lines)) {
    const file = join(folder, `${id}.mp3`);
    const kept = existsSync(file) && (!(id in before) || before[id] === text);
    if (!kept || wanted.includes(voice)) writeFileSync(file, babble(text, castOf(voice), id));
    if (!kept || id in before) made[voice][id] = text;
    bytes += readFileSync(file).length;
  }
}
writeFileSync(list, `${JSON.stringify(made, null, 2)}\n`);
console.log(`All voices: ${(bytes / 1e6).toFixed(2)} MB`);
