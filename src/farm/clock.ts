import { game } from '../engine/core/game';
import { hook } from '../engine/core/hook';
import { finiteNumber } from '../engine/core/schemas';
import { section } from '../engine/core/section';
import { setFields } from '../engine/core/set';
import { twoDigits } from '../engine/core/texts';
import { banner } from '../engine/effects/banner';
import { dawn } from './dawn';
import { multiplayerRole } from './deed';
import { calmMode, fullMoon, queenNight } from './night';
import { deferSaving } from './page';

/** Length of the day in real seconds: 06:00 to 20:00 on the farm's clock. */
export const DAY_LEN = 540;
/** Length of the night in real seconds: 20:00 to 06:00 on the farm's clock. */
export const NIGHT_LEN = 180;
/** Length of day and night together, in real seconds. */
export const CYCLE = DAY_LEN + NIGHT_LEN;

/** Returns the hour, from 6 to 30; 30 is 06:00 of the next morning. */
export const hourNow = () =>
  game.timeOfDay < DAY_LEN
    ? 6 + (game.timeOfDay / DAY_LEN) * 14
    : 20 + ((game.timeOfDay - DAY_LEN) / NIGHT_LEN) * 10;

export const isNight = () => game.timeOfDay >= DAY_LEN;

/** Returns the time as "05:50", in steps of ten minutes. */
export function clockText(): string {
  const hour = hourNow() % 24;
  return `${twoDigits(Math.floor(hour))}:${twoDigits(Math.floor((hour % 1) * 6) * 10)}`;
}

/** Advances the clock and starts the next day at 06:00. A guest waits for the host to start it. */
export const updateClock = hook((dt: number): void => {
  const wasNight = isNight();
  game.timeOfDay += dt;
  if (!wasNight && isNight()) startNight();
  if (game.timeOfDay < CYCLE) return;
  if (multiplayerRole() === 'guest') game.timeOfDay = CYCLE - 0.01;
  else deferSaving(dawn);
});

function startNight() {
  game.hauntDelay = 2;
  if (calmMode()) banner('Anoiteceu', 'Noite tranquila na fazenda');
  else if (fullMoon()) {
    banner('Lua cheia!', 'O Lobisomem vai aparecer com os fogos-fátuos');
    queenNight();
  } else banner('Anoiteceu', 'As assombrações vão sair da mata: proteja a fazenda');
}

/** Saves the time of day in seconds since 06:00. At night, the first haunt (night creature) comes 2 s after loading. */
export const timeSection = section({
  read: finiteNumber(0, CYCLE),
  write: () => game.timeOfDay,
  load: (saved = 0) => {
    setFields(game, { timeOfDay: saved, hauntDelay: 2 });
  },
});
