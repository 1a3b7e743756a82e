/*
 * Tests how stored settings are validated, how the panel and the profile open and close together,
 * and how a slider reacts to a scrolling finger. The tests share one page, one storage and one
 * `settings` object. Those that open the panel set the game's state first and close everything at
 * the end, because `openSettings` does nothing while the panel is open.
 */
import { expect, test, vi } from 'vitest';
import { game } from '../engine/core/game';
import { $ } from '../engine/core/page';
import { sfx } from '../engine/sound/sfx';
import { closePanels } from '../farm/page';
import { restoreSlidersOnScroll } from './controls/fingers';
import { passKeyToListeners } from './controls/keys';
import { readText, removeText, writeText } from './device';
import { registerWindow } from './panels';
import { openProfile } from './profile/profile-panel';
import { openSettings, readSettings, SETTINGS0, settings } from './settings';
import { setOption } from './settings-panel';

// Numbers are clamped, so 150 becomes 100, and text that isn't a number counts as 0. JSON drops
// `undefined`, so `mic` gets its default. For `mapSize`, 0 counts as missing and gives 100, while
// 20 is raised to the minimum of 60.
test.each<[field: keyof typeof SETTINGS0, storedValue: unknown, expectedValue: unknown]>([
  ['music', 'abc', 0],
  ['music', 150, 100],
  ['sfx', -5, 0],
  ['mic', undefined, 100],
  ['mic', 250, 200],
  ['mapSize', 0, 100],
  ['mapSize', 20, 60],
  ['touch', 'yes', 'auto'],
  ['zoom', '1', 0],
  ['track', 7, 'todas'],
])(
  'a stored %s of %s is read as %s, and the other settings stay',
  (field, storedValue, expectedValue) => {
    // `amb` differs from its default of 70 and `gfx` isn't in the schema, so both show that the
    // other fields survive.
    writeText('trv-settings', JSON.stringify({ amb: 30, gfx: { res: 2 }, [field]: storedValue }));
    expect(readSettings()).toEqual({
      ...SETTINGS0,
      amb: 30,
      gfx: { res: 2 },
      [field]: expectedValue,
    });
  },
);

test('missing or unreadable settings are replaced by the defaults', () => {
  removeText('trv-settings');
  expect(readSettings()).toEqual(SETTINGS0);
  // The first two aren't valid JSON; the last two are, but aren't objects.
  for (const text of ['', '{', '7', 'null']) {
    writeText('trv-settings', text);
    expect(readSettings()).toEqual(SETTINGS0);
  }
});

test('the panel replaces the profile, receives all keys, and stores each choice', () => {
  const panel = $('settings');
  const hiddenStates = () => [panel?.hidden, $('profile')?.hidden];
  game.state = 'playing';
  openSettings('profile'); // ignored: no panel is open
  // Ignored as well, because the game isn't in the state "menu".
  openSettings('menu');
  expect(panel?.hidden).toBe(true);
  openProfile();
  openSettings('profile');
  expect(hiddenStates()).toEqual([false, true]);

  setOption('stZoom', '2');
  expect(JSON.parse(readText('trv-settings') ?? '')).toMatchObject({ zoom: 2 });
  passKeyToListeners(new KeyboardEvent('keydown', { key: 'p' }));
  expect(hiddenStates()).toEqual([false, true]);
  $('stReset')?.click();
  expect(settings).toMatchObject(SETTINGS0);

  passKeyToListeners(new KeyboardEvent('keydown', { key: 'Escape' }));
  expect(hiddenStates()).toEqual([true, false]);
  openSettings('profile');
  closePanels(); // the phone's back button closes both panels
  expect([...hiddenStates(), game.state]).toEqual([true, true, 'playing']);
  openProfile();
  openSettings('profile');
  // The question unregisters itself when closed, so the next `closePanels` reaches the settings.
  const closeQuestion = registerWindow({ close: () => closeQuestion() });
  closePanels(); // closes only the question that is open over them
  expect([...hiddenStates(), game.state]).toEqual([false, true, 'panel']);
  closePanels();
  expect([...hiddenStates(), game.state]).toEqual([true, true, 'playing']);
});

test('a slider keeps its value if the finger that touches it scrolls the panel', () => {
  restoreSlidersOnScroll();
  game.state = 'playing';
  openProfile();
  openSettings('profile');
  const playSound = vi.spyOn(sfx, 'pickup');
  const slider = $<HTMLInputElement>('stSfx') as HTMLInputElement;
  const valueBefore = settings.sfx;
  // Sent before the value changes, while the old value can still be noted.
  slider.dispatchEvent(new PointerEvent('pointerdown'));
  slider.value = '10'; // as browsers do at once, before they know whether the finger scrolls
  slider.dispatchEvent(new Event('input'));
  expect(settings.sfx).toBe(10);
  slider.dispatchEvent(new PointerEvent('pointercancel'));
  expect([settings.sfx, slider.value]).toEqual([valueBefore, `${valueBefore}`]);
  // The sound belongs to the release of the slider, and a cancelled touch isn't one.
  expect(playSound).not.toHaveBeenCalled();
  closePanels();
});
