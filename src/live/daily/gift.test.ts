import { beforeEach, expect, test, vi } from 'vitest';
import { addDays, dateText } from '../../engine/core/days';
import { game } from '../../engine/core/game';
import { bag } from '../../farm/bag';
import { closePanels } from '../../farm/page';
import { profile } from '../../shell/profile/profile';
import { AUTO_OPENING_WINDOWS } from '../windows';
import './gift';
import { diaEstado, diaPremios, diaProximo } from './streak';

vi.useFakeTimers({ toFake: ['Date', 'setTimeout'] });
const firstDay = new Date(2026, 11, 3, 9);
const setDay = (day: number) => vi.setSystemTime(addDays(firstDay, day, 9));
const giftWindow = () => AUTO_OPENING_WINDOWS['presente do dia'];

beforeEach(() => {
  game.state = 'playing';
  profile.diario = undefined;
});

test('the player gets one gift a day, and begins again with the first one after a missed day', () => {
  const shownCards: number[] = [];
  for (let day = 0; day < 28; day++) {
    if (day === 9) continue;
    setDay(day);
    expect(giftWindow()?.isDue(2)).toBe(false);
    expect(giftWindow()?.isDue(3)).toBe(true);
    const { giftIndex, wasBroken } = diaProximo();
    expect(wasBroken).toBe(day === 10);
    shownCards.push(giftIndex + 1);
    const goodsBefore = { coins: game.coins, feed: bag.racao };
    giftWindow()?.open();
    closePanels(); // Escape also takes the gift
    closePanels();
    vi.advanceTimersByTime(1500);
    expect([game.state, giftWindow()?.isDue(9)]).toEqual(['playing', false]);
    if (giftIndex === 1) expect(bag.racao - goodsBefore.feed).toBe(15);
    if (giftIndex === 6) expect(game.coins - goodsBefore.coins).toBe(800);
  }
  expect(shownCards.join('')).toBe(`123456712${'1234567'.repeat(3).slice(0, 18)}`);
  expect(diaEstado()).toMatchObject({ s: 18, m: 18, t: 27 });
  setDay(3); // the clock was set back
  expect(giftWindow()?.isDue(9)).toBe(false);
  setDay(28); // the clock is right for a moment
  expect([giftWindow()?.isDue(9), diaProximo().dayCount]).toEqual([true, 19]);
  setDay(3);
  expect(giftWindow()?.isDue(9)).toBe(false);
  setDay(4); // the clock is right now, and was ahead before
  expect([giftWindow()?.isDue(9), diaProximo().dayCount]).toEqual([true, 19]);
});

test('a player who takes a gift after midnight gets the one that was shown, and another one on the new day', () => {
  setDay(0);
  profile.diario = { u: dateText(addDays(firstDay, -1)), s: 1, m: 1, t: 1 };
  const feedBefore = bag.racao;
  giftWindow()?.open();
  setDay(1);
  closePanels();
  vi.advanceTimersByTime(1500);
  expect([bag.racao - feedBefore, giftWindow()?.isDue(9), diaProximo().dayCount]).toEqual([
    15,
    true,
    3,
  ]);
});

test.each([
  ['today', 0, 6],
  ['yesterday', -1, 7],
])(
  'a gift taken while the clock is far ahead does not end a streak whose last gift was %s',
  (_, lastGiftOffset, expectedDays) => {
    setDay(0);
    profile.diario = { u: dateText(addDays(firstDay, lastGiftOffset)), s: 5, m: 5, t: 5 };
    setDay(400);
    giftWindow()?.open();
    closePanels();
    vi.advanceTimersByTime(1500);
    setDay(0);
    expect(giftWindow()?.isDue(9)).toBe(false);
    setDay(1);
    expect(diaProximo()).toMatchObject({
      canTakeGift: true,
      dayCount: expectedDays,
      wasBroken: false,
    });
  },
);

test.each([
  [1, [100, 300, 800]],
  [2, [110, 320, 850]],
  [16, [200, 600, 1600]],
  [40, [300, 900, 2400]],
])('coins in the gifts of a player with level %i', (level, coins) => {
  profile.lvl = level;
  const coinGifts = diaPremios().flatMap(({ prize }) => prize.filter(([k]) => k === 'moedas'));
  expect(coinGifts.map(([, n]) => n)).toEqual(coins);
  profile.lvl = 1;
});
