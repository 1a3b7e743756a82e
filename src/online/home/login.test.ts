import { afterEach, expect, test, vi } from 'vitest';
import { $ } from '../../engine/core/page';
import { setFields } from '../../engine/core/set';
import { home } from '../../shell/home/home';
import './login';
import { openLogin } from './home-buttons';

afterEach(() => {
  vi.useRealTimers();
  vi.restoreAllMocks();
});

test('if the server is overloaded, the sign-in form waits and tries again by itself', async () => {
  vi.useFakeTimers({ toFake: ['setInterval', 'clearInterval'] });
  const busyResponse = { status: 429, data: { message: 'Tente de novo em 9 segundos.', wait: 9 } };
  const responses = [
    busyResponse,
    { status: 403, data: { message: 'Senha errada.' } },
    busyResponse,
  ];
  const fetch = vi.spyOn(window, 'fetch').mockImplementation(async () => {
    const { status, data } = responses.shift() ?? { status: 500, data: {} };
    return new Response(JSON.stringify(data), { status });
  });
  const submitButton = () => $<HTMLButtonElement>('hlGo');
  const waitForLabel = (text: string) =>
    vi.waitFor(() => expect(submitButton()?.textContent?.trim()).toBe(text));
  openLogin('welcome');
  setFields($('hlNick') ?? {}, { value: 'Ana' });
  setFields($('hlPass') ?? {}, { value: 'segredo' });

  submitButton()?.click();
  await waitForLabel('Tentando de novo em 9 s…');
  vi.advanceTimersByTime(3000);
  await waitForLabel('Tentando de novo em 6 s…');
  expect([submitButton()?.disabled, fetch.mock.calls.length]).toEqual([true, 1]);
  vi.advanceTimersByTime(6000);
  await waitForLabel('Entrar');
  expect([$('hlMsg')?.textContent, fetch.mock.calls.length]).toEqual(['Senha errada.', 2]);

  submitButton()?.click();
  await waitForLabel('Tentando de novo em 9 s…');
  $('hlBack')?.click(); // the player can leave the form meanwhile
  vi.advanceTimersByTime(20_000);
  expect([home.view, fetch.mock.calls.length]).toEqual(['welcome', 3]);
});
