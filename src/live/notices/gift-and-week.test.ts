import { expect, test, vi } from 'vitest';
import { dateText } from '../../engine/core/days';
import { multiplayerRole } from '../../farm/deed';
import { profile } from '../../shell/profile/profile';
import { semEstado } from '../week/record';
import './gift-and-week';
import { avisosLista } from './list';

test('the phone of a guest doesn’t announce the host’s next gift and missing points', () => {
  vi.useFakeTimers({ toFake: ['Date'], now: new Date(2026, 11, 9, 12) });
  profile.diario = { u: dateText(), s: 3, m: 3, t: 3 };
  semEstado();
  const listTitles = () => avisosLista().map(({ t: title }) => title.split(' ')[0]);
  expect(listTitles()).toEqual(['💛', '🎁', '⏰', '⭐']);
  multiplayerRole.replace(() => 'guest');
  expect(listTitles()).toEqual(['💛', '⭐']);
});
