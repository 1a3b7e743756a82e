import * as v from 'valibot';
import { game } from '../../engine/core/game';
import { clamp, roundTo2Decimals } from '../../engine/core/maths';
import { randomSource } from '../../engine/core/random';
import { finiteNumber, listSkippingInvalid } from '../../engine/core/schemas';
import { section } from '../../engine/core/section';
import { setFields } from '../../engine/core/set';
import { everySeconds } from '../../engine/core/steps';
import { setWet, tiles } from '../../farm/beds';
import { hourNow, isNight } from '../../farm/clock';
import { isTutorialOn, toast } from '../../farm/page';
import { defineSyncedState, STATES_BY_MESSAGE_KEY } from '../../farm/shared';
import { isRaining, rainStrength, rollWeather } from '../../farm/weather';

/** A shower's start and end, in hours of the day. */
type Shower = [start: number, end: number];

export const weather = {
  /** today's showers */
  showers: [] as Shower[],
  /** how hard it rains, 0 to 1; changes gradually when a shower starts or ends */
  rainStrength: 0,
  /** whether it rained in the last frame; null right after loading */
  wasRaining: null as boolean | null,
};

/** Probability of rain on a day. */
const RAIN_CHANCE = 0.4;
/** Probability of a second shower on a rainy day. */
const RAIN_TWICE = 0.35;
/** Shortest duration of a shower, in hours. */
const SHOWER_MIN = 1.5;
/** Longest duration of a shower, in hours. */
const SHOWER_MAX = 2.5;
/** Seconds that the rain takes to reach full strength, and to stop. */
const RAIN_FADE_SECONDS = 4;

const randomShowerDuration = () => SHOWER_MIN + randomSource.next() * (SHOWER_MAX - SHOWER_MIN);

rollWeather.answer(() => {
  weather.showers = [];
  if (isTutorialOn() || game.day <= 2 || randomSource.next() >= RAIN_CHANCE) return false;
  const firstStart = 7.5 + 5.5 * randomSource.next();
  const firstEnd = firstStart + randomShowerDuration();
  weather.showers.push([roundTo2Decimals(firstStart), roundTo2Decimals(firstEnd)]);
  // the second shower starts at least two hours after the first and ends before the night
  if (randomSource.next() < RAIN_TWICE && firstEnd + 2 < 17.5) {
    const secondStart = firstEnd + 2 + randomSource.next() * Math.max(0, 17.5 - firstEnd - 2);
    weather.showers.push([
      roundTo2Decimals(secondStart),
      roundTo2Decimals(Math.min(19.5, secondStart + randomShowerDuration())),
    ]);
  }
  return true;
});

/** True if there is a shower at the current hour. */
export const showerNow = () =>
  !isNight() && weather.showers.some(([start, end]) => hourNow() >= start && hourNow() < end);

rainStrength.answer(() => weather.rainStrength);
// `showerNow` is right even while a farm loads. The mill catches up on its work then, and works faster in rain.
isRaining.answer(showerNow);

/** Starts and stops the rain, and waters the beds while it rains. */
export function updateShowers(dt: number): void {
  const isRainingNow = isRaining();
  weather.rainStrength = clamp(
    weather.rainStrength + (isRainingNow ? dt : -dt) / RAIN_FADE_SECONDS,
    0,
    1,
  );
  if (game.state === 'menu') return;
  if (game.state === 'playing') {
    announceChange(isRainingNow);
    if (isRainingNow) waterBeds(dt);
  }
  weather.wasRaining = isRainingNow;
}

function announceChange(isRainingNow: boolean) {
  if (weather.wasRaining === null || weather.wasRaining === isRainingNow) return;
  toast(
    isRainingNow
      ? 'Começou a chover: a horta está se regando sozinha'
      : 'A chuva parou. A horta ficou regada',
  );
}

const waterBeds = everySeconds(0.5, () => {
  for (const tile of tiles.values()) if (tile.isTilled && !tile.wet) setWet(tile, true);
});

/** Sets the day's showers. If the farm has just been loaded, the rain has its full strength at once. */
export function loadWeather(showers: Shower[], isFreshlyLoaded: boolean): void {
  weather.showers = showers;
  if (isFreshlyLoaded) setFields(weather, { wasRaining: null, rainStrength: showerNow() ? 1 : 0 });
}

const weatherSchema = v.object({
  sh: listSkippingInvalid(v.tuple([finiteNumber(0, 24), finiteNumber(0, 24)])),
});

/** `sh` holds today's showers. `rain` is only written for players with an older version of the game. */
export const weatherSection = section({
  read: weatherSchema,
  write: () => ({ rain: showerNow() ? 1 : 0, sh: weather.showers }),
  load: (saved) => loadWeather(saved?.sh ?? [], true),
});

STATES_BY_MESSAGE_KEY.wx = defineSyncedState({
  getState: weatherSection.write,
  schema: weatherSchema,
  applyState: ({ sh: showers }) => loadWeather(showers, false),
});
