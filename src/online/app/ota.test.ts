import { beforeEach, expect, test, vi } from 'vitest';
import { game } from '../../engine/core/game';
import { $ } from '../../engine/core/page';
import { setFields } from '../../engine/core/set';
import { closePanels } from '../../farm/page';
import { isPaused, isWorldUncovered, registerWindow } from '../../shell/panels';

const nativeShell = vi.hoisted(() => ({
  atualizar: vi.fn(),
  reiniciar: vi.fn(),
  baixarApk: vi.fn(),
}));
const store = vi.hoisted(() => ({ play: false }));
vi.mock('./shell', () => ({ APP: nativeShell, fromPlay: () => store.play }));

const { appUpdate: ota, otaStart } = await import('./ota');

const nativeCallbacks = window as unknown as {
  otaProgresso(done: number, total: number): void;
  otaFim(result: string): void;
};
/** Labels of the buttons in the update window. */
const buttonLabels = () =>
  [...document.querySelectorAll('#otaBox button')].map((b) => b.textContent);
const statusText = () => $('otaText')?.textContent;

beforeEach(() => {
  vi.clearAllMocks();
  setFields(ota, { failureCount: 0 });
  store.play = false;
});

test('an update shows its progress', () => {
  otaStart(99);
  expect([statusText(), buttonLabels()]).toEqual(['Buscando as novidades da versão 99…', []]);
  expect(nativeShell.atualizar).toHaveBeenCalledOnce();
  for (const [done, total, expectedProgress, expectedText] of [
    [0, 0, 10, 'Buscando as novidades da versão 99…'],
    [512 * 1024, 1024 * 1024, 53, 'Baixando 512 KB de 1,0 MB'],
    [1, 900, 5, 'Baixando 1 KB de 1 KB'],
  ] as const) {
    nativeCallbacks.otaProgresso(done, total);
    expect([document.querySelector('progress')?.value, statusText()]).toEqual([
      expectedProgress,
      expectedText,
    ]);
  }
  nativeCallbacks.otaFim('igual');
  expect($('otaBox')?.hidden).toBe(true);
});

test('only after two failed updates can the player continue with the old version', () => {
  otaStart();
  nativeCallbacks.otaFim('constructor');
  expect(buttonLabels()).toEqual(['Tentar de novo']);
  nativeShell.atualizar.mockImplementationOnce(() => {
    throw new Error('no bridge');
  });
  vi.spyOn(console, 'error').mockImplementationOnce(() => {});
  $('otaGo')?.click();
  expect(buttonLabels()).toEqual(['Tentar de novo', 'Jogar sem atualizar']);
  $('otaOut')?.click();
  expect($('otaBox')?.hidden).toBe(true);
});

test('during an update, the farm is paused and the back key does nothing', () => {
  game.state = 'panel';
  const unregisterWindow = registerWindow({ close: () => unregisterWindow() });
  otaStart();
  expect(isPaused()).toBe(true);
  closePanels();
  nativeCallbacks.otaFim('igual');
  expect(isWorldUncovered()).toBe(false);
  closePanels();
  expect(game.state).toBe('playing');
  game.state = 'menu';
});

test.each([
  [false, 'Baixar e instalar', 'Baixando o app novo'],
  [true, 'Atualizar na Google Play', 'Abrindo a Google Play'],
])(
  'the app is updated from where it was installed: from Google Play, %s',
  (isFromPlay, expectedLabel, expectedTitle) => {
    store.play = isFromPlay;
    otaStart();
    nativeCallbacks.otaFim('casca');
    expect(buttonLabels()).toEqual([expectedLabel]);
    $('otaGo')?.click();
    expect([$('otaTitle')?.textContent, nativeShell.baixarApk.mock.calls.length]).toEqual([
      expectedTitle,
      1,
    ]);
  },
);
