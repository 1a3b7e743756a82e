import { expect, test } from 'vitest';
import { SAVE_KEY } from '../farm/saved';
import { farmAt, markIdle, markPlayed, storeFarm } from './save-file';

test('a farm counts as played when somebody does something, or holds something down', () => {
  localStorage.clear();
  const does = (deed: Event) => () => window.dispatchEvent(deed);
  const key = { code: 'KeyW' };
  const steps: [what: string, deed: () => unknown, counts: boolean][] = [
    ['a new farm', markIdle, true],
    ['it grows', () => {}, false],
    ['a key goes down', does(new KeyboardEvent('keydown', key)), true],
    ['and stays down', () => {}, true],
    ['until now', does(new KeyboardEvent('keyup', key)), true],
    ['it grows', () => {}, false],
    ['a finger goes down', does(new PointerEvent('pointerdown', { pointerId: 7 })), true],
    ['the page is left', does(new FocusEvent('blur')), true],
    ['it grows', () => {}, false],
    ['a gift comes', markPlayed, true],
    ['it grows', () => {}, false],
  ];
  let savedAt = 1000;
  for (const [what, deed, counts] of steps) {
    deed();
    storeFarm(SAVE_KEY, { day: 1, savedAt: ++savedAt });
    const played = farmAt(SAVE_KEY)?.linha as { em: number } | undefined;
    expect([what, played?.em === savedAt]).toEqual([what, counts]);
  }
});
