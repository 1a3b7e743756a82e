import * as v from 'valibot';
import { addDays, dateText } from '../../engine/core/days';
import { integer, optionalField, orDefault, text } from '../../engine/core/schemas';
import { type CropKey, cropKeys } from '../../engine/world/crop-kinds';
import { inSeason } from '../../farm/seasons';
import { profile } from '../../shell/profile/profile';
import { type Prize, prizeCoins } from '../prizes';

/** Days in a row on which the player took a gift. Saved with the farm, so the keys must not change. */
const streakSchema = v.object({
  /** day of the last gift; empty before the first one */
  u: orDefault(text(10), ''),
  /** number of days in a row up to that day */
  s: orDefault(integer(), 0),
});
type Streak = v.InferOutput<typeof streakSchema>;

const dailyGiftsSchema = v.object({
  ...streakSchema.entries,
  /** the streak before the last gift */
  a: optionalField(streakSchema),
  /** the streak that counts while `u` lies in the future; `currentStreak` sets it and explains why */
  r: optionalField(streakSchema),
  /** longest streak, in days */
  m: orDefault(integer(), 0),
  /** number of all gifts */
  t: orDefault(integer(), 0),
});

declare module '../../shell/profile/profile' {
  interface Profile {
    /** daily gifts */
    diario?: v.InferOutput<typeof dailyGiftsSchema>;
  }
}

/** Returns the record of daily gifts from the profile. An invalid record is replaced by an empty one. */
export function diaEstado(): v.InferOutput<typeof dailyGiftsSchema> {
  const parsedRecord = v.safeParse(dailyGiftsSchema, profile.diario);
  profile.diario = parsedRecord.success ? parsedRecord.output : v.parse(dailyGiftsSchema, {});
  return profile.diario;
}

/** Returns how many days in a row the streak has if the player also takes a gift on `day`. */
function countStreakDays(day: Date, { u: lastDay, s: dayCount }: Streak): number {
  if (lastDay === dateText(day)) return dayCount;
  return lastDay === dateText(addDays(day, -1)) ? dayCount + 1 : 1;
}

/**
 * Returns the player's streak: its last day (`u`) and its number of days (`s`).
 *
 * If the device's clock is or was wrong, the saved last day can lie in the future. Today then replaces it: the player
 * keeps the streak, but gets no second gift today.
 */
export function currentStreak(): Streak {
  const giftRecord = diaEstado();
  const today = new Date();
  const todayText = dateText(today);
  if (giftRecord.u <= todayText) giftRecord.r = undefined;
  else if (!giftRecord.r || giftRecord.r.u > todayText) {
    giftRecord.r = {
      u: todayText,
      s: Math.max(giftRecord.s, giftRecord.a ? countStreakDays(today, giftRecord.a) : 0),
    };
  }
  return giftRecord.r ?? { u: giftRecord.u, s: giftRecord.s };
}

/** Today's gift, and the streak that it belongs to. */
export interface StreakStatus {
  /** a gift can be taken today */
  canTakeGift: boolean;
  /** number of days in a row, including today */
  dayCount: number;
  /** index of today's gift among the seven of a week */
  giftIndex: number;
  /** the player missed a day, so the streak begins again */
  wasBroken: boolean;
}

/** Returns today's gift, and whether the player can still take it. */
export function diaProximo(): StreakStatus {
  const today = new Date();
  const lastStreak = currentStreak();
  const dayCount = countStreakDays(today, lastStreak);
  const canTakeGift = lastStreak.u !== dateText(today);
  return {
    canTakeGift,
    dayCount,
    giftIndex: (Math.max(1, dayCount) - 1) % 7,
    wasBroken: canTakeGift && dayCount < lastStreak.s,
  };
}

/** Returns the crop of the day. It stays the same all day, unless the farm's season changes. */
function diaSemente(): CropKey {
  const crops = cropKeys().filter((cropKey) => inSeason(cropKey));
  const today = new Date();
  const dayHash =
    ((7 * 31 + today.getFullYear()) * 31 + today.getMonth() + 1) * 31 + today.getDate();
  return crops[dayHash % crops.length] ?? 'cenoura';
}

/** One of the seven gifts of a week. */
export interface DailyGift {
  icon: string;
  isChest?: true;
  prize: Prize;
}

/** Returns the seven gifts of a week, for the player's level and the farm's season. */
export function diaPremios(): readonly DailyGift[] {
  const seedItem = `sem_${diaSemente()}`;
  return [
    { icon: 'moeda', prize: [['moedas', prizeCoins(100)]] },
    { icon: 'racao', prize: [['racao', 15]] },
    { icon: seedItem, prize: [[seedItem, 10]] },
    {
      icon: 'madeira',
      prize: [
        ['madeira', 60],
        ['pedra', 30],
      ],
    },
    { icon: 'moeda', prize: [['moedas', prizeCoins(300)]] },
    {
      icon: 'adubo',
      prize: [
        ['adubo', 8],
        ['racao', 20],
      ],
    },
    {
      icon: 'lj_bau',
      isChest: true,
      prize: [
        ['moedas', prizeCoins(800)],
        ['ferro', 8],
        ['ouro', 2],
        [seedItem, 15],
      ],
    },
  ];
}
