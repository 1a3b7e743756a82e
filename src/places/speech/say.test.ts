import { expect, test, vi } from 'vitest';
import { leaveFarm } from '../../engine/core/later';
import { player } from '../../farm/player';
import { addLines, type Speaker } from './lines';
import { fala, falaSay, falaStop } from './say';

addLines('duda', { obrigada: 'Muito obrigada!' });
const duda: Speaker = {
  voz: 'duda',
  nome: 'Duda',
  headY: 2.7,
  at: () => ({ x: player.pos.x, z: player.pos.z }),
  seen: () => true,
};

test('who is cut short still pays, but nobody of a farm that is left pays on the next', () => {
  const pays = vi.fn();
  const thanks = () => falaSay(duda, 'obrigada', undefined, pays);
  thanks();
  falaStop(duda);
  expect(pays).toHaveBeenCalledTimes(1);
  thanks();
  leaveFarm();
  expect([pays.mock.calls.length, fala.cur]).toEqual([1, null]);
});
