import { twoDigits } from './texts';

// Dates in the player's time zone, for whatever happens once a day or once a week.

/** Returns the local date, such as "2026-12-03". */
export const dateText = (date = new Date()) =>
  [date.getFullYear(), twoDigits(date.getMonth() + 1), twoDigits(date.getDate())].join('-');

/** Returns the date that many days later, at the given hour. A day on which the clocks change counts as one day. */
export function addDays(date: Date, days: number, hour = 0): Date {
  const result = new Date(date);
  result.setDate(result.getDate() + days);
  result.setHours(hour, 0, 0, 0);
  return result;
}
