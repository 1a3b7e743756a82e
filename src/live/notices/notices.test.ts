import { beforeEach, expect, test, vi } from 'vitest';
import { game } from '../../engine/core/game';
import { works } from '../../farm/building/works';
import { multiplayerRole } from '../../farm/deed';
import { settings } from '../../shell/settings';
import './permission';
import { avisosLista } from './list';
import './phone';

vi.useFakeTimers({ toFake: ['Date'] });
/** The notifications that the game last passed to the phone. */
let scheduled: { id: number; em: number; t: string; x: string }[] = [];
let isPermitted = true;
vi.stubGlobal('__avTeste', true);
vi.stubGlobal('TralvinaApp', {
  avisosAgendar: (list: string) => {
    scheduled = JSON.parse(list);
  },
  avisosPermitido: () => isPermitted,
});
const leaveGame = () => (window as unknown as { avisosSair(): void }).avisosSair();
const timeAt = (day: number, hour: number, minute = 0) => new Date(2026, 11, day, hour, minute);

/** Replaces all building jobs by new ones that end after the given minutes. */
const startBuildingJobs = (...minutes: number[]) =>
  works.splice(
    0,
    works.length,
    ...minutes.map((minutesLeft, i) => ({
      kind: 'x',
      targetId: i,
      x: 0,
      z: 0,
      quarterTurns: 0,
      width: 1,
      depth: 1,
      elapsed: 0,
      duration: 60 * minutesLeft,
      name: `Obra ${i + 1}`,
    })),
  );
const listedTexts = () =>
  avisosLista()
    .filter(({ id }) => id < 4)
    .map(({ em, x }) => `${new Date(em).toTimeString().slice(0, 5)} ${x}`);

beforeEach(() => {
  localStorage.removeItem('trv-avisos-hist');
  vi.setSystemTime(timeAt(10, 14));
  game.state = 'playing';
  settings.avisos = true;
  isPermitted = true;
});

test.each([
  ['not if they end too soon or too late', timeAt(10, 14), [2, 500], []],
  ['one job alone', timeAt(10, 14), [3], ['14:03 A obra 1 ficou pronta. Venha ver!']],
  [
    'two jobs in one notification',
    timeAt(10, 14),
    [10, 40, 70],
    ['14:10 Obra 1 pronta · Obra 2 pronta.', '15:10 A obra 3 ficou pronta. Venha ver!'],
  ],
  ['not at night', timeAt(10, 21, 30), [60], ['08:00 A obra 1 ficou pronta. Venha ver!']],
  [
    'at most three a day',
    timeAt(10, 9),
    [10, 60, 120, 180],
    [
      '09:10 A obra 1 ficou pronta. Venha ver!',
      '10:00 A obra 2 ficou pronta. Venha ver!',
      '11:00 A obra 3 ficou pronta. Venha ver!',
    ],
  ],
])(
  'notifications about building jobs that end while nobody plays: %s',
  (_, startTime, minutes, texts) => {
    vi.setSystemTime(startTime);
    startBuildingJobs(...minutes);
    expect(listedTexts()).toEqual(texts);
  },
);

test('shown notifications count towards the limit for a day, but the reminder for absent players always comes', () => {
  startBuildingJobs(10, 70, 130, 190);
  leaveGame();
  expect(scheduled.map(({ id }) => id)).toEqual([1, 2, 3, 9]);
  expect(new Date(scheduled.at(-1)?.em ?? 0)).toEqual(timeAt(12, 18, 30));
  vi.setSystemTime(timeAt(10, 15, 20)); // two notifications have been shown
  document.dispatchEvent(new Event('visibilitychange'));
  startBuildingJobs(10, 70, 130);
  expect(listedTexts()).toHaveLength(1);
  vi.setSystemTime(timeAt(11, 15, 30));
  expect(listedTexts()).toHaveLength(3);
  const restoreRole = multiplayerRole.replace(() => 'host');
  expect(avisosLista().map(({ id }) => id)).toEqual([9]);
  restoreRole();
});

test.each([
  ['the player has turned them off', () => (settings.avisos = false)],
  ['the phone forbids them', () => (isPermitted = false)],
  ['the start screen is open', () => (game.state = 'menu')],
])('no notifications are scheduled if %s', (_, preventNotifications) => {
  startBuildingJobs(10);
  leaveGame();
  expect(scheduled).not.toEqual([]);
  preventNotifications();
  leaveGame();
  expect(scheduled).toEqual([]);
});
