import { game } from '../engine/core/game';
import { hook } from '../engine/core/hook';
import { real } from '../engine/core/outside';
import { section } from '../engine/core/section';
import { set } from '../engine/core/set';
import { two } from '../engine/core/texts';
import { banner } from '../engine/effects/banner';
import { dawn } from './dawn';
import { netMode } from './deed';
import { calmMode, fullMoon, queenNight } from './night';
import { inOnePiece } from './page';

/** Seconds from 06:00 to 20:00, from there to 06:00, and of both. */
export const DAY_LEN = 540;
export const NIGHT_LEN = 180;
export const CYCLE = DAY_LEN + NIGHT_LEN;

/** The hour, from 6 on to 30, which is 06:00 of the next morning. */
export const hourNow = () =>
  game.t < DAY_LEN ? 6 + (game.t / DAY_LEN) * 14 : 20 + ((game.t - DAY_LEN) / NIGHT_LEN) * 10;

export const isNight = () => game.t >= DAY_LEN;

/** "05:50": the minutes move in tens. */
export function clockText(): string {
  const h = hourNow() % 24;
  return `${two(Math.floor(h))}:${two(Math.floor((h % 1) * 6) * 10)}`;
}

/** Moves the day on; a guest waits for the new one until the host sends it. */
export const updateClock = hook((dt: number): void => {
  const wasNight = isNight();
  game.t += dt;
  if (!wasNight && isNight()) nightfall();
  if (game.t < CYCLE) return;
  if (netMode() === 'guest') game.t = CYCLE - 0.01;
  else inOnePiece(dawn);
});

function nightfall() {
  game.spawnT = 2;
  if (calmMode()) banner('Anoiteceu', 'Noite tranquila na fazenda');
  else if (fullMoon()) {
    banner('Lua cheia!', 'O Lobisomem vai aparecer com os fogos-fátuos');
    queenNight();
  } else banner('Anoiteceu', 'As assombrações vão sair da mata: proteja a fazenda');
}

/** Seconds into the day. */
export const timeSection = section({
  read: real(0, CYCLE),
  write: () => game.t,
  load: (saved = 0) => {
    set(game, { t: saved, spawnT: 2 });
  },
});
