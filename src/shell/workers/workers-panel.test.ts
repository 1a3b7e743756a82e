import { expect, test } from 'vitest';
import { game } from '../../engine/core/game';
import { setFields } from '../../engine/core/set';
import '../../farm/building/fixtures';
import { addBuilding } from '../../farm/building/building';
import { coopSend, type GuestRequest, runGuestRequest } from '../../farm/deed';
import { makeWorker, workers } from '../../farm/workers/worker';
import { ignoreDoublePresses } from '../controls/double-press';
import { openWorkers } from './workers-panel';

test('a guest who presses twice before the host answers hires only one worker, at the price shown', () => {
  ignoreDoublePresses();
  addBuilding('casa_trab', 0, 0, 0, { lvl: 6 });
  for (const name of ['Zé', 'Dita']) makeWorker(name, 'folga', true);
  setFields(game, { state: 'playing', coins: 5000 });
  openWorkers();
  const sentActions: GuestRequest[] = [];
  const restoreHost = coopSend.replace((action) => sentActions.push(action) > 0);
  for (const timeStamp of [1000, 1400]) {
    const freeSeat = document.querySelector<HTMLElement>('.wk-seat.free');
    const pointerDown = new PointerEvent('pointerdown', { bubbles: true });
    Object.defineProperty(pointerDown, 'timeStamp', { value: timeStamp });
    freeSeat?.dispatchEvent(pointerDown);
    freeSeat?.dispatchEvent(
      new MouseEvent('click', { bubbles: true, cancelable: true, detail: 1 }),
    );
  }
  restoreHost();
  expect(sentActions.length).toBe(2);
  for (const action of sentActions) runGuestRequest(action);
  expect([workers.length, game.coins]).toEqual([3, 4800]);
});
