import { afterEach, expect, test, vi } from 'vitest';
import { game } from '../../engine/core/game';
import { $ } from '../../engine/core/page';
import { closePanels, toast } from '../../farm/page';
import { passKeyToListeners } from '../../shell/controls/keys';
import { sugAbre } from '../../shell/letter';
import { openProfile } from '../../shell/profile/profile-panel';
import './letter';

const findButton = (label: string) =>
  [...document.querySelectorAll<HTMLElement>('#sgJan button')].find((b) =>
    b.textContent?.includes(label),
  );
const pressKeyOnPage = (name: string) => {
  const keyEvent = new KeyboardEvent('keydown', { key: name, bubbles: true });
  window.addEventListener('keydown', passKeyToListeners, { once: true });
  (document.activeElement ?? document.body).dispatchEvent(keyEvent);
};
const openWindows = () => [$('sgJan')?.hidden, $('profile')?.hidden].map((hidden) => !hidden);

afterEach(() => {
  closePanels();
  closePanels();
  localStorage.clear();
  vi.restoreAllMocks();
});

test('choosing "help" focuses the title, and keys pressed outside the fields close no window', () => {
  game.state = 'playing';
  openProfile();
  sugAbre();
  findButton('Preciso de ajuda')?.click();
  expect(document.activeElement?.id).toBe('sgTitle');
  (document.activeElement as HTMLElement).blur();
  pressKeyOnPage('p');
  expect(openWindows()).toEqual([true, true]);
  pressKeyOnPage('Escape');
  expect(openWindows()).toEqual([false, true]);
});

const writeLetter = () => {
  for (const id of ['sgTitle', 'sgText']) {
    const field = $<HTMLInputElement>(id);
    if (field) field.value = 'Sumiu tudo';
    field?.dispatchEvent(new Event('input'));
  }
};

test('a letter is sent only when its photo is ready, and no other photo can be chosen until then', async () => {
  const fetchMock = vi.spyOn(window, 'fetch').mockImplementation(async () => new Response('{}'));
  const canvas = document.createElement('canvas');
  const photo = await new Promise<Blob | null>((resolve) => canvas.toBlob(resolve));
  game.state = 'playing';
  sugAbre();
  writeLetter();
  const fileInput = document.querySelector<HTMLInputElement>('#sgJan [type=file]');
  const fileTransfer = new DataTransfer();
  fileTransfer.items.add(new File([photo ?? ''], 'horta.png', { type: 'image/png' }));
  if (fileInput) fileInput.files = fileTransfer.files;
  fileInput?.dispatchEvent(new Event('change'));
  fileInput?.form?.requestSubmit();
  expect([fileInput?.disabled, fetchMock.mock.calls.length]).toEqual([true, 0]);
  await vi.waitFor(() => expect(fileInput?.disabled).toBe(false));
  fileInput?.form?.requestSubmit();
  expect(String(fetchMock.mock.calls[0]?.[1]?.body)).toContain('"foto":"data:image/jpeg');
  await vi.waitUntil(() => document.querySelector('.sg-thanks'));
});

test('players without an account are told that they get no answer', async () => {
  vi.spyOn(window, 'fetch').mockImplementation(async () => new Response('{}'));
  game.state = 'playing';
  sugAbre();
  findButton('Preciso de ajuda')?.click();
  writeLetter();
  findButton('Enviar')?.click();
  await vi.waitUntil(() => document.querySelector('.sg-thanks'));
  expect(document.querySelector('.sg-thanks p')?.textContent).toContain('não dá para te responder');
});

test('players who have closed the letter still read that it could not be sent', async () => {
  vi.spyOn(window, 'fetch').mockRejectedValue(new TypeError('offline'));
  const toasts: string[] = [];
  const restoreToast = toast.replace((text) => void toasts.push(text));
  game.state = 'playing';
  sugAbre();
  writeLetter();
  findButton('Enviar')?.click();
  closePanels();
  await vi.waitUntil(() => toasts.length);
  restoreToast();
  expect(toasts).toEqual([expect.stringContaining('Seu texto ficou guardado')]);
});
