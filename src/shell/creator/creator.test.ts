import { beforeEach, expect, test, vi } from 'vitest';
import { game } from '../../engine/core/game';
import { $ } from '../../engine/core/page';
import { setFields } from '../../engine/core/set';
import { LOOK0 } from '../../engine/models/look';
import { readLook } from '../../farm/looks';
import { closeAllPanels, saveGame } from '../../farm/page';
import { passKeyToListeners } from '../controls/keys';
import { touch } from '../controls/touch';
import { gameStarted, openCharacterCreatorIfNeeded, startGame } from '../home/begin';
import { freshProfile, profile } from '../profile/profile';
import { openProfile } from '../profile/profile-panel';
import {
  accountFarmer,
  closeCreator,
  editLook,
  openAccountCreator,
  saveAccountLook,
} from './creator';
import { randomizeLook, setBody } from './options';
import { portraitMem, portraitURL } from './portrait';

const startGameMock = vi.fn();
startGame.replace(startGameMock);
const saveGameMock = vi.fn(() => true);
saveGame.replace(saveGameMock);

const isOpen = () => !$('creator')?.hidden;
const pressButton = (label: string) =>
  document.querySelector<HTMLElement>(`#creator [aria-label="${label}"]`)?.click();

beforeEach(() => {
  startGameMock.mockClear();
  saveGameMock.mockClear();
  for (const field of Object.keys(profile))
    delete (profile as unknown as Record<string, unknown>)[field];
  setFields(profile, freshProfile());
});

test('a new game opens the creator once, and stores the farmer in the profile', () => {
  expect(openCharacterCreatorIfNeeded()).toBe(true);
  const nameField = $<HTMLInputElement>('crName') as HTMLInputElement;
  nameField.value = '   Maria das Dores Silva ';
  pressButton('Cowboy');
  pressButton('Rosa');
  expect(document.querySelectorAll('#creator .swatch.on')).toHaveLength(2);
  const enterKey = new KeyboardEvent('keydown', { key: 'Enter' });
  Object.defineProperty(enterKey, 'target', { value: nameField });
  touch.on = true;
  nameField.focus();
  passKeyToListeners(enterKey); // only closes the phone's on-screen keyboard
  expect([isOpen(), document.activeElement === nameField]).toEqual([true, false]);
  touch.on = false;
  passKeyToListeners(enterKey);
  expect(startGameMock).toHaveBeenCalledExactlyOnceWith(true);
  expect([isOpen(), openCharacterCreatorIfNeeded()]).toEqual([false, false]);
  gameStarted(true);
  expect(profile.name).toBe('Maria das Dores');
  expect(profile.look).toMatchObject({ hat: 'cowboy', hatC: 0xe58bb0 });
  const restoreAccountFarmer = accountFarmer.replace(() => ({ name: 'Zeca', look: LOOK0 }));
  expect(openCharacterCreatorIfNeeded()).toBe(false);
  restoreAccountFarmer();
  gameStarted(true);
  expect(profile.name).toBe('Zeca');
});

test('the creator for an account can only be closed with "Pronto!"', () => {
  const afterCreation = vi.fn();
  const saveLookMock = vi.fn();
  const restoreSaveLook = saveAccountLook.replace(saveLookMock);
  openAccountCreator(afterCreation);
  passKeyToListeners(new KeyboardEvent('keydown', { key: 'Escape' }));
  expect([isOpen(), afterCreation.mock.calls.length]).toEqual([true, 0]);
  $('crOk')?.click();
  restoreSaveLook();
  expect([isOpen(), afterCreation.mock.calls.length, saveLookMock.mock.calls.length]).toEqual([
    false,
    1,
    1,
  ]);
});

test('from the profile, the player can change the clothes, but not the body', () => {
  profile.look = { ...LOOK0, body: 'f' };
  game.state = 'playing';
  openProfile();
  editLook();
  expect(document.activeElement).toBe($('crOk')); // so that Enter confirms the creator, not the panel behind it
  for (let count = 0; count < 9; count++) $('crRandom')?.click();
  closeCreator(false);
  expect([profile.look, saveGameMock.mock.calls.length]).toEqual([{ ...LOOK0, body: 'f' }, 0]);
  editLook();
  pressButton('Botas');
  pressButton('Gorro');
  closeCreator(true);
  expect([profile.look.body, profile.look.hat, saveGameMock.mock.calls.length]).toEqual([
    'f',
    'gorro',
    1,
  ]);
  editLook();
  closeAllPanels(); // as when night falls or another farm is loaded
  expect(isOpen()).toBe(false);
});

test('changing the body changes default styles, but keeps those that the player chose', () => {
  const look = { ...LOOK0, beard: 'cheia', bottom: 'short' };
  setBody(look, 'f');
  expect(look).toMatchObject({ body: 'f', hairS: 'rabo', beard: 'nada', bottom: 'short' });
  for (let count = 0; count < 200; count++) {
    randomizeLook(look, true);
    expect(readLook(look)).toEqual(look);
    if (look.body === 'f') expect(look.beard).toBe('nada');
  }
});

test('a look from outside is validated', () => {
  expect(readLook({ hat: 'constructor', hatC: -4, shirt: '#fff', body: 'f' })).toEqual({
    ...LOOK0,
    body: 'f',
  });
  expect([readLook(null), readLook('x')]).toEqual([undefined, undefined]);
});

test('a portrait is drawn once', () => {
  const portrait = portraitURL({ hat: 'gorro' });
  expect(portrait).toMatch(/^data:image\//);
  expect(portraitURL({ hat: 'gorro' })).toBe(portrait);
  for (let count = 0; count < 60; count++) portraitMem.set(`old${count}`, 'x');
  portraitURL({ hat: 'bone' });
  expect(portraitMem.size).toBe(60);
});
