import * as v from 'valibot';
import { or, real, rows, text, whole } from '../../../engine/core/outside';
import { SAVED, section } from '../../../engine/core/section';
import { caes, caoCria, caoTira } from './dogs';

const place = real(-200, 200);
const tenth = (n: number) => Math.round(10 * n) / 10;

/** Maximum number of dogs read from a save or a message. A farm with all its land has room for only three. */
export const DOGS = 20;

/** Fields: kennel, name, coat, days with meat, today's meal, health, x, z. */
SAVED.caes = section({
  read: rows(
    v.tuple([
      whole(),
      or(text(20), 'Rex'),
      or(whole(), 0),
      or(whole(), 0),
      or(whole(0, 2), 0),
      or(whole(1), 1),
      place,
      place,
    ]),
    DOGS,
  ),
  write: () =>
    caes
      .filter((c) => !c.down || c.downT > 0)
      .map(({ home, nome, cor, dias, comeu, hp, pos }) => [
        home,
        nome,
        cor,
        dias,
        comeu,
        Math.max(1, Math.round(hp)),
        tenth(pos.x),
        tenth(pos.z),
      ]),
  clear: () => {
    for (const c of [...caes]) caoTira(c);
  },
  load: (saved = []) => {
    for (const [home, nome, cor, dias, comeu, hp, x, z] of saved) {
      caoCria({ home, nome: nome || 'Rex', cor, dias, comeu, hp }, { x, z });
    }
  },
});
