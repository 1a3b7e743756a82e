import { beforeEach, expect, test, vi } from 'vitest';
import { adExiste, adVer } from '../../defence/tools/ad-fix';
import { game } from '../../engine/core/game';
import { $ } from '../../engine/core/page';
import { addBuilding } from '../../farm/building/building';
import { obraPreco } from '../../farm/building/hurry';
import { addSite } from '../../farm/building/sites';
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
import { netMode } from '../../farm/deed';
import { closePanels, tutorialOn } from '../../farm/page';
import { gameStarted } from '../../shell/home/begin';
import { isPaused } from '../../shell/panels';
import '../../production';
import '../../defence';
import '../index';
import { ANUNCIO } from '../ads/state';
import { obraJanAbre } from './speed-up';
import { obraEspera } from './waits';

document.body.insertAdjacentHTML('beforeend', '<div id="hud"></div><div id="panels"></div>');

let ads = true;
adExiste.replace(() => ads);
/** The prize of the video that was asked for. */
let prize = () => {};
adVer.replace((_kind, won) => {
  prize = won;
});

/** A work of a kind of its own, which takes so many seconds, at its place. */
function begin(total: number, t = 0): Work {
  WORK_KINDS.tst = {
    exact: true,
    plan: () => ({ x: 0, z: 0, rot: 0, w: 2, d: 2, name: 'Túnel', total }),
    finish: () => {},
  };
  const work = startWork('tst', 1, 0.1) as Work;
  work.t = t;
  return work;
}

beforeEach(() => {
  closePanels();
  clearWorks();
  game.state = 'playing';
  game.coins = 20_000;
  ads = true;
  localStorage.removeItem('trv-obra-ad');
});

test('builders take twelve times what a row names, and three minutes at least', () => {
  addBuilding('celeiro', 20, 20);
  const takes = (type: string) => startWork('site', addSite(type, 0, 0).id)?.total;
  const kinds = ['espantalho', 'galinheiro', 'estabulo', 'celeiro', 'besta', 'arm_ferradura'];
  expect(kinds.map(takes)).toEqual([180, 240, 360, 480, 216, 180]);
  const told = planWork('poco', 0)?.total; // what a card says before it begins
  expect([told, startWork('poco', 0)?.total]).toEqual([180, 180]);
  expect(BUILDS.galinheiro?.work).toBe(20);
});

test("a newcomer's first coop is quick, also when he comes back to it", () => {
  buildings.length = 0;
  const { id } = addSite('galinheiro', 0, 0);
  const course = tutorialOn.replace(() => true);
  expect(startWork('site', id)?.total).toBe(20);
  clearWorks();
  course();
  const work = startWork('site', id, 5); // the farm is loaded before its tutorial
  expect(work?.total).toBe(240);
  const again = tutorialOn.replace(() => true);
  gameStarted(false);
  expect(work?.total).toBe(20);
  again();
});

test.each([
  [240, 181, 200],
  [240, 179, 400],
  [28_800, 28_800 - 3601, 12_200],
  [28_800, 28_800 - 3602, 12_000],
])('of %i seconds %i are done: %i coins', (total, t, price) => {
  expect(obraPreco(begin(total, t))).toBe(price);
});

test('while the window asks, the world stands; coins speed a work up at once', () => {
  const work = begin(240, 1);
  obraJanAbre(work);
  expect([isPaused(), $('oacSub')?.textContent]).toEqual([
    true,
    'Túnel · faltam 3:59. Ela fica pronta na hora:',
  ]);
  game.coins = 799;
  $('oacMoe')?.click(); // spent meanwhile
  expect([game.coins, $('oacMoe')?.textContent?.trim()]).toEqual([
    799,
    'Pagar 800 moedasVocê tem 799: falta 1',
  ]);
  closePanels();
  expect([isPaused(), game.state, work.t]).toEqual([false, 'playing', 1]);
  game.coins = 1000;
  obraJanAbre(work);
  $('oacMoe')?.click();
  expect([game.coins, work.t, game.state]).toEqual([200, 240, 'playing']);
  updateWorks(0.1);
  obraJanAbre(work);
  expect([works.length, game.state]).toEqual([0, 'playing']);
});

test('a video takes an hour off a long work, and the next must wait; coins needn’t', () => {
  vi.useFakeTimers({ toFake: ['Date'] });
  const work = begin(28_800);
  obraJanAbre(work);
  $('oacAd')?.click();
  expect([game.state, work.t]).toEqual(['playing', 0]);
  prize();
  expect([work.t, obraEspera(work)]).toEqual([3600, 900]);
  obraJanAbre(work);
  expect($<HTMLButtonElement>('oacAd')?.disabled).toBe(true);
  $('oacMoe')?.click();
  expect([work.t, game.coins]).toEqual([7200, 8000]);
  const before = Date.now();
  for (const [days, waits] of [
    [-30, 0], // the clock had been ahead
    [0, 900],
    [1, 0],
  ] as const) {
    vi.setSystemTime(before + days * 86_400_000);
    expect(obraEspera(work)).toBe(waits);
  }
  vi.useRealTimers();
});

test('without videos only coins are offered, and a guest is offered nothing', () => {
  ads = false;
  const work = begin(240);
  obraJanAbre(work);
  expect([$('oacAd'), $('oacMoe') !== null]).toEqual([null, true]);
  closePanels();
  const guest = netMode.replace(() => 'guest');
  obraJanAbre(work);
  expect(game.state).toBe('playing');
  guest();
});

test('who begins a work is told of the video a little later; who loads one isn’t', () => {
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout', 'performance'] });
  startWork('poco', 0, 1);
  vi.advanceTimersByTime(3000);
  expect(ANUNCIO.of).toBeNull();
  clearWorks();
  startWork('poco', 0);
  vi.advanceTimersByTime(3000);
  expect(ANUNCIO.of?.sub).toBe('Veja um anúncio e ela fica pronta agora (faltam 3 min)');
  vi.useRealTimers();
});
