// `npm run bench`: plays a grown farm on the built page and prints what a picture costs, by day, by
// night, and as a bare scene of the same models without a game behind it. It never fails.
import { mkdtempSync, readFileSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { grownFarm } from './grown-farm.mjs';
import { browserArgs, findBrowser, installPackages, root } from './ready.mjs';

const FRAMES = 60;
/** Milliseconds after which fewer frames have to do. */
const PATIENCE = 60_000;
/** Seconds into the day. */
const NOON = 230;
const NIGHT = 620;

installPackages();
const executablePath = findBrowser();
const { chromium } = await import('playwright-core');
const { build, preview } = await import('vite');

const outDir = mkdtempSync(join(tmpdir(), 'tralvina-bench-'));
const noting = {
  name: 'bench-page',
  transformIndexHtml: {
    order: 'pre',
    handler: () => [
      { tag: 'script', attrs: { type: 'module', src: '/tools/bench-page.ts' }, injectTo: 'body' },
    ],
  },
};
await build({ root, logLevel: 'warn', plugins: [noting], build: { outDir, emptyOutDir: true } });
const server = await preview({
  root,
  logLevel: 'error',
  build: { outDir },
  preview: { host: '127.0.0.1', port: 0 },
});
const browser = await chromium.launch({ executablePath, args: browserArgs });

const shown = (n) => (Number.isInteger(n) ? n : Number(n.toFixed(2)));

try {
  const page = await browser.newPage({ viewport: { width: 1280, height: 720 } });
  page.on('pageerror', (error) => console.error(`in the page: ${error.message}`));
  const base = JSON.parse(readFileSync(join(root, 'tests/farm.json'), 'utf8'));
  const save = JSON.stringify(grownFarm(base));
  await page.addInitScript((farm) => localStorage.setItem('trv-save-3', farm), save);
  await page.goto(server.resolvedUrls.local[0]);
  await page.click('#hwOff');
  await page.click('#play');
  const first = await page.evaluate(() => window.bench.first());

  /** Median and 95th of a hundred of each figure, once the picture has settled. */
  const measure = async () => {
    await page.waitForTimeout(3000);
    await page.evaluate(() => window.bench.frames.splice(0));
    await page
      .waitForFunction((n) => window.bench.frames.length >= n, FRAMES, { timeout: PATIENCE })
      .catch(() => {});
    const frames = await page.evaluate(() => window.bench.frames);
    return Object.fromEntries(
      Object.keys(frames[0]).map((figure) => {
        const sorted = frames.map((f) => f[figure]).sort((a, b) => a - b);
        return [
          figure,
          [0.5, 0.95].map((share) => shown(sorted[Math.floor(sorted.length * share)])),
        ];
      }),
    );
  };

  const farms = {};
  for (const [name, t] of [
    ['night', NIGHT],
    ['day', NOON],
  ]) {
    await page.evaluate((time) => window.bench.setTime(time), t);
    farms[name] = await measure();
  }
  await page.evaluate(() => window.bench.bareScene());
  farms.bare = await measure();

  const table = {};
  for (const figure of Object.keys(farms.day)) {
    table[figure] = {
      day: farms.day[figure][0],
      'day, 95 %': farms.day[figure][1],
      night: farms.night[figure][0],
      'bare scene': farms.bare[figure][0],
    };
  }
  console.table(table);
  console.log(`The first picture came ${Math.round(first)} ms after opening the page.`);
  if (process.argv[2]) await page.screenshot({ path: process.argv[2] });
} catch (error) {
  console.error(`the farm could not be measured: ${error.message}`);
}
await browser.close();
await server.close();
rmSync(outDir, { recursive: true });
