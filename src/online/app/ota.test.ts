import { beforeEach, expect, test, vi } from 'vitest';
import { game } from '../../engine/core/game';
import { $ } from '../../engine/core/page';
import { set } from '../../engine/core/set';
import { closePanels } from '../../farm/page';
import { isPaused, isWorldUncovered, registerWindow } from '../../shell/panels';

const shell = vi.hoisted(() => ({ atualizar: vi.fn(), reiniciar: vi.fn(), baixarApk: vi.fn() }));
const store = vi.hoisted(() => ({ play: false }));
vi.mock('./shell', () => ({ APP: shell, fromPlay: () => store.play }));

const { ota, otaStart } = await import('./ota');

const called = window as unknown as {
  otaProgresso(done: number, total: number): void;
  otaFim(result: string): void;
};
/** The buttons in the box, and its text. */
const choices = () => [...document.querySelectorAll('#otaBox button')].map((b) => b.textContent);
const text = () => $('otaText')?.textContent;

beforeEach(() => {
  vi.clearAllMocks();
  set(ota, { fails: 0 });
  store.play = false;
});

test('the game renews itself, and tells how far it is', () => {
  otaStart(99);
  expect([text(), choices()]).toEqual(['Buscando as novidades da versão 99…', []]);
  expect(shell.atualizar).toHaveBeenCalledOnce();
  for (const [done, total, bar, told] of [
    [0, 0, 10, 'Buscando as novidades da versão 99…'],
    [512 * 1024, 1024 * 1024, 53, 'Baixando 512 KB de 1,0 MB'],
    [1, 900, 5, 'Baixando 1 KB de 1 KB'],
  ] as const) {
    called.otaProgresso(done, total);
    expect([document.querySelector('progress')?.value, text()]).toEqual([bar, told]);
  }
  called.otaFim('igual');
  expect($('otaBox')?.hidden).toBe(true);
});

test('only who has tried twice in vain may play on with the old version', () => {
  otaStart();
  called.otaFim('constructor');
  expect(choices()).toEqual(['Tentar de novo']);
  shell.atualizar.mockImplementationOnce(() => {
    throw new Error('no bridge');
  });
  vi.spyOn(console, 'error').mockImplementationOnce(() => {});
  $('otaGo')?.click();
  expect(choices()).toEqual(['Tentar de novo', 'Jogar sem atualizar']);
  $('otaOut')?.click();
  expect($('otaBox')?.hidden).toBe(true);
});

test('neither the back key nor the night reaches the farm under it', () => {
  game.state = 'panel';
  const closed = registerWindow({ close: () => closed() });
  otaStart();
  expect(isPaused()).toBe(true);
  closePanels();
  called.otaFim('igual');
  expect(isWorldUncovered()).toBe(false);
  closePanels();
  expect(game.state).toBe('playing');
  game.state = 'menu';
});

test.each([
  [false, 'Baixar e instalar', 'Baixando o app novo'],
  [true, 'Atualizar na Google Play', 'Abrindo a Google Play'],
])('a new shell comes from where the old one came: the store, %s', (play, label, title) => {
  store.play = play;
  otaStart();
  called.otaFim('casca');
  expect(choices()).toEqual([label]);
  $('otaGo')?.click();
  expect([$('otaTitle')?.textContent, shell.baixarApk.mock.calls.length]).toEqual([title, 1]);
});
