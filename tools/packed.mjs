import { readdirSync } from 'node:fs';
import { readFile, writeFile } from 'node:fs/promises';
import { join, resolve } from 'node:path';
import { promisify } from 'node:util';
import { brotliCompress, gzip } from 'node:zlib';

/** The first is smaller, but browsers take it only over https or on the machine itself. */
const WAYS = { br: promisify(brotliCompress), gz: promisify(gzip) };

async function pack(file) {
  const text = await readFile(file);
  const write = async ([ending, way]) => writeFile(`${file}.${ending}`, await way(text));
  await Promise.all(Object.entries(WAYS).map(write));
}

/** For Vite: lays packed copies of the finished page's texts beside them, so that no visitor waits for that. */
export const packed = () => ({
  name: 'packed',
  apply: 'build',
  applyToEnvironment: ({ name }) => name === 'client',
  // after the list of files: the apps that follow it unpack nothing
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
