import { afterEach, expect, test, vi } from 'vitest';
import { $ } from '../../engine/core/page';
import { home } from '../../shell/home/home';
import './login';
import { openLogin } from './ways';

afterEach(() => {
  vi.useRealTimers();
  vi.restoreAllMocks();
});

test('who signs in with many others waits on his card, which tries again by itself', async () => {
  vi.useFakeTimers();
  const answers = [
    { status: 429, data: { message: 'Tente de novo em 9 segundos.', wait: 9 } },
    { status: 403, data: { message: 'Senha errada.' } },
    { status: 429, data: { message: 'Tente de novo em 9 segundos.', wait: 9 } },
  ];
  const fetch = vi.spyOn(window, 'fetch').mockImplementation(async () => {
    const { status, data } = answers.shift() ?? { status: 500, data: {} };
    return new Response(JSON.stringify(data), { status });
  });
  const go = () => $<HTMLButtonElement>('hlGo');
  const asks = () => [fetch.mock.calls.length, go()?.disabled, go()?.textContent?.trim()];
  openLogin('welcome');
  Object.assign($('hlNick') ?? {}, { value: 'Ana' });
  Object.assign($('hlPass') ?? {}, { value: 'segredo' });

  go()?.click();
  await vi.advanceTimersByTimeAsync(3500);
  expect(asks()).toEqual([1, true, 'Tentando de novo em 6 s…']);
  await vi.advanceTimersByTimeAsync(6000);
  expect(asks()).toEqual([2, false, 'Entrar']);
  expect($('hlMsg')?.textContent).toBe('Senha errada.');

  go()?.click();
  await vi.advanceTimersByTimeAsync(1500);
  $('hlBack')?.click(); // he needn't wait
  expect(home.view).toBe('welcome');
  await vi.advanceTimersByTimeAsync(20_000);
  expect(fetch).toHaveBeenCalledTimes(3);
});
