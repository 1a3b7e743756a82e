import * as v from 'valibot';
import { dayText } from '../../engine/core/days';
import { clamp } from '../../engine/core/maths';
import { finiteNumber, integer, orDefault, text } from '../../engine/core/outside';
import { type CropKey, isCrop } from '../../engine/world/crop-kinds';
import { playerLevel } from '../../engine/world/land';
import { profile } from '../../shell/profile/profile';
import { isThemeValid, semFaltam, semSegunda, semTema, themeOf } from './themes';

const orderSchema = v.object({ k: text(40), n: integer(1), ok: orDefault(v.boolean(), false) });
const recordSchema = v.object({
  /** date of the week's Monday */
  w: text(10),
  /** key of the theme */
  ev: text(20),
  /** progress towards the goals */
  p: orDefault(integer(), 0),
  /** difficulty for this player: the goals are multiplied by it */
  f: finiteNumber(0.1, 2),
  /** number of steps whose prizes were given */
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
    fixed?: boolean;
    /** returns more fields for the record of a new week; `hard` is its difficulty for this player */
    begin?: (monday: Date, hard: number) => Pick<WeekRecord, 'planta' | 'enc'>;
  }
}
declare module '../../shell/profile/profile' {
  interface Profile {
    semana?: WeekRecord;
    /** record of the week before, needed again if the clock was wrong for a while */
    semAntes?: WeekRecord;
    /** number of weeks in which the player reached gold */
    semOuros?: number;
  }
}

/** Returns the difficulty of a new week. It rises with the player's level and falls with the days that are over. */
function semFator(): number {
  const lvl = playerLevel();
  const [, byLevel = 1.6] =
    [
      [3, 0.5],
      [8, 0.75],
      [15, 1],
      [25, 1.3],
    ].find(([most = 0]) => lvl <= most) ?? [];
  return Math.round(100 * byLevel * Math.max(0.45, semFaltam() / 7)) / 100;
}

export const semRedondo = (n: number) =>
  n < 20 ? Math.max(3, Math.round(n)) : 5 * Math.round(n / 5);

export function semMetas({ ev, f }: WeekRecord): readonly number[] {
  const { metas, fixed } = themeOf(ev);
  return fixed ? metas : metas.map((n) => semRedondo(n * f));
}

/** Returns how many of the three steps (bronze, silver, gold) the player has reached. */
export const semDegraus = (week: WeekRecord) =>
  semMetas(week).filter((goal) => week.p >= goal).length;

/** Returns a saved record if it is valid and belongs to the week `w`. */
function readWeek(w: string, kept: unknown): WeekRecord | undefined {
  const read = v.safeParse(recordSchema, kept);
  return read.success && read.output.w === w && isThemeValid(read.output.ev)
    ? read.output
    : undefined;
}

/** Returns this week's record, and creates it in a new week. Prizes that weren't given in the old week are lost. */
export function semEstado(): WeekRecord {
  const monday = semSegunda();
  const w = dayText(monday);
  const { semana: kept } = profile;
  // this object was created or checked here before
  if (kept === currentWeek && kept?.w === w && isThemeValid(kept.ev)) return kept;
  currentWeek = readWeek(w, kept);
  if (!currentWeek) {
    currentWeek = readWeek(w, profile.semAntes);
    profile.semAntes = kept;
  }
  if (!currentWeek) {
    const f = clamp(semFator(), 0.1, 2);
    const ev = semTema(monday);
    currentWeek = {
      w,
      ev,
      p: 0,
      f,
      pg: 0,
      visto: false,
      ...themeOf(ev).begin?.(monday, f),
    };
  }
  profile.semana = currentWeek;
  return currentWeek;
}
let currentWeek: WeekRecord | undefined;
