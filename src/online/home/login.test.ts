import { afterEach, expect, test, vi } from 'vitest';
import { $ } from '../../engine/core/page';
import { set } from '../../engine/core/set';
import { home } from '../../shell/home/home';
import './login';
import { openLogin } from './ways';

afterEach(() => {
  vi.useRealTimers();
  vi.restoreAllMocks();
});

test('who signs in with many others waits on his card, which tries again by itself', async () => {
  vi.useFakeTimers({ toFake: ['setInterval', 'clearInterval'] });
  const busy = { status: 429, data: { message: 'Tente de novo em 9 segundos.', wait: 9 } };
  const answers = [busy, { status: 403, data: { message: 'Senha errada.' } }, busy];
  const fetch = vi.spyOn(window, 'fetch').mockImplementation(async () => {
    const { status, data } = answers.shift() ?? { status: 500, data: {} };
    return new Response(JSON.stringify(data), { status });
  });
  const go = () => $<HTMLButtonElement>('hlGo');
  const says = (text: string) => vi.waitFor(() => expect(go()?.textContent?.trim()).toBe(text));
  openLogin('welcome');
  set($('hlNick') ?? {}, { value: 'Ana' });
  set($('hlPass') ?? {}, { value: 'segredo' });

  go()?.click();
  await says('Tentando de novo em 9 s…');
  vi.advanceTimersByTime(3000);
  await says('Tentando de novo em 6 s…');
  expect([go()?.disabled, fetch.mock.calls.length]).toEqual([true, 1]);
  vi.advanceTimersByTime(6000);
  await says('Entrar');
  expect([$('hlMsg')?.textContent, fetch.mock.calls.length]).toEqual(['Senha errada.', 2]);

  go()?.click();
  await says('Tentando de novo em 9 s…');
  $('hlBack')?.click(); // he needn't wait
  vi.advanceTimersByTime(20_000);
  expect([home.view, fetch.mock.calls.length]).toEqual(['welcome', 3]);
});
