import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { $ } from '../../engine/core/page';
import { CARGA, cargaCorre, cargaFim, cargaMostra, cargaPasso, cargaSai } from './loading';

beforeEach(() => void vi.useFakeTimers());
afterEach(() => {
  cargaSai();
  vi.runAllTimers();
  vi.useRealTimers();
});

const words = () => $('trvCarga')?.querySelector('p')?.textContent;
const hidden = () => $('trvCarga')?.hidden;

test('the bar goes on, never back, and creeps without arriving', () => {
  cargaMostra('Indo para o Mundo', 'mundo');
  cargaCorre(45, 'Buscando as fazendas');
  vi.advanceTimersByTime(240);
  expect(words()).toBe('Buscando as fazendas… 6%');
  vi.advanceTimersByTime(60_000);
  expect(CARGA.p).toBeLessThanOrEqual(45);
  cargaPasso(50, 'Montando o mapa');
  cargaPasso(30, 'Quase');
  vi.advanceTimersByTime(1000);
  expect(words()).toBe('Quase… 50%');
});

test.each([
  // ms that the work took, and from its end until the picture fades
  [300, 600],
  [2000, 220],
])('after %i ms of work it stays %i more', async (work, stays) => {
  cargaMostra('Indo', 'casa');
  vi.advanceTimersByTime(work);
  let ended = false;
  void cargaFim(900).then(() => (ended = true));
  expect(words()).toBe('Pronto!');
  await vi.advanceTimersByTimeAsync(stays - 5);
  expect([CARGA.on, ended]).toEqual([true, false]);
  await vi.advanceTimersByTimeAsync(10);
  expect([CARGA.on, ended, hidden()]).toEqual([false, true, false]);
  await vi.advanceTimersByTimeAsync(300);
  expect(hidden()).toBe(true);
});

test('a new way takes over: who waited for the old one goes free, and the picture stays', async () => {
  const first = cargaMostra('Indo', 'casa');
  const end = cargaFim();
  const second = cargaMostra('Voltando', 'casa');
  await end;
  expect(second).toBe(first + 1);
  await vi.advanceTimersByTimeAsync(5000);
  expect([CARGA.on, hidden()]).toEqual([true, false]);
  // one that comes while the last fades is not hidden with it
  cargaSai();
  vi.advanceTimersByTime(100);
  cargaMostra('De novo', 'mundo');
  vi.advanceTimersByTime(1000);
  expect(hidden()).toBe(false);
  cargaSai();
  await cargaFim(); // nothing to wait for
});
