import * as v from 'valibot';
import { addDays } from '../../engine/core/days';
import { hook } from '../../engine/core/hook';
import { finiteNumber, orDefault } from '../../engine/core/schemas';
import { storedValue } from '../../shell/device';
import { type AvisoEvento, avisosEventos } from './farm-events';

/** A notification that the phone shows while the game is closed. The native app expects these names. */
export interface Aviso {
  id: number;
  /** when to show the notification, in ms since 1970 */
  em: number;
  /** title */
  t: string;
  /** text */
  x: string;
}

const HOUR_MS = 3600_000;
const DAY_MS = 24 * HOUR_MS;
/** Settings of the notifications. */
const AVISO = {
  /** maximum number of notifications about the farm in 24 hours */
  maxPerDay: 3,
  /** events that are less than this time apart, in ms, share one notification */
  maxGroupDuration: 45 * 60_000,
  /** notifications are shown only between these two hours of the day */
  earliestHour: 8,
  latestHour: 22,
  /** days without play after which the player is reminded of the farm */
  falta: 2,
};

/** Returns when to show a notification that is due at `time`. If that is at night, it waits until the next morning. */
function avisosHorario(time: number): number {
  const date = new Date(time);
  const hour = date.getHours();
  if (hour >= AVISO.earliestHour && hour < AVISO.latestHour) return time;
  return +addDays(date, hour < AVISO.earliestHour ? 0 : 1, AVISO.earliestHour);
}

// --- notifications that were shown ---

const timesSchema = orDefault(v.array(finiteNumber(0, 1e15)), []);
/**
 * Times of notifications, kept to count how many were shown in 24 hours. `l`: those that were scheduled when the player
 * last left. `m`: those that had been shown in the 24 hours before.
 */
const notificationTimes = storedValue(
  'trv-avisos-hist',
  v.object({ l: timesSchema, m: timesSchema }),
  { l: [], m: [] },
);

/** Returns the times of all notifications that were shown in the 24 hours before `now`. */
const findShownTimes = (now: number) => {
  const { l: scheduledTimes, m: shownTimes } = notificationTimes.read();
  // a time in the future was saved while the clock was ahead
  return [...shownTimes, ...scheduledTimes].filter((time) => time <= now && time > now - DAY_MS);
};

/** Forgets the notifications that weren't shown yet: the phone cancels them when the player comes back. */
export const avisosVoltar = (now = Date.now()) =>
  void notificationTimes.write({ l: [], m: findShownTimes(now) });
/** Saves the times of the notifications that were passed to the phone. */
export const saveScheduledTimes = (notifications: readonly Aviso[], now = Date.now()) =>
  void notificationTimes.write({
    l: notifications.filter(({ id }) => id !== REMINDER_ID).map(({ em }) => em),
    m: findShownTimes(now),
  });

// --- the list ---

/** Id of the notification that reminds a player who has been away for days. */
const REMINDER_ID = 9;

/** Returns the title (`t`) and text (`x`) of a notification about one or several events. */
function combineTexts(farmEvents: readonly (AvisoEvento & { em: number })[]) {
  const [firstEvent] = farmEvents;
  if (farmEvents.length < 2) return { t: firstEvent?.title ?? '', x: firstEvent?.text ?? '' };
  return {
    t: '🌻 Novidades na sua fazenda!',
    x: `${farmEvents.map(({ shortText }) => shortText).join(' · ')}.`,
  };
}

/** Returns the notifications to show while the player is away. Other modules add theirs at the end. */
export const avisosLista = hook((now = Date.now()): Aviso[] => {
  const farmEvents = avisosEventos()
    .map((event) => ({ ...event, em: avisosHorario(now + 1000 * event.secondsLeft) }))
    .sort((a, b) => a.em - b.em);
  const groups: (typeof farmEvents)[] = [];
  for (const event of farmEvents) {
    const lastGroup = groups.at(-1);
    if (lastGroup?.[0] && event.em < lastGroup[0].em + AVISO.maxGroupDuration)
      lastGroup.push(event);
    else groups.push([event]);
  }
  const remainingCount = Math.max(0, AVISO.maxPerDay - findShownTimes(now).length);
  const reminderTime = addDays(new Date(now), AVISO.falta, 18);
  reminderTime.setMinutes(30);
  return [
    ...groups
      .slice(0, remainingCount)
      .map((group, i) => ({ id: i + 1, em: group[0]?.em ?? now, ...combineTexts(group) })),
    {
      id: REMINDER_ID,
      em: +reminderTime,
      t: '💛 Sua fazenda sente sua falta!',
      x: 'Os bichos e a horta estão esperando por você. Venha ver como está tudo!',
    },
  ];
});
