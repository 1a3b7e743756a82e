import { expect, test } from 'vitest';
import { SAVE_KEY } from '../farm/saved';
import { markFarmAsPlayed, markPlayerIdle, storedFarmAt, storeFarm } from './save-file';

test('a save counts as played if the player has pressed something since the last one, or still holds it down', () => {
  localStorage.clear();
  const dispatch = (event: Event) => () => window.dispatchEvent(event);
  const key = { code: 'KeyW' };
  const steps: [description: string, act: () => unknown, countsAsPlayed: boolean][] = [
    ['a new farm', markPlayerIdle, true],
    ['it grows', () => {}, false],
    ['a key goes down', dispatch(new KeyboardEvent('keydown', key)), true],
    ['and stays down', () => {}, true],
    ['the key goes up', dispatch(new KeyboardEvent('keyup', key)), true],
    ['it grows', () => {}, false],
    ['a finger goes down', dispatch(new PointerEvent('pointerdown', { pointerId: 7 })), true],
    ['the page is left', dispatch(new FocusEvent('blur')), true],
    ['it grows', () => {}, false],
    ['a gift is delivered', markFarmAsPlayed, true],
    ['it grows', () => {}, false],
  ];
  let savedAt = 1000;
  for (const [description, act, countsAsPlayed] of steps) {
    act();
    storeFarm(SAVE_KEY, { day: 1, savedAt: ++savedAt });
    const sessions = storedFarmAt(SAVE_KEY)?.linha as { em: number } | undefined;
    expect([description, sessions?.em === savedAt]).toEqual([description, countsAsPlayed]);
  }
});
