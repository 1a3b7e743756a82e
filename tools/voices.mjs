#!/usr/bin/env node
// Gives everybody who speaks a voice: public/audio/<voice>/<line>.mp3 for every line that there are words for.
// Needs espeak-ng and ffmpeg. A real recording that lies there under the same name is kept: remove the
// line from `made.json` beside it.
//
//   node tools/voices.mjs           lines whose words have changed
//   node tools/voices.mjs tonico    all lines of one voice, anew
import { existsSync, mkdirSync, readdirSync, readFileSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { createServer } from 'vite';
import { root } from './ready.mjs';
import { babble } from './voices/babble.mjs';
import { castOf } from './voices/cast.mjs';

/** Words stand in files of their own, which bring nothing else with them. */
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
