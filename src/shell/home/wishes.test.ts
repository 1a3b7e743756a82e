import { beforeEach, expect, test, vi } from 'vitest';
import { $ } from '../../engine/core/page';
import { SAVE_KEY } from '../../farm/saved';
import { setCurrentFarm, shown, signedInId } from '../save-file';
import { startGame } from './begin';
import { bindHome, homeView, renderHome, startAlone } from './home';
import { resumeWish } from './next-page';
import { passWishOn } from './wishes';

const begin = vi.fn((_fresh: boolean) => {});
startGame.replace(begin);
bindHome();

const HERS = `${SAVE_KEY}.2`;

beforeEach(() => {
  localStorage.clear();
  for (const key of [SAVE_KEY, HERS]) localStorage.setItem(key, '{"savedAt":9,"day":12}');
  setCurrentFarm(HERS);
  renderHome();
});

test.each<[string, boolean, () => unknown, boolean[][]]>([
  ['he goes on with his farm', false, () => {}, [[false]]],
  ['he begins a new one', true, () => {}, [[true]]],
  ['he has gone elsewhere since', true, () => homeView('modes'), []],
  ['an hour has passed', false, () => vi.setSystemTime(Date.now() + 3600e3), []],
  ['somebody else has signed in', false, () => signedInId.replace(() => 5), []],
  ['the farm has gone', false, () => localStorage.removeItem(HERS), []],
])('a page opens anew before its player has what he wants: %s', (_, fresh, meanwhile, begins) => {
  vi.useFakeTimers({ toFake: ['Date'] });
  startAlone(fresh);
  const back = meanwhile();
  passWishOn();
  begin.mockClear();
  setCurrentFarm(SAVE_KEY); // as another tab may have it
  resumeWish();
  resumeWish(); // it is opened once more, for whatever reason
  if (typeof back === 'function') back();
  vi.useRealTimers();
  expect(begin.mock.calls).toEqual(begins);
  if (begins[0]?.[0] === false) expect(shown.key).toBe(HERS);
});

test('the new page says why it has opened', () => {
  homeView('welcome');
  passWishOn();
  const { handed } = history.state;
  history.replaceState({ handed: { ...handed, build: handed.build - 1 } }, '');
  resumeWish();
  expect($('homeMsg')?.textContent).toBe('O jogo foi atualizado.');
});
