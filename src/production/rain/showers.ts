import * as v from 'valibot';
import { game } from '../../engine/core/game';
import { clamp, round2 } from '../../engine/core/maths';
import { real, rows } from '../../engine/core/outside';
import { chance } from '../../engine/core/random';
import { section } from '../../engine/core/section';
import { set } from '../../engine/core/set';
import { every } from '../../engine/core/steps';
import { setWet, tiles } from '../../farm/beds';
import { hourNow, isNight } from '../../farm/clock';
import { toast, tutorialOn } from '../../farm/page';
import { SHARED, shared } from '../../farm/shared';
import { raining, rainNow, rollWeather } from '../../farm/weather';

/** A shower's start and end, in hours of the day. */
type Shower = [from: number, to: number];

export const weather = {
  /** today's showers */
  sh: [] as Shower[],
  /** how hard, 0 to 1: it begins and ends slowly */
  amt: 0,
  /** whether it rained when the player last saw the farm; null right after loading */
  seen: null as boolean | null,
};

/** Chance of a rainy day, and of a second shower on it. */
const RAIN_CHANCE = 0.4;
const RAIN_TWICE = 0.35;
/** Length of a shower, in hours. */
const SHOWER_MIN = 1.5;
const SHOWER_MAX = 2.5;
/** Seconds in which the rain comes and goes. */
const FADE = 4;

const long = () => SHOWER_MIN + chance.next() * (SHOWER_MAX - SHOWER_MIN);

rollWeather.answer(() => {
  weather.sh = [];
  if (tutorialOn() || game.day <= 2 || chance.next() >= RAIN_CHANCE) return false;
  const from = 7.5 + 5.5 * chance.next();
  const to = from + long();
  weather.sh.push([round2(from), round2(to)]);
  // at least two hours of sun, and no shower into the night
  if (chance.next() < RAIN_TWICE && to + 2 < 17.5) {
    const again = to + 2 + chance.next() * Math.max(0, 17.5 - to - 2);
    weather.sh.push([round2(again), round2(Math.min(19.5, again + long()))]);
  }
  return true;
});

/** It rains at this hour. */
export const showerNow = () =>
  !isNight() && weather.sh.some(([from, to]) => hourNow() >= from && hourNow() < to);

rainNow.answer(() => weather.amt);
raining.answer(showerNow); // also while a farm opens: its mill catches up at the rain's speed

/** Begins and ends the showers, and lets them water the beds. */
export function updateShowers(dt: number): void {
  const rain = raining();
  weather.amt = clamp(weather.amt + (rain ? dt : -dt) / FADE, 0, 1);
  if (game.state === 'menu') return;
  if (game.state === 'playing') {
    tellChange(rain);
    if (rain) water(dt);
  }
  weather.seen = rain;
}

function tellChange(rain: boolean) {
  if (weather.seen === null || weather.seen === rain) return;
  toast(
    rain
      ? 'Começou a chover: a horta está se regando sozinha'
      : 'A chuva parou. A horta ficou regada',
  );
}

const water = every(0.5, () => {
  for (const tile of tiles.values()) if (tile.soil && !tile.wet) setWet(tile, true);
});

/** Takes over the day's showers; on a farm that was just loaded the rain is there at once. */
export function loadWeather(sh: Shower[], fresh: boolean): void {
  weather.sh = sh;
  if (fresh) set(weather, { seen: null, amt: showerNow() ? 1 : 0 });
}

const savedWeather = v.object({ sh: rows(v.tuple([real(0, 24), real(0, 24)])) });

/** Only the showers are read; `rain` tells friends with an older game. */
export const weatherSection = section({
  read: savedWeather,
  write: () => ({ rain: showerNow() ? 1 : 0, sh: weather.sh }),
  load: (saved) => loadWeather(saved?.sh ?? [], true),
});

SHARED.wx = shared({
  now: weatherSection.write,
  read: savedWeather,
  take: ({ sh }) => loadWeather(sh, false),
});
