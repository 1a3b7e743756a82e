// The player's own calendar. Dates, weeks and seasons of everything that is given come from here.

const two = (n: number) => String(n).padStart(2, '0');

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
