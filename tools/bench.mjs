// `npm run bench`: plays a grown farm on the built page and prints what a frame costs. It never fails.
import { readFileSync } from 'node:fs';
import { browserArgs, findBrowser, installPackages, root, run } from './ready.mjs';

const FRAMES = 100;
/** Milliseconds after which fewer frames have to do. */
const PATIENCE = 60_000;

installPackages();
const executablePath = findBrowser();
run('npx', ['vite', 'build', '--logLevel', 'warn']);
const { chromium } = await import('playwright-core');
const { preview } = await import('vite');

const server = await preview({ root, logLevel: 'error', preview: { host: '127.0.0.1', port: 0 } });
const browser = await chromium.launch({ executablePath, args: browserArgs });

/** Runs in the page before the game: the 3D library hands its renderer to whoever listens. */
function watch(save) {
  localStorage.setItem('trv-save-3', save);
  const seen = { frames: [], first: 0, drawing: 0 };
  window.__seen = seen;
  window.__THREE_DEVTOOLS__ = new EventTarget();
  window.__THREE_DEVTOOLS__.addEventListener('observe', ({ detail: renderer }) => {
    if (!renderer.isWebGLRenderer || seen.renderer) return;
    seen.renderer = renderer;
    const render = renderer.render;
    renderer.render = (...args) => {
      const start = performance.now();
      render.apply(renderer, args);
      seen.drawing += performance.now() - start;
      seen.first ||= performance.now();
    };
  });
  const ask = window.requestAnimationFrame.bind(window);
  window.requestAnimationFrame = (step) =>
    ask((now) => {
      seen.drawing = 0;
      const start = performance.now();
      step(now);
      if (!seen.drawing) return;
      const { render, memory } = seen.renderer.info;
      seen.frames.push({
        'script (ms)': performance.now() - start - seen.drawing,
        'drawing (ms)': seen.drawing,
        'draw calls': render.calls,
        triangles: render.triangles,
        geometries: memory.geometries,
        textures: memory.textures,
        'heap (MB)': (performance.memory?.usedJSHeapSize ?? 0) / 2 ** 20,
      });
    });
}

const shown = (n) => (Number.isInteger(n) ? n : Number(n.toFixed(2)));

try {
  const page = await browser.newPage({ viewport: { width: 1280, height: 720 } });
  await page.addInitScript(watch, readFileSync(`${root}/tests/farm.json`, 'utf8'));
  await page.goto(server.resolvedUrls.local[0]);
  await page.click('#hwOff');
  await page.click('#play');
  await page.waitForTimeout(3000);
  await page.evaluate(() => window.__seen.frames.splice(0));
  await page
    .waitForFunction((n) => window.__seen.frames.length >= n, FRAMES, { timeout: PATIENCE })
    .catch(() => {});
  const { first, frames } = await page.evaluate(() => ({
    first: window.__seen.first,
    frames: window.__seen.frames,
  }));
  const rows = Object.keys(frames[0]).map((figure) => {
    const sorted = frames.map((f) => f[figure]).sort((a, b) => a - b);
    const at = (share) => shown(sorted[Math.floor(sorted.length * share)]);
    const [begin, end] = [frames[0][figure], frames.at(-1)[figure]];
    return [figure, { median: at(0.5), '95 %': at(0.95), begin: shown(begin), end: shown(end) }];
  });
  console.table(Object.fromEntries(rows));
  console.log(`${frames.length} frames, the first ${Math.round(first)} ms after opening the page`);
} catch (error) {
  console.error(`the farm could not be measured: ${error.message}`);
}
await browser.close();
await server.close();
