import { beforeEach, expect, test, vi } from 'vitest';
import { $ } from '../../engine/core/page';
import { SAVE_KEY } from '../../farm/saved';
import { currentFarm, setCurrentFarm, signedInAccountId } from '../save-file';
import { startGame } from './begin';
import {
  bindHome,
  finishLoading,
  gameLoading,
  homeView,
  renderHome,
  runWhenGameLoaded,
  startGameWhenLoaded,
} from './home';
import { resumePendingGame } from './next-page';
import { passPendingGameToNextPage } from './pending-start';

const startGameMock = vi.fn((_isNewFarm: boolean) => {});
startGame.replace(startGameMock);
bindHome();

const CHOSEN_FARM_KEY = `${SAVE_KEY}.2`;

beforeEach(() => {
  localStorage.clear();
  for (const key of [SAVE_KEY, CHOSEN_FARM_KEY])
    localStorage.setItem(key, '{"savedAt":9,"day":12}');
  setCurrentFarm(CHOSEN_FARM_KEY);
  renderHome();
});

test.each<[string, boolean, () => unknown, boolean[][]]>([
  ['the player continues the farm', false, () => {}, [[false]]],
  ['the player starts a new farm', true, () => {}, [[true]]],
  ['the player has opened another view since', true, () => homeView('modes'), []],
  ['an hour has passed', false, () => vi.setSystemTime(Date.now() + 3600e3), []],
  ['somebody else has signed in', false, () => signedInAccountId.replace(() => 5), []],
  ['the farm was deleted', false, () => localStorage.removeItem(CHOSEN_FARM_KEY), []],
])(
  'after a reload, the new page does what the player had asked for: %s',
  (_case, isNewFarm, changeMeanwhile, expectedCalls) => {
    vi.useFakeTimers({ toFake: ['Date'] });
    startGameWhenLoaded(isNewFarm);
    const restore = changeMeanwhile();
    passPendingGameToNextPage();
    startGameMock.mockClear();
    setCurrentFarm(SAVE_KEY); // the new page opens with another farm
    resumePendingGame();
    resumePendingGame(); // a second reload does nothing
    if (typeof restore === 'function') restore();
    vi.useRealTimers();
    expect(startGameMock.mock.calls).toEqual(expectedCalls);
    if (expectedCalls[0]?.[0] === false) expect(currentFarm.key).toBe(CHOSEN_FARM_KEY);
  },
);

test('the game still starts if the new page has to reload, too', () => {
  startGameWhenLoaded(false);
  passPendingGameToNextPage();
  homeView('welcome'); // the new page opens
  resumePendingGame();
  passPendingGameToNextPage();
  homeView('welcome');
  startGameMock.mockClear();
  resumePendingGame();
  expect(startGameMock).toHaveBeenCalledExactlyOnceWith(false);
});

test('the new page starts no game if the player has pressed another button while the game was loading', () => {
  gameLoading.isInProgress = true;
  startGameWhenLoaded(false);
  runWhenGameLoaded(() => {});
  passPendingGameToNextPage();
  finishLoading();
  startGameMock.mockClear();
  resumePendingGame();
  expect(startGameMock).not.toHaveBeenCalled();
});

test('the new page says that the game was updated', () => {
  homeView('welcome');
  passPendingGameToNextPage();
  const { handed } = history.state;
  history.replaceState({ handed: { ...handed, build: handed.build - 1 } }, '');
  resumePendingGame();
  expect($('homeMsg')?.textContent).toBe('O jogo foi atualizado.');
});
