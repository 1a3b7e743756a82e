// Part of `npm run bench`. Prints the size of the scripts that load before the buttons, the farm and the game appear.
// Then plays a large farm and prints the CPU time of a frame: by day, by night with twenty haunts, and for a bare scene
// with the same models but no game. From that it estimates the frame rate on a slow phone. Last come the draw calls of
// every place. The scenes take turns, and only CPU time counts, so a busy machine changes little. It never fails.
import { mkdtempSync, readFileSync, rmSync } from 'node:fs';
import { availableParallelism, loadavg, tmpdir } from 'node:os';
import { join } from 'node:path';
import { gzipSync } from 'node:zlib';
import { grownFarm } from './grown-farm.mjs';
import { browserArgs, findOrInstallBrowser, installPackages, root } from './setup.mjs';

/** Number of frames in each measurement of a scene. */
const MEASURED_FRAMES = 100;
/** Frames before each measurement, in which the game creates the scene's models. */
const SETTLING_FRAMES = 80;
/** Number of measurements of each scene. The result is their median. */
const MEASUREMENTS_PER_SCENE = 7;
/** Rounds through all scenes before the measurement, until the browser has optimized the scripts. */
const WARM_UP_ROUNDS = 5;
/** How many times slower most phones are than this machine. */
const PHONE_SLOWDOWN = 4;
/** Seconds after entering the farm, during which the longest frame is measured. */
const START_PHASE_SECONDS = 60;
/** Maximum time in ms to wait for the frames of a measurement. After that, it uses those that were drawn. */
const WAIT_TIMEOUT = 30_000;
const SCENES = ['day', 'night', 'bare'];
/** Acceptable number of draw calls for a frame, on the farm and elsewhere. */
const MAX_DRAW_CALLS = { farm: 60, elsewhere: 120 };

installPackages();
const executablePath = findOrInstallBrowser();
const { chromium } = await import('playwright-core');
const { build, preview } = await import('vite');

const outDir = mkdtempSync(join(tmpdir(), 'tralvina-bench-'));
const benchmarkPlugin = {
  name: 'bench-page',
  transformIndexHtml: {
    order: 'pre',
    handler: () => [
      {
        tag: 'script',
        attrs: { type: 'module', src: '/tools/bench-frames-page.ts' },
        injectTo: 'body',
      },
    ],
  },
};
const { output } = await build({
  root,
  logLevel: 'warn',
  plugins: [benchmarkPlugin],
  build: { outDir, emptyOutDir: true },
});
const server = await preview({
  root,
  logLevel: 'error',
  build: { outDir },
  preview: { host: '127.0.0.1', port: 0 },
});
const browser = await chromium.launch({ executablePath, args: browserArgs });

/** Returns the size of the compressed scripts that these modules of `src/main` need, in kilobytes. */
function compressedScriptSize(...moduleNames) {
  const files = new Set();
  const addWithImports = ({ fileName, imports }) => {
    if (files.has(fileName)) return;
    files.add(fileName);
    for (const file of imports)
      addWithImports(output.find((otherFile) => otherFile.fileName === file));
  };
  for (const moduleName of moduleNames) {
    addWithImports(
      output.find(({ moduleIds }) =>
        moduleIds?.some((id) => id.endsWith(`/main/${moduleName}.ts`)),
      ),
    );
  }
  const sizes = [...files].map((file) => gzipSync(readFileSync(join(outDir, file))).length);
  return Math.round(sizes.reduce((sum, size) => sum + size, 0) / 1000);
}
console.log(
  `Compressed scripts needed for the buttons: ${compressedScriptSize('index')} KB; for the farm behind the start screen: ${compressedScriptSize('index', 'boot')} KB; for playing: ${compressedScriptSize('index', 'boot', 'farm')} KB.`,
);

const roundFigure = (figure) => (Number.isInteger(figure) ? figure : Number(figure.toFixed(2)));

try {
  const page = await browser.newPage({ viewport: { width: 640, height: 360 } });
  page.on('pageerror', (error) => console.error(`in the page: ${error.message}`));
  const baseFarm = JSON.parse(readFileSync(join(root, 'tests/farm.json'), 'utf8'));
  const savedFarm = JSON.stringify(grownFarm(baseFarm));
  await page.addInitScript((farm) => localStorage.setItem('trv-save-3', farm), savedFarm);
  await page.goto(server.resolvedUrls.local[0]);
  await page.waitForFunction(() => window.bench, null, { timeout: 2 * WAIT_TIMEOUT });
  const devtools = await page.context().newCDPSession(page);
  const setSlowdown = (rate) => devtools.send('Emulation.setCPUThrottlingRate', { rate });

  await setSlowdown(PHONE_SLOWDOWN);
  await page.evaluate(() => window.bench.skipDrawing());
  await page.click('#play');
  await page.waitForFunction(() => window.bench.isPlaying(), null, { timeout: 4 * WAIT_TIMEOUT });
  await page.evaluate(() => Object.assign(window.bench.frameTimes, { longestFrame: 0 }));
  await page.waitForTimeout(1000 * START_PHASE_SECONDS);
  const longestFrame = await page.evaluate(() => window.bench.frameTimes.longestFrame);
  await setSlowdown(1);

  await devtools.send('Performance.enable', { timeDomain: 'threadTicks' });

  const countFrames = () => page.evaluate(() => window.bench.frameTimes.frameCount);
  const waitForFrames = async (count) => {
    const finalCount = (await countFrames()) + count;
    const hasReached = (wantedCount) => window.bench.frameTimes.frameCount >= wantedCount;
    await page.waitForFunction(hasReached, finalCount, { timeout: WAIT_TIMEOUT }).catch(() => {});
  };
  /** Returns the CPU time of the page's main thread in ms: in total, and for scripts. */
  const readCpuTime = async () => {
    const { metrics } = await devtools.send('Performance.getMetrics');
    const readMetric = (name) => 1000 * metrics.find((metric) => metric.name === name).value;
    return [readMetric('TaskDuration'), readMetric('ScriptDuration')];
  };

  /** Measures a frame of a scene. */
  const measureScene = async (scene) => {
    await page.evaluate((name) => window.bench.showScene(name), scene);
    await waitForFrames(SETTLING_FRAMES);
    const framesBefore = await countFrames();
    const [totalBefore, scriptsBefore] = await readCpuTime();
    await waitForFrames(MEASURED_FRAMES);
    const framesAfter = await countFrames();
    const [totalAfter, scriptsAfter] = await readCpuTime();
    return {
      'CPU time (ms per frame)': (totalAfter - totalBefore) / (framesAfter - framesBefore),
      'of that, scripts': (scriptsAfter - scriptsBefore) / (framesAfter - framesBefore),
      ...(await page.evaluate(() => window.bench.readRenderFigures())),
    };
  };
  /**
   * Measures each scene MEASUREMENTS_PER_SCENE times. The scenes take turns, so that other programs slow them all down
   * alike.
   */
  const measureScenes = async (scenes) => {
    const results = scenes.map(() => []);
    for (let turn = 0; turn < MEASUREMENTS_PER_SCENE; turn++) {
      for (const [sceneIndex, scene] of scenes.entries())
        results[sceneIndex].push(await measureScene(scene));
    }
    return results;
  };

  // creates icons and shaders before the measurement, because the game does that only once
  await page.evaluate(() => window.bench.makeIcons());
  for (let round = 0; round < WARM_UP_ROUNDS; round++)
    for (const scene of SCENES) await measureScene(scene);
  const results = await measureScenes(SCENES);
  await setSlowdown(PHONE_SLOWDOWN);
  const slowResults = await measureScenes(SCENES);
  await setSlowdown(1);

  const medianOf = (numbers) => numbers.sort((a, b) => a - b)[Math.floor(numbers.length / 2)];
  /** median of each figure for each scene: `medianTable[figureName][scene]` */
  const medianTable = {};
  for (const figureName of Object.keys(results[0][0])) {
    const medians = results.map((sceneResults) =>
      roundFigure(medianOf(sceneResults.map((result) => result[figureName]))),
    );
    medianTable[figureName] = Object.fromEntries(
      SCENES.map((scene, sceneIndex) => [scene, medians[sceneIndex]]),
    );
  }
  console.table(medianTable);

  const [load] = loadavg();
  const isReliable = load < availableParallelism() / 2;
  const cpuTimes = medianTable['CPU time (ms per frame)'];
  const cpuTimeRatio = (scene) => (cpuTimes[scene] / cpuTimes.bare).toFixed(1);
  console.log(
    `A frame costs ${cpuTimeRatio('day')} times the bare scene's by day, ${cpuTimeRatio('night')} times by night${isReliable ? '' : `; with a load of ${load.toFixed(0)} on this machine, these numbers are unreliable`}.`,
  );
  // the browser doesn't slow scripts down by exactly the factor that was set. The bare scene shows the actual factor,
  // which is the same for all scenes.
  const [slowDay, slowNight, slowBare] = slowResults.map((sceneResults) =>
    medianOf(sceneResults.map((result) => result['CPU time (ms per frame)'])),
  );
  const actualSlowdown = slowBare / cpuTimes.bare;
  const estimateFrameRate = (ms) => Math.round((1000 / ms) * (actualSlowdown / PHONE_SLOWDOWN));
  console.log(
    `A processor ${PHONE_SLOWDOWN} times slower can draw ${estimateFrameRate(slowDay)} frames per second by day and ${estimateFrameRate(slowNight)} by night, estimated from one ${actualSlowdown.toFixed(1)} times slower; the longest frame of its first ${START_PHASE_SECONDS} seconds took ${Math.round(longestFrame)} ms.`,
  );

  const drawCalls = medianTable['draw calls'];
  const createRow = (place, count, triangles, maxDrawCalls) => ({
    place,
    'draw calls': count,
    most: maxDrawCalls,
    triangles,
  });
  const rows = ['day', 'night'].map((scene) =>
    createRow(
      `the farm by ${scene}`,
      drawCalls[scene],
      medianTable.triangles[scene],
      MAX_DRAW_CALLS.farm,
    ),
  );
  for (const [placeIndex, name] of (
    await page.evaluate(() => window.bench.placeNames())
  ).entries()) {
    if (!name) continue;
    await page.evaluate((index) => window.bench.goToPlace(index), placeIndex);
    await waitForFrames(SETTLING_FRAMES);
    const figures = await page.evaluate(() => window.bench.readRenderFigures());
    rows.push(createRow(name, figures['draw calls'], figures.triangles, MAX_DRAW_CALLS.elsewhere));
  }
  console.table(rows);

  const firstFrameAt = await page.evaluate(() => window.bench.frameTimes.firstFrameAt);
  console.log(`The first frame came ${Math.round(firstFrameAt)} ms after opening the page.`);
  if (process.argv[2]) {
    await page.evaluate(() => window.bench.restoreDrawing());
    await waitForFrames(2);
    await page.screenshot({ path: process.argv[2] });
  }
} catch (error) {
  console.error(`The farm could not be measured: ${error.message}`);
}
await browser.close();
await server.close();
rmSync(outDir, { recursive: true });
