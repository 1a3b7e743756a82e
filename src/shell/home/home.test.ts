import { beforeEach, expect, test, vi } from 'vitest';
import { game } from '../../engine/core/game';
import { $ } from '../../engine/core/page';
import { audio } from '../../engine/sound/audio';
import { SAVE_KEY } from '../../farm/saved';
import { bindInput } from '../controls/input';
import { readText } from '../device';
import { recallSound } from '../mute';
import { shown } from '../save-file';
import { startGame } from './begin';
import {
  bindHome,
  gate,
  home,
  homeBack,
  homeSaveLine,
  homeView,
  openGate,
  renderHome,
} from './home';

const begin = vi.fn();
startGame.replace(begin);
bindHome();
bindInput();

const press = (key: string) =>
  (document.activeElement ?? document.body).dispatchEvent(
    new KeyboardEvent('keydown', { key, bubbles: true, cancelable: true }),
  );
const focused = () => document.activeElement?.id;

beforeEach(() => {
  localStorage.clear();
  begin.mockClear();
  game.state = 'menu';
  homeView('welcome');
  renderHome();
});

test('each view leads on and back, and the first ones lead out', () => {
  expect(focused()).toBe('hwOff');
  expect(homeBack()).toBe(false);
  $('hwOff')?.click();
  expect([home.view, focused()]).toEqual(['offline', 'play']);
  expect(homeBack()).toBe(true);
  expect([home.view, focused()]).toEqual(['modes', 'modeOff']);
  $('howBtn')?.click();
  expect(focused()).toBe('howtoClose');
  press('Escape');
  expect([home.view, $('howto'), focused()]).toEqual(['modes', null, 'howBtn']);
  expect(homeBack()).toBe(false);
  game.state = 'playing';
  home.view = 'offline';
  expect(homeBack()).toBe(false);
});

test('a kept farm is gone on with, and replaced only after a question', () => {
  localStorage.setItem(
    SAVE_KEY,
    JSON.stringify({ savedAt: 9, day: 12, coins: 1240, profile: { lvl: 3 } }),
  );
  renderHome();
  for (const view of ['modes', 'offline', 'welcome']) {
    homeView(view);
    expect(focused()).toBe('play');
    expect($('play')?.textContent).toMatch(/Continuar\s+Dia 12 · Nível 3 · 1\.240 moedas/);
  }
  $('hwMore')?.click(); // friends and help are there for him, too
  expect(home.view).toBe('modes');
  homeView('welcome');
  $('newGame')?.click();
  expect([$('play'), focused()]).toEqual([null, 'cancelNew']);
  expect($('homeConfirm')?.textContent).toContain(
    '(Dia 12 · Nível 3 · 1.240 moedas) será apagada.',
  );
  press('Escape');
  const hers = `${SAVE_KEY}-7`; // an account went on with it, and has signed out
  localStorage.setItem(hers, readText(SAVE_KEY) ?? '');
  for (const [key, words] of [
    [SAVE_KEY, 'continua neste aparelho para quem também joga nela'],
    [hers, 'fica guardada neste aparelho'],
  ] as const) {
    shown.key = key;
    $('newGame')?.click();
    expect($('homeConfirm')?.textContent).toContain(words);
    press('Escape');
  }
  shown.key = SAVE_KEY;
  localStorage.removeItem(hers);
  expect([begin.mock.calls.length, focused()]).toEqual([0, 'newGame']);
  $('newGame')?.click();
  const asked = readText(SAVE_KEY) ?? '';
  localStorage.setItem(SAVE_KEY, asked.replace('12', '30')); // another farm has come meanwhile
  renderHome();
  expect([$('confirmNew'), $('play')?.textContent]).toEqual([
    null,
    expect.stringContaining('Dia 30'),
  ]);
  $('newGame')?.click();
  $('confirmNew')?.click();
  expect(begin).toHaveBeenCalledExactlyOnceWith(true);
  expect(homeSaveLine({ day: 1, coins: 2 })).toBe('Dia 1 · 2 moedas');
});

test('Enter begins the game only where nothing else has it', () => {
  const enter = () => {
    (document.activeElement as HTMLElement).blur();
    press('Enter');
    return begin.mock.calls.length;
  };
  expect(enter()).toBe(0);
  homeView('modes');
  expect(enter()).toBe(0);
  homeView('offline');
  press('Enter'); // a focused button takes it as its own click
  expect(begin).not.toHaveBeenCalled();
  expect(enter()).toBe(1);
});

test('what is pressed before the game is there happens once it is, unless he goes elsewhere', () => {
  gate.shut = true;
  homeView('offline');
  $('play')?.click();
  $('play')?.click();
  expect([begin.mock.calls.length, $('homeMsg')?.textContent]).toEqual([0, 'Abrindo a porteira…']);
  openGate();
  expect(begin).toHaveBeenCalledExactlyOnceWith(false);

  gate.shut = true;
  $('play')?.click();
  $('offBack')?.click();
  expect($('homeMsg')?.hidden).toBe(true);
  openGate();
  expect(begin).toHaveBeenCalledOnce();
});

test('the sound is one thing, wherever it is turned off', () => {
  const label = () => $('homeSound')?.getAttribute('aria-label');
  $('homeSound')?.click();
  expect([audio.muted, label()]).toEqual([true, 'Ligar som']);
  game.state = 'playing';
  press('m');
  expect(audio.muted).toBe(false);
  press('m');
  audio.muted = false;
  recallSound(); // as on the next visit
  expect(audio.muted).toBe(true);
});
