import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { $ } from '../../engine/core/page';
import { CARGA, cargaCorre, cargaFim, cargaMostra, cargaPasso, cargaSai } from './loading';

beforeEach(() => void vi.useFakeTimers());
afterEach(() => {
  cargaSai();
  vi.runAllTimers();
  vi.useRealTimers();
});

const progressText = () => $('trvCarga')?.querySelector('p')?.textContent;
const isHidden = () => $('trvCarga')?.hidden;

test('the bar never moves back, and approaches its target without reaching it', () => {
  cargaMostra('Indo para o Mundo', 'mundo');
  cargaCorre(45, 'Buscando as fazendas');
  vi.advanceTimersByTime(240);
  expect(progressText()).toBe('Buscando as fazendas… 6%');
  vi.advanceTimersByTime(60_000);
  expect(CARGA.progress).toBeLessThanOrEqual(45);
  cargaPasso(50, 'Montando o mapa');
  cargaPasso(30, 'Quase');
  vi.advanceTimersByTime(1000);
  expect(progressText()).toBe('Quase… 50%');
});

test.each([
  // duration of the work, and time from its end until the loading screen fades, in ms
  [300, 600],
  [2000, 220],
])(
  'after %i ms of work, the loading screen stays for %i ms',
  async (workDuration, shownAfterwards) => {
    cargaMostra('Indo', 'casa');
    vi.advanceTimersByTime(workDuration);
    let hasEnded = false;
    void cargaFim(900).then(() => (hasEnded = true));
    expect(progressText()).toBe('Pronto!');
    await vi.advanceTimersByTimeAsync(shownAfterwards - 5);
    expect([CARGA.isShown, hasEnded]).toEqual([true, false]);
    await vi.advanceTimersByTimeAsync(10);
    expect([CARGA.isShown, hasEnded, isHidden()]).toEqual([false, true, false]);
    await vi.advanceTimersByTimeAsync(300);
    expect(isHidden()).toBe(true);
  },
);

test('a new loading screen replaces the old one, whose promise resolves', async () => {
  const firstNumber = cargaMostra('Indo', 'casa');
  const firstEnd = cargaFim();
  const secondNumber = cargaMostra('Voltando', 'casa');
  await firstEnd;
  expect(secondNumber).toBe(firstNumber + 1);
  await vi.advanceTimersByTimeAsync(5000);
  expect([CARGA.isShown, isHidden()]).toEqual([true, false]);
  // a loading screen that is shown while the last one fades isn't hidden with it
  cargaSai();
  vi.advanceTimersByTime(100);
  cargaMostra('De novo', 'mundo');
  vi.advanceTimersByTime(1000);
  expect(isHidden()).toBe(false);
  cargaSai();
  await cargaFim(); // nothing to wait for
});
