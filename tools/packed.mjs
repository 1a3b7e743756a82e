import { readdirSync } from 'node:fs';
import { readFile, writeFile } from 'node:fs/promises';
import { join, resolve } from 'node:path';
import { promisify } from 'node:util';
import { brotliCompress, gzip } from 'node:zlib';

/** Brotli files are smaller, but browsers accept them only over https or from localhost. */
const WAYS = { br: promisify(brotliCompress), gz: promisify(gzip) };

async function pack(file) {
  const text = await readFile(file);
  const write = async ([ending, way]) => writeFile(`${file}.${ending}`, await way(text));
  await Promise.all(Object.entries(WAYS).map(write));
}

/** Vite plugin that compresses the built page's text files in advance, so that the server needn't. */
export const packed = () => ({
  name: 'packed',
  apply: 'build',
  applyToEnvironment: ({ name }) => name === 'client',
  // after `file-list.mjs`: the phone apps don't need the compressed files
  closeBundle: {
    order: 'post',
    sequential: true,
    async handler() {
      const { root, build } = this.environment.config;
      const folder = resolve(root, build.outDir);
      const texts = readdirSync(folder, { recursive: true }).filter((name) =>
        /\.(html|js|css|json|svg|txt)$/.test(name),
      );
      await Promise.all(texts.map((name) => pack(join(folder, name))));
    },
  },
});
