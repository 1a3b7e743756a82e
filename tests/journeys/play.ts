// Functions for tests that play the built page in a browser, with its real controls and server.
import { type Browser, chromium, type Locator, type Page } from 'playwright-core';
import { afterAll, beforeAll, expect } from 'vitest';
import { startGame } from '../../tools/game-server.mjs';
import { testBrowserOptions } from '../../tools/setup.mjs';

const SAVE_KEY = 'trv-save-3';

let game: Awaited<ReturnType<typeof startGame>>;
let browser: Browser;

beforeAll(async () => {
  game = await startGame({ TRALVINA_DATA: ':memory:' });
  browser = await chromium.launch(testBrowserOptions());
});

afterAll(async () => {
  await browser?.close();
  await game?.stop();
});

export const address = (path = '') => `http://127.0.0.1:${game.port}/${path}`;

/** Makes WebGL draw nothing, because drawing without a graphics card would take most of the time. */
function skipDrawing() {
  const { prototype } = WebGL2RenderingContext;
  prototype.clear = prototype.drawArrays = prototype.drawElements = () => {};
  prototype.drawArraysInstanced = prototype.drawElementsInstanced = () => {};
  // without this extension, the 3D library uses only the functions above
  const originalGetExtension: (name: string) => unknown = prototype.getExtension;
  Object.assign(prototype, {
    getExtension(name: string) {
      return name === 'WEBGL_multi_draw' ? null : originalGetExtension.call(this, name);
    },
  });
}

/** Accepts gifts and closes news as soon as their windows open. */
function closeGiftWindows() {
  const closeButtons = '#diaOk:enabled, #semJan:not([hidden]) #semOk';
  setInterval(() => document.querySelector<HTMLElement>(closeButtons)?.click(), 200);
}

/** Waits until that many seconds have passed in the game. In each frame, it advances by at most 0.05 seconds. */
async function waitInGame(seconds: number) {
  let lastFrameAt = performance.now();
  for (let secondsLeft = seconds; secondsLeft > 0; ) {
    const now = await new Promise(requestAnimationFrame);
    secondsLeft -= Math.min((now - lastFrameAt) / 1000, 0.05);
    lastFrameAt = now;
  }
}

/** The fields of a saved farm that these tests use. */
export interface SavedFarm {
  /** ms since the epoch */
  savedAt: number;
  coins: number;
  /** time of day, in seconds since the morning */
  t: number;
  wood: number;
  seeds: Record<string, number>;
  inv: Record<string, number>;
  owned: string[];
  tiles: [
    i: number,
    j: number,
    isWatered: number,
    crop: string | 0,
    grownTime: number,
    isFertilised: number,
  ][];
  buildings: [id: number, type: string, x: number, z: number, ...rest: number[]][];
  sites: [id: number, type: string, x: number, z: number, ...rest: unknown[]][];
  works: unknown[][];
  /** amount of animal feed */
  racao: number;
  market: { orders: unknown[] };
  profile: { lvl: number };
  /** the player's position (x, z) and other values */
  ppos: { me: number[] };
  /** the step of the tutorial; -1 once it is completed */
  tut: number;
}

/** Opens a browser page as a new device, and returns functions that play the game on it. */
export async function openDevice({ phone: isPhone = false } = {}) {
  const page: Page = await browser.newPage(
    isPhone
      ? { viewport: { width: 844, height: 390 }, hasTouch: true, isMobile: true }
      : { viewport: { width: 1280, height: 720 } },
  );
  page.setDefaultTimeout(100_000); // on a busy machine, the game opens slowly
  await page.addInitScript(skipDrawing);
  await page.addInitScript(closeGiftWindows);
  const errors: string[] = [];
  page.on('pageerror', (error) => errors.push(String(error)));
  page.on('console', (message) => {
    const requestUrl = message.location().url;
    // two requests may fail: the image that `closeGame` opens has no favicon, and a new account has no farm
    const mayFail = /favicon.ico$|save.solo$/.test(requestUrl);
    if (message.type() === 'error' && !mayFail) errors.push(message.text());
  });

  const press = (locator: Locator) => (isPhone ? locator.tap() : locator.click());

  /** Opens the game and presses the start screen's buttons until the farm is open. */
  async function startGameWith(button: 'Começar' | 'Continuar') {
    await page.goto(address());
    if (button === 'Começar') await press(page.getByText('Jogar sem conta'));
    await press(page.getByText(button, { exact: true }));
    if (button === 'Começar') await press(page.getByText('Começar a jogar'));
    await page.locator('#coins').waitFor();
  }

  /** Closes the game and returns the farm that it has saved. */
  async function closeGame(): Promise<SavedFarm> {
    await page.goto('about:blank');
    await page.goto(address('img/icone.svg')); // an image of the same site has the same storage
    return page.evaluate((defaultKey) => {
      const currentKey = JSON.parse(localStorage.getItem('trv-tela') ?? '[]').at(-1);
      return JSON.parse(localStorage.getItem(currentKey ?? defaultKey) ?? '{}');
    }, SAVE_KEY);
  }

  /** Closes the game, changes the saved farm, and opens the game again. */
  async function changeSavedFarm(change: (farm: SavedFarm) => void) {
    const farm = await closeGame();
    change(farm);
    const text = JSON.stringify(farm);
    await page.evaluate(([key, farm]) => localStorage.setItem(key, farm), [
      SAVE_KEY,
      text,
    ] as const);
    await startGameWith('Continuar');
  }

  /** Waits until that many seconds have passed in the game. */
  const wait = (seconds: number) => page.evaluate(waitInGame, seconds);

  /**
   * Repeats an action until the element appears on the page. `pause` is the time between two attempts in seconds of the
   * game. It must be longer than the character's movement, or the action would be done twice.
   */
  async function repeatUntil(expectedElement: Locator, action: () => Promise<void>, pause = 3.5) {
    const hasAppeared = expectedElement.waitFor({ timeout: 0 }).then(() => true);
    for (let tries = 0; tries < 20; tries++) {
      await action();
      if (await Promise.race([hasAppeared, wait(pause)])) return;
    }
    throw new Error(`The element never appeared: ${expectedElement}`);
  }

  /** Presses Use until the element appears on the page. */
  const pressUseUntil = (expectedElement: Locator) =>
    repeatUntil(expectedElement, async () => {
      if (!isPhone) return page.keyboard.press('e');
      // `force` skips waiting until the button stands still, which takes too long on a slow machine
      await page.locator('#mUse').tap({ force: true });
    });

  /** Checks that the page has logged no errors. */
  const expectNoErrors = () => expect(errors).toEqual([]);

  return {
    page,
    press,
    startGameWith,
    closeGame,
    changeSavedFarm,
    wait,
    repeatUntil,
    pressUseUntil,
    expectNoErrors,
  };
}
