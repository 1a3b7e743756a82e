import * as v from 'valibot';
import { dateText } from '../../engine/core/days';
import { clamp } from '../../engine/core/maths';
import { finiteNumber, integer, orDefault, text } from '../../engine/core/schemas';
import { type CropKey, isCrop } from '../../engine/world/crop-kinds';
import { playerLevel } from '../../engine/world/land';
import { profile } from '../../shell/profile/profile';
import { isThemeValid, semFaltam, semSegunda, semTema, themeOf } from './themes';

/** An order of the city: item (`k`), amount (`n`), and whether it was delivered (`ok`). */
const orderSchema = v.object({ k: text(40), n: integer(1), ok: orDefault(v.boolean(), false) });
/** The player's record of one week. It is saved with the farm, so the keys must not change. */
const recordSchema = v.object({
  /** date of the week's Monday */
  w: text(10),
  /** key of the theme */
  ev: text(20),
  /** progress towards the goals */
  p: orDefault(integer(), 0),
  /** difficulty for this player: the goals are multiplied by it */
  f: finiteNumber(0.1, 2),
  /** number of goals (bronze, silver, gold) whose prizes were given */
  pg: orDefault(integer(0, 3), 0),
  /** the player has seen the week's window */
  visto: orDefault(v.boolean(), false),
  /** crop that sells for twice the price */
  planta: v.optional(v.custom<CropKey>(isCrop)),
  /** the city's orders */
  enc: v.optional(v.pipe(v.array(orderSchema), v.length(3))),
});
export type WeekRecord = v.InferOutput<typeof recordSchema>;

declare module './themes' {
  interface WeekTheme {
    /** the goals are the same for every player */
    hasFixedGoals?: boolean;
    /** returns this theme's own fields for the record of a new week; `difficulty` is the one for this player */
    createRecordFields?: (monday: Date, difficulty: number) => Pick<WeekRecord, 'planta' | 'enc'>;
  }
}
declare module '../../shell/profile/profile' {
  interface Profile {
    /** record of the current week */
    semana?: WeekRecord;
    /** record of the week before, needed again if the clock was wrong for a while */
    semAntes?: WeekRecord;
    /** number of weeks in which the player reached gold */
    semOuros?: number;
  }
}

/** Returns the difficulty of a new week. It rises with the player's level, and is lower if fewer days are left. */
function semFator(): number {
  const level = playerLevel();
  const [, levelFactor = 1.6] =
    [
      [3, 0.5],
      [8, 0.75],
      [15, 1],
      [25, 1.3],
    ].find(([maxLevel = 0]) => level <= maxLevel) ?? [];
  return Math.round(100 * levelFactor * Math.max(0.45, semFaltam() / 7)) / 100;
}

/** Rounds a goal or an amount to a number that is easy to read: at least 3, and from 20 on a multiple of 5. */
export const semRedondo = (amount: number) =>
  amount < 20 ? Math.max(3, Math.round(amount)) : 5 * Math.round(amount / 5);

/** Returns the week's goals for bronze, silver and gold, adjusted to the player. */
export function semMetas({ ev: themeKey, f: difficulty }: WeekRecord): readonly number[] {
  const { goals, hasFixedGoals } = themeOf(themeKey);
  return hasFixedGoals ? goals : goals.map((goal) => semRedondo(goal * difficulty));
}

/** Returns how many of the three goals (bronze, silver, gold) the player's progress (`p`) has reached. */
export const semDegraus = (week: WeekRecord) =>
  semMetas(week).filter((goal) => week.p >= goal).length;

/** Returns a saved record if it is valid and belongs to the week that begins on the Monday `mondayText`. */
function readWeekRecord(mondayText: string, savedRecord: unknown): WeekRecord | undefined {
  const result = v.safeParse(recordSchema, savedRecord);
  return result.success && result.output.w === mondayText && isThemeValid(result.output.ev)
    ? result.output
    : undefined;
}

/** Returns this week's record, and creates it in a new week. Prizes that weren't given in the old week are lost. */
export function semEstado(): WeekRecord {
  const monday = semSegunda();
  const mondayText = dateText(monday);
  const { semana: savedRecord } = profile;
  // this object was created or validated by an earlier call
  if (
    savedRecord === currentWeekRecord &&
    savedRecord?.w === mondayText &&
    isThemeValid(savedRecord.ev)
  )
    return savedRecord;
  currentWeekRecord = readWeekRecord(mondayText, savedRecord);
  if (!currentWeekRecord) {
    // While the clock was wrong, a record of another week may have replaced this week's. This week's is then in
    // `semAntes`.
    currentWeekRecord = readWeekRecord(mondayText, profile.semAntes);
    profile.semAntes = savedRecord;
  }
  if (!currentWeekRecord) {
    const difficulty = clamp(semFator(), 0.1, 2);
    const themeKey = semTema(monday);
    currentWeekRecord = {
      w: mondayText,
      ev: themeKey,
      p: 0,
      f: difficulty,
      pg: 0,
      visto: false,
      ...themeOf(themeKey).createRecordFields?.(monday, difficulty),
    };
  }
  profile.semana = currentWeekRecord;
  return currentWeekRecord;
}
/** The record that `semEstado` last returned. It is kept so that not every call has to validate the saved record. */
let currentWeekRecord: WeekRecord | undefined;
