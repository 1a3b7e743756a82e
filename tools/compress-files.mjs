import { readdirSync } from 'node:fs';
import { readFile, writeFile } from 'node:fs/promises';
import { join, resolve } from 'node:path';
import { promisify } from 'node:util';
import { brotliCompress, gzip } from 'node:zlib';

/** Brotli files are smaller, but browsers accept them only over https or from localhost. */
const COMPRESSORS = { br: promisify(brotliCompress), gz: promisify(gzip) };

async function compressFile(file) {
  const content = await readFile(file);
  const writeCompressed = async ([extension, compress]) =>
    writeFile(`${file}.${extension}`, await compress(content));
  await Promise.all(Object.entries(COMPRESSORS).map(writeCompressed));
}

/** Vite plugin that compresses the built page's text files in advance, so that the server needn't. */
export const compressFiles = () => ({
  name: 'compress-files',
  apply: 'build',
  applyToEnvironment: ({ name }) => name === 'client',
  // runs after `file-list.mjs`, whose list for the phone apps mustn't contain the compressed files
  closeBundle: {
    order: 'post',
    sequential: true,
    async handler() {
      const { root, build } = this.environment.config;
      const folder = resolve(root, build.outDir);
      const textFiles = readdirSync(folder, { recursive: true }).filter((name) =>
        /\.(html|js|css|json|svg|txt)$/.test(name),
      );
      await Promise.all(textFiles.map((name) => compressFile(join(folder, name))));
    },
  },
});
