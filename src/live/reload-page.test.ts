import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { game } from '../engine/core/game';
import { $ } from '../engine/core/page';
import { createRenderer, stage } from '../engine/core/stage';
import { leaveFarm } from '../engine/core/timers';
import { loadModule, offerReload, showLoadError } from '../farm/load-module';
import { closePanels, saveGame, toast } from '../farm/page';
import { sugAbre } from '../shell/letter';
import { isPaused } from '../shell/panels';
import { reloadGame } from '../shell/profile/profile-panel';
import './letters/letter';
import './reload-page';

const toasts: string[] = [];
toast.replace((message) => void toasts.push(message));
const calls: string[] = [];
saveGame.replace(() => calls.push('saved') > 0);
reloadGame.replace(() => void calls.push('opened'));

beforeEach(() => {
  game.state = 'playing';
  toasts.length = calls.length = 0;
});
afterEach(() => {
  vi.useRealTimers();
  vi.restoreAllMocks();
});

const textOfWindow = (id: string) =>
  $(id)?.querySelector('p')?.textContent?.replace(/\s+/g, ' ').trim();

test.each([
  // the server's page, how often loading the code fails, and the result with the number of attempts
  ['no network', null, 1, ['toast', 1]],
  ['a hotel’s login page', '<form>', 1, ['toast', 1]],
  ['a short interruption', '<canvas id="game">', 1, ['came', 2]],
  ['a newer version of the game', '<canvas id="game">', 2, ['window', 2]],
] as const)('loading code fails because of %s', async (_, serverPage, failureCount, expected) => {
  vi.spyOn(console, 'error').mockImplementation(() => {});
  const now = vi.spyOn(performance, 'now').mockReturnValue(performance.now());
  vi.spyOn(window, 'fetch').mockImplementation(async () => {
    if (serverPage === null) throw new TypeError('offline');
    return new Response(serverPage);
  });
  let attempts = 0;
  const loadCode = async () => {
    if (attempts++ < failureCount) throw new TypeError('Failed to fetch');
    return 'came';
  };
  const loadedCode = await loadModule(loadCode).catch(showLoadError);
  const isWindowOpen = $('pageOld')?.hidden === false;
  expect([
    loadedCode ?? (isWindowOpen ? 'window' : toasts.length === 1 && 'toast'),
    attempts,
  ]).toEqual(expected);
  if (!isWindowOpen) return;
  expect([calls, textOfWindow('pageOld')]).toEqual([
    ['saved'],
    expect.stringContaining('está salva.'),
  ]);
  const pressReloadButton = () => $('pageOldGo')?.click();
  $('pageOld')?.click(); // this tap was meant for the farm
  pressReloadButton();
  expect(calls).toEqual(['saved']);
  now.mockReturnValue(performance.now() + 1000);
  pressReloadButton();
  expect(calls).toEqual(['saved', 'saved', 'opened']);
  closePanels();
  expect(game.state).toBe('playing');
});

test('the request to reload the page covers an open letter', () => {
  sugAbre();
  offerReload();
  const reloadButton = $('pageOldGo');
  const { x = 0, y = 0 } = reloadButton?.getBoundingClientRect() ?? {};
  expect(document.elementFromPoint(x + 20, y + 20)).toBe(reloadButton);
  leaveFarm(); // closes the window, which still ignores clicks
  closePanels();
});

test('the game pauses while the WebGL context is lost, and offers to reload the page if it stays lost', async () => {
  vi.useFakeTimers({ toFake: ['setInterval', 'clearInterval', 'performance'] });
  createRenderer();
  const canvas = $<HTMLCanvasElement>('game');
  const contextExtension = stage.renderer?.getContext().getExtension('WEBGL_lose_context');
  const waitForEvent = (eventName: string, action: () => void) =>
    new Promise((resolve) => {
      // resolves after all other listeners have run
      canvas?.addEventListener(eventName, () => setTimeout(resolve), { once: true });
      action();
    });
  const loseContext = () => waitForEvent('webglcontextlost', () => contextExtension?.loseContext());
  const restoreContext = () =>
    waitForEvent('webglcontextrestored', () => contextExtension?.restoreContext());

  const hint = $('tooltip');
  if (hint) hint.hidden = false;
  await loseContext();
  expect(hint?.hidden).toBe(true);
  closePanels(); // Escape doesn't close the window
  expect([isPaused(), textOfWindow('pageBlind')]).toEqual([
    true,
    expect.stringContaining('em pausa'),
  ]);
  await restoreContext();
  expect([isPaused(), game.state, calls]).toEqual([false, 'playing', []]);

  game.state = 'sleeping'; // the window can't open until the night has passed
  await loseContext();
  vi.advanceTimersByTime(2000);
  expect(isPaused()).toBe(false);
  game.state = 'playing';
  vi.advanceTimersByTime(9000);
  expect([isPaused(), calls, textOfWindow('pageBlind')]).toEqual([
    true,
    ['saved'],
    'Ela não voltou. Sua fazenda está salva. Abra a página de novo para continuar.',
  ]);
  $('pageBlindGo')?.click();
  expect(calls.at(-1)).toBe('opened');
  await restoreContext();
  expect([isPaused(), game.state]).toEqual([false, 'playing']);
});
