import { Scene } from 'three';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { game } from '../../engine/core/game';
import { leaveFarm } from '../../engine/core/later';
import '../../shell/panels';
import { moveTo } from '../../farm/doors';
import { closePanels, toast } from '../../farm/page';
import type { Place } from '../../farm/place';
import { inside, player } from '../../farm/player';

const said: string[] = [];
toast.replace((text) => void said.push(text));

/** A place whose code is still on its way. */
function far() {
  const scene = new Scene();
  const way = { arrive: () => {}, fail: (_: Error) => {} };
  let stands = false;
  const coming = new Promise<void>((done, fail) => {
    way.arrive = () => {
      stands = true;
      done();
    };
    way.fail = fail;
  });
  const place: Place = {
    where: 2,
    area: 99,
    scene: () => scene,
    entrance: () => ({ x: 500, z: 500, yaw: 0 }),
    ready: () => stands || coming,
    shut: 'Fechado.',
    spots: () => [],
    hint: '',
    walls: () => {},
  };
  return { place, ...way };
}

beforeEach(() => {
  vi.useFakeTimers();
  vi.spyOn(console, 'error').mockImplementation(() => {});
  game.state = 'playing';
  inside.place = null;
  player.pos.set(1, 0, 2);
  said.length = 0;
});
afterEach(() => {
  vi.useRealTimers();
  vi.restoreAllMocks();
});

const here = () => [inside.place?.area ?? 0, player.pos.x, game.state];
const soon = () => vi.advanceTimersByTimeAsync(0);

test('nobody sets out before the place stands, and nothing else is done meanwhile', async () => {
  const { place, arrive } = far();
  const arrived = vi.fn();
  moveTo(place, undefined, arrived);
  moveTo(place, undefined, arrived); // a second press
  closePanels();
  await soon();
  expect([here(), arrived.mock.calls.length]).toEqual([[0, 1, 'panel'], 0]);
  arrive();
  await soon();
  expect([here(), arrived.mock.calls.length]).toEqual([[99, 500, 'playing'], 1]);
});

test.each([
  ['its code fails', ({ fail }: ReturnType<typeof far>) => fail(new TypeError('offline')), 0],
  ['it never comes', () => {}, 15_000],
])('he stays where he is and hears why when %s', async (_, happens, ms) => {
  vi.spyOn(window, 'fetch').mockRejectedValue(new TypeError('offline'));
  const way = far();
  moveTo(way.place);
  happens(way);
  await vi.advanceTimersByTimeAsync(ms);
  expect([here(), said]).toEqual([[0, 1, 'playing'], ['Fechado.']]);
});

test('a trip that still waits is no trip of the next farm', async () => {
  const { place, arrive } = far();
  moveTo(place);
  leaveFarm();
  expect(game.state).toBe('playing');
  arrive();
  await soon();
  expect(here()).toEqual([0, 1, 'playing']);
});
