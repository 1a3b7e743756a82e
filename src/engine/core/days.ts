import { two } from './texts';

// The player's own calendar: what comes once a day or a week goes by it.

/** "2026-12-03", as the player's clock has it. */
export const dayText = (date = new Date()) =>
  [date.getFullYear(), two(date.getMonth() + 1), two(date.getDate())].join('-');

/** So many days later, at that hour; a day with another length of night counts as one. */
export function dayAfter(date: Date, days: number, hour = 0): Date {
  const then = new Date(date);
  then.setDate(then.getDate() + days);
  then.setHours(hour, 0, 0, 0);
  return then;
}
