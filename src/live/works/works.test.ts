import { beforeEach, expect, test, vi } from 'vitest';
import { adExiste, adVer } from '../../defence/tools/ad-fix';
import { game } from '../../engine/core/game';
import { $ } from '../../engine/core/page';
import { addBuilding } from '../../farm/building/building';
import { addSite } from '../../farm/building/sites';
import { obraPreco } from '../../farm/building/speed-up';
import {
  clearWorks,
  planWork,
  startWork,
  updateWorks,
  WORK_KINDS,
  type Work,
  works,
} from '../../farm/building/works';
import { buildings } from '../../farm/buildings';
import { BUILDS } from '../../farm/catalogue';
import { multiplayerRole } from '../../farm/deed';
import { closePanels, isTutorialOn } from '../../farm/page';
import { gameStarted } from '../../shell/home/begin';
import { isPaused } from '../../shell/panels';
import '../../production';
import '../../defence';
import '../index';
import { ANUNCIO } from '../ads/state';
import { obraJanAbre } from './speed-up';
import { secondsUntilNextVideo } from './video-waits';

document.body.insertAdjacentHTML('beforeend', '<div id="hud"></div><div id="panels"></div>');

let hasVideos = true;
adExiste.replace(() => hasVideos);
/** Gives the reward for the last requested video. */
let giveReward = () => {};
adVer.replace((_kind, reward) => {
  giveReward = reward;
});

/** Starts a building job of a test kind that takes `total` seconds, of which `elapsed` have passed. */
function startTestWork(total: number, elapsed = 0): Work {
  WORK_KINDS.tst = {
    hasFixedDuration: true,
    plan: () => ({
      x: 0,
      z: 0,
      quarterTurns: 0,
      width: 2,
      depth: 2,
      name: 'Túnel',
      duration: total,
    }),
    finish: () => {},
  };
  const work = startWork('tst', 1, 0.1) as Work;
  work.elapsed = elapsed;
  return work;
}

beforeEach(() => {
  closePanels();
  clearWorks();
  game.state = 'playing';
  game.coins = 20_000;
  hasVideos = true;
  localStorage.removeItem('trv-obra-ad');
});

test('building takes twelve times as long as the table says, and at least three minutes', () => {
  addBuilding('celeiro', 20, 20);
  const durationOf = (type: string) => startWork('site', addSite(type, 0, 0).id)?.duration;
  const buildingTypes = [
    'espantalho',
    'galinheiro',
    'estabulo',
    'celeiro',
    'besta',
    'arm_ferradura',
  ];
  expect(buildingTypes.map(durationOf)).toEqual([180, 240, 360, 480, 216, 180]);
  const announcedDuration = planWork('poco', 0)?.duration; // shown on the card before the job begins
  expect([announcedDuration, startWork('poco', 0)?.duration]).toEqual([180, 180]);
  expect(BUILDS.galinheiro?.buildTime).toBe(20);
});

test("a new player's first henhouse is built quickly, even after a reload", () => {
  buildings.length = 0;
  const { id } = addSite('galinheiro', 0, 0);
  const restoreTutorial = isTutorialOn.replace(() => true);
  expect(startWork('site', id)?.duration).toBe(20);
  clearWorks();
  restoreTutorial();
  const work = startWork('site', id, 5); // the farm loads before the tutorial's state
  expect(work?.duration).toBe(240);
  const restoreTutorialAgain = isTutorialOn.replace(() => true);
  gameStarted(false);
  expect(work?.duration).toBe(20);
  restoreTutorialAgain();
});

test.each([
  [240, 181, 200],
  [240, 179, 400],
  [28_800, 28_800 - 3601, 12_200],
  [28_800, 28_800 - 3602, 12_000],
])(
  'a building job of %i seconds, of which %i have passed, costs %i coins to speed up',
  (total, elapsed, price) => {
    expect(obraPreco(startTestWork(total, elapsed))).toBe(price);
  },
);

test('the game pauses while the window is open, and coins speed a building job up at once', () => {
  const work = startTestWork(240, 1);
  obraJanAbre(work);
  expect([isPaused(), $('oacSub')?.textContent]).toEqual([
    true,
    'Túnel · faltam 3:59. Ela fica pronta na hora:',
  ]);
  game.coins = 799;
  $('oacMoe')?.click(); // the player has spent coins since the window opened
  expect([game.coins, $('oacMoe')?.textContent?.trim()]).toEqual([
    799,
    'Pagar 800 moedasVocê tem 799: falta 1',
  ]);
  closePanels();
  expect([isPaused(), game.state, work.elapsed]).toEqual([false, 'playing', 1]);
  game.coins = 1000;
  obraJanAbre(work);
  $('oacMoe')?.click();
  expect([game.coins, work.elapsed, game.state]).toEqual([200, 240, 'playing']);
  updateWorks(0.1);
  obraJanAbre(work);
  expect([works.length, game.state]).toEqual([0, 'playing']);
});

test('a video shortens a long building job by an hour, and only the next video must wait, not paying with coins', () => {
  vi.useFakeTimers({ toFake: ['Date'] });
  const work = startTestWork(28_800);
  obraJanAbre(work);
  $('oacAd')?.click();
  expect([game.state, work.elapsed]).toEqual(['playing', 0]);
  giveReward();
  expect([work.elapsed, secondsUntilNextVideo(work)]).toEqual([3600, 900]);
  obraJanAbre(work);
  expect($<HTMLButtonElement>('oacAd')?.disabled).toBe(true);
  $('oacMoe')?.click();
  expect([work.elapsed, game.coins]).toEqual([7200, 8000]);
  const startTime = Date.now();
  for (const [days, expectedWait] of [
    [-30, 0], // the clock had been ahead
    [0, 900],
    [1, 0],
  ] as const) {
    vi.setSystemTime(startTime + days * 86_400_000);
    expect(secondsUntilNextVideo(work)).toBe(expectedWait);
  }
  vi.useRealTimers();
});

test('without videos the window offers only coins, and for guests it doesn’t open', () => {
  hasVideos = false;
  const work = startTestWork(240);
  obraJanAbre(work);
  expect([$('oacAd'), $('oacMoe') !== null]).toEqual([null, true]);
  closePanels();
  const restoreRole = multiplayerRole.replace(() => 'guest');
  obraJanAbre(work);
  expect(game.state).toBe('playing');
  restoreRole();
});

test('the game offers a video soon after a building job begins, but not when a job is loaded', () => {
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout', 'performance'] });
  startWork('poco', 0, 1);
  vi.advanceTimersByTime(3000);
  expect(ANUNCIO.offer).toBeNull();
  clearWorks();
  startWork('poco', 0);
  vi.advanceTimersByTime(3000);
  expect(ANUNCIO.offer?.text).toBe('Veja um anúncio e ela fica pronta agora (faltam 3 min)');
  vi.useRealTimers();
});
