import { expect, test } from 'vitest';
import { game } from '../../engine/core/game';
import { set } from '../../engine/core/set';
import '../../farm/building/fixtures';
import { addBuilding } from '../../farm/building/building';
import { coopSend, type GuestAction, runGuestRequest } from '../../farm/deed';
import { makeWorker, workers } from '../../farm/workers/worker';
import { guardDoublePresses } from '../controls/double-press';
import { openWorkers } from './workers-panel';

test('a guest who presses again before the host has answered hires one helper, at the price that he sees', () => {
  guardDoublePresses();
  addBuilding('casa_trab', 0, 0, 0, { lvl: 6 });
  for (const name of ['Zé', 'Dita']) makeWorker(name, 'folga', true);
  set(game, { state: 'playing', coins: 5000 });
  openWorkers();
  const sent: GuestAction[] = [];
  const host = coopSend.replace((wish) => sent.push(wish) > 0);
  for (const timeStamp of [1000, 1400]) {
    const free = document.querySelector<HTMLElement>('.wk-seat.free');
    const down = new PointerEvent('pointerdown', { bubbles: true });
    Object.defineProperty(down, 'timeStamp', { value: timeStamp });
    free?.dispatchEvent(down);
    free?.dispatchEvent(new MouseEvent('click', { bubbles: true, cancelable: true, detail: 1 }));
  }
  host();
  expect(sent.length).toBe(2);
  for (const wish of sent) runGuestRequest(wish);
  expect([workers.length, game.coins]).toEqual([3, 4800]);
});
