import { expect, test } from 'vitest';
import { SAVE_KEY } from '../farm/saved';
import { isSameOrLaterFarm } from './play-sessions';
import {
  createFarmCopyText,
  markFarmAsPlayed,
  markPlayerIdle,
  storedFarmAt,
  storeFarm,
} from './save-file';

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
  expect(storedFarmAt(SAVE_KEY)?.linha).toMatchObject({ antes: [] }); // all saves belong to one play session
});

test('if a farm and its copy are played on the same page, neither counts as a later version of the other', () => {
  localStorage.clear();
  const copyKey = `${SAVE_KEY}.2`;
  const play = (key: string, savedAt: number) => {
    markFarmAsPlayed();
    storeFarm(key, { day: 1, savedAt });
    return storedFarmAt(key);
  };
  play(SAVE_KEY, 2001);
  localStorage.setItem(copyKey, createFarmCopyText(SAVE_KEY) ?? '');
  const original = play(SAVE_KEY, 2002);
  const copy = play(copyKey, 2003);
  expect([isSameOrLaterFarm(copy, original), isSameOrLaterFarm(original, copy)]).toEqual([
    false,
    false,
  ]);
});
