import { afterEach, expect, test, vi } from 'vitest';
import { game } from '../../engine/core/game';
import { $ } from '../../engine/core/page';
import { closePanels, toast } from '../../farm/page';
import { pressKey } from '../../shell/controls/keys';
import { sugAbre } from '../../shell/letter';
import { openProfile } from '../../shell/profile/profile-panel';
import './letter';

const button = (text: string) =>
  [...document.querySelectorAll<HTMLElement>('#sgJan button')].find((b) =>
    b.textContent?.includes(text),
  );
const key = (name: string) => {
  const e = new KeyboardEvent('keydown', { key: name, bubbles: true });
  window.addEventListener('keydown', pressKey, { once: true });
  (document.activeElement ?? document.body).dispatchEvent(e);
};
const open = () => [$('sgJan')?.hidden, $('profile')?.hidden].map((hidden) => !hidden);

afterEach(() => {
  closePanels();
  closePanels();
  localStorage.clear();
  vi.restoreAllMocks();
});

test('who asks for help writes at once, and what he types beside the fields closes nothing', () => {
  game.state = 'playing';
  openProfile();
  sugAbre();
  button('Preciso de ajuda')?.click();
  expect(document.activeElement?.id).toBe('sgTitle');
  (document.activeElement as HTMLElement).blur();
  key('p');
  expect(open()).toEqual([true, true]);
  key('Escape');
  expect(open()).toEqual([false, true]);
});

const write = () => {
  for (const id of ['sgTitle', 'sgText']) {
    const field = $<HTMLInputElement>(id);
    if (field) field.value = 'Sumiu tudo';
    field?.dispatchEvent(new Event('input'));
  }
};

test('a letter waits for its photo, and no other is chosen meanwhile', async () => {
  const sent = vi.spyOn(window, 'fetch').mockImplementation(async () => new Response('{}'));
  const canvas = document.createElement('canvas');
  const photo = await new Promise<Blob | null>((done) => canvas.toBlob(done));
  game.state = 'playing';
  sugAbre();
  write();
  const input = document.querySelector<HTMLInputElement>('#sgJan [type=file]');
  const chosen = new DataTransfer();
  chosen.items.add(new File([photo ?? ''], 'horta.png', { type: 'image/png' }));
  if (input) input.files = chosen.files;
  input?.dispatchEvent(new Event('change'));
  input?.form?.requestSubmit();
  expect([input?.disabled, sent.mock.calls.length]).toEqual([true, 0]);
  await vi.waitFor(() => expect(input?.disabled).toBe(false));
  input?.form?.requestSubmit();
  expect(String(sent.mock.calls[0]?.[1]?.body)).toContain('"foto":"data:image/jpeg');
  await vi.waitUntil(() => document.querySelector('.sg-thanks'));
});

test('without an account nobody is promised an answer', async () => {
  vi.spyOn(window, 'fetch').mockImplementation(async () => new Response('{}'));
  game.state = 'playing';
  sugAbre();
  button('Preciso de ajuda')?.click();
  write();
  button('Enviar')?.click();
  await vi.waitUntil(() => document.querySelector('.sg-thanks'));
  expect(document.querySelector('.sg-thanks p')?.textContent).toContain('não dá para te responder');
});

test('who has closed a letter before the answer hears that it was not sent', async () => {
  vi.spyOn(window, 'fetch').mockRejectedValue(new TypeError('no line'));
  const said: string[] = [];
  const end = toast.replace((text) => void said.push(text));
  game.state = 'playing';
  sugAbre();
  write();
  button('Enviar')?.click();
  closePanels();
  await vi.waitUntil(() => said.length);
  end();
  expect(said).toEqual([expect.stringContaining('Seu texto ficou guardado')]);
});
