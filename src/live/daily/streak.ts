import * as v from 'valibot';
import { dayAfter, dayText } from '../../engine/core/days';
import { integer, optionalField, orDefault, text } from '../../engine/core/outside';
import { type CropKey, cropKeys } from '../../engine/world/crop-kinds';
import { inSeason } from '../../farm/seasons';
import { profile } from '../../shell/profile/profile';
import { type Goods, prizeCoins } from '../goods';

const streakSchema = v.object({
  /** day of the last gift; empty before the first one */
  u: orDefault(text(10), ''),
  /** number of days in a row up to that day */
  s: orDefault(integer(), 0),
});
type Streak = v.InferOutput<typeof streakSchema>;

const recordSchema = v.object({
  ...streakSchema.entries,
  /** the streak before the last gift */
  a: optionalField(streakSchema),
  /** replaces the streak while the last gift's day lies in the future, because the clock was or is wrong */
  r: optionalField(streakSchema),
  /** longest streak, in days */
  m: orDefault(integer(), 0),
  /** number of all gifts */
  t: orDefault(integer(), 0),
});

declare module '../../shell/profile/profile' {
  interface Profile {
    /** daily gifts */
    diario?: v.InferOutput<typeof recordSchema>;
  }
}

export function diaEstado(): v.InferOutput<typeof recordSchema> {
  const read = v.safeParse(recordSchema, profile.diario);
  profile.diario = read.success ? read.output : v.parse(recordSchema, {});
  return profile.diario;
}

/** Returns the number of days in a row if `day` has a gift, too. */
function daysUpTo(day: Date, { u, s }: Streak): number {
  if (u === dayText(day)) return s;
  return u === dayText(dayAfter(day, -1)) ? s + 1 : 1;
}

/** Returns the streak as of today. A clock that is wrong for a while neither ends it nor brings a second gift. */
export function currentStreak(): Streak {
  const kept = diaEstado();
  const now = new Date();
  const u = dayText(now);
  if (kept.u <= u) kept.r = undefined;
  else if (!kept.r || kept.r.u > u) {
    kept.r = { u, s: Math.max(kept.s, kept.a ? daysUpTo(now, kept.a) : 0) };
  }
  return kept.r ?? { u: kept.u, s: kept.s };
}

export interface StreakPosition {
  /** a gift can be taken today */
  pode: boolean;
  /** number of days in a row, including today */
  seq: number;
  /** index of today's card, 0 to 6 */
  i: number;
  /** a streak was broken */
  perdeu: boolean;
}

export function diaProximo(): StreakPosition {
  const now = new Date();
  const last = currentStreak();
  const seq = daysUpTo(now, last);
  const pode = last.u !== dayText(now);
  return { pode, seq, i: (Math.max(1, seq) - 1) % 7, perdeu: pode && seq < last.s };
}

/** Returns the crop of the day. It stays the same all day, unless the farm's season changes. */
function diaSemente(): CropKey {
  const crops = cropKeys().filter((k) => inSeason(k));
  const now = new Date();
  const h = ((7 * 31 + now.getFullYear()) * 31 + now.getMonth() + 1) * 31 + now.getDate();
  return crops[h % crops.length] ?? 'cenoura';
}

export interface DayGift {
  ic: string;
  bau?: true;
  itens: Goods;
}

/** Returns the seven gifts of a week, for the player's level and the farm's season. */
export function diaPremios(): readonly DayGift[] {
  const seed = `sem_${diaSemente()}`;
  return [
    { ic: 'moeda', itens: [['moedas', prizeCoins(100)]] },
    { ic: 'racao', itens: [['racao', 15]] },
    { ic: seed, itens: [[seed, 10]] },
    {
      ic: 'madeira',
      itens: [
        ['madeira', 60],
        ['pedra', 30],
      ],
    },
    { ic: 'moeda', itens: [['moedas', prizeCoins(300)]] },
    {
      ic: 'adubo',
      itens: [
        ['adubo', 8],
        ['racao', 20],
      ],
    },
    {
      ic: 'lj_bau',
      bau: true,
      itens: [
        ['moedas', prizeCoins(800)],
        ['ferro', 8],
        ['ouro', 2],
        [seed, 15],
      ],
    },
  ];
}
