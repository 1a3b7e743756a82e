import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { game } from '../../engine/core/game';
import { $ } from '../../engine/core/page';
import { setFields } from '../../engine/core/set';
import { FRAME_STEPS } from '../../engine/core/steps';
import { leaveFarm } from '../../engine/core/timers';
import { banner } from '../../engine/effects/banner';
import { hideMessage, showMessage } from '../../engine/page/messages';
import { sfx } from '../../engine/sound/sfx';
import { removeHaunt, slimes, spawnSlime } from '../../farm/haunts/haunt';
import { addXp } from '../../farm/money';
import { player } from '../../farm/player';
import { applyState } from '../../farm/saved';
import { profile, xpNeed } from '../../shell/profile/profile';
import './new-levels';
import { nivelMostra } from './celebration';

/** The celebrations ("selo 5") and banners that were shown, each with its time in tenths of a second. */
const shownTitles: [tenth: number, title: string][] = [];
let elapsedTenths = 0;

banner.replace((title) => void shownTitles.push([elapsedTenths, title]));
vi.spyOn(sfx, 'levelChime').mockImplementation(() => {
  shownTitles.push([elapsedTenths, `selo ${document.querySelector('#nivelUp b')?.textContent}`]);
});

const passTime = (seconds: number) => {
  for (let i = 0; i < 10 * seconds; i++) {
    elapsedTenths++;
    vi.advanceTimersByTime(100);
    FRAME_STEPS['nível novo']?.(0.1);
  }
};

beforeEach(() => {
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout', 'performance'] });
  leaveFarm();
  game.state = 'playing';
  setFields(profile, { lvl: 4, xp: 0 });
  applyState(null);
  passTime(1);
  shownTitles.length = elapsedTenths = 0;
});
afterEach(() => void vi.useRealTimers());

test('two levels at once are celebrated one after the other, and then a single banner follows', () => {
  addXp(xpNeed(4) + xpNeed(5));
  passTime(12);
  expect(shownTitles.map(([, text]) => text)).toEqual(['selo 5', 'selo 6', 'Nível 6']);
  const [[firstSeal = 0] = [], [secondSeal = 0] = [], [title = 0] = []] = shownTitles;
  expect([secondSeal - firstSeal >= 29, title - secondSeal >= 29]).toEqual([true, true]);
});

test.each<[obstacle: string, startObstacle: () => () => void]>([
  [
    'a panel',
    () => {
      game.state = 'panel';
      return () => {
        game.state = 'playing';
      };
    },
  ],
  [
    'a fight',
    () => {
      spawnSlime('gosma', { x: player.pos.x + 4, z: player.pos.z });
      return () => {
        for (const haunt of [...slimes]) removeHaunt(haunt);
      };
    },
  ],
  [
    'a big title',
    () => {
      const title = $('banner') as HTMLElement;
      showMessage(title);
      return () => hideMessage(title);
    },
  ],
])('a celebration waits until %s is over', (_, startObstacle) => {
  const removeObstacle = startObstacle();
  addXp(xpNeed(4));
  passTime(5);
  expect(shownTitles).toEqual([]);
  removeObstacle();
  passTime(5);
  expect(shownTitles.map(([, title]) => title)).toEqual(['selo 5', 'Nível 5']);
});

test('loading or joining a farm of a higher level is not celebrated, but a new level of the same farm is', () => {
  profile.lvl = 9;
  applyState(null);
  passTime(1);
  profile.lvl = 3;
  passTime(1);
  expect(shownTitles).toEqual([]);
  profile.lvl = 4;
  applyState(null, true);
  passTime(1);
  expect(shownTitles.map(([, title]) => title)).toEqual(['selo 4']);
});

test.each([
  [3, 'Agora você é Lavrador'],
  [4, 'Você é Lavrador'],
  [5, 'Agora você é Fazendeiro'],
])('the text for level %i says if the title is new', (level, titleLine) => {
  nivelMostra(level);
  expect(document.querySelector('#nivelUp p')?.textContent).toBe(titleLine);
});
