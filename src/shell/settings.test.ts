import { expect, test } from 'vitest';
import { game } from '../engine/core/game';
import { $ } from '../engine/core/page';
import { closePanels } from '../farm/page';
import { pressKey } from './controls/keys';
import { readText, removeText, writeText } from './device';
import { registerWindow } from './panels';
import { openProfile } from './profile/profile-panel';
import { openSettings, readSettings, SETTINGS0, settings } from './settings';
import { setOption } from './settings-panel';

test.each<[field: keyof typeof SETTINGS0, kept: unknown, read: unknown]>([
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
])('a kept %s of %s is read as %s, and the rest stays', (field, kept, read) => {
  writeText('trv-settings', JSON.stringify({ amb: 30, gfx: { res: 2 }, [field]: kept }));
  expect(readSettings()).toEqual({ ...SETTINGS0, amb: 30, gfx: { res: 2 }, [field]: read });
});

test('no settings, or none that can be read, are those of a new device', () => {
  removeText('trv-settings');
  expect(readSettings()).toEqual(SETTINGS0);
  for (const text of ['', '{', '7', 'null']) {
    writeText('trv-settings', text);
    expect(readSettings()).toEqual(SETTINGS0);
  }
});

test('the panel takes the place of the profile, hears every key, and keeps what is chosen', () => {
  const panel = $('settings');
  const shown = () => [panel?.hidden, $('profile')?.hidden];
  game.state = 'playing';
  openSettings('profile'); // only over an open panel
  openSettings('menu');
  expect(panel?.hidden).toBe(true);
  openProfile();
  openSettings('profile');
  expect(shown()).toEqual([false, true]);

  setOption('stZoom', '2');
  expect(JSON.parse(readText('trv-settings') ?? '')).toMatchObject({ zoom: 2 });
  pressKey(new KeyboardEvent('keydown', { key: 'p' }));
  expect(shown()).toEqual([false, true]);
  $('stReset')?.click();
  expect(settings).toMatchObject(SETTINGS0);

  pressKey(new KeyboardEvent('keydown', { key: 'Escape' }));
  expect(shown()).toEqual([true, false]);
  openSettings('profile');
  closePanels(); // the phone's back key leaves both
  expect([...shown(), game.state]).toEqual([true, true, 'playing']);
  openProfile();
  openSettings('profile');
  const answered = registerWindow({ close: () => answered() });
  closePanels(); // also from a question over them
  expect([...shown(), game.state]).toEqual([true, true, 'playing']);
});
