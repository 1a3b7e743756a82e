const whole = new Intl.NumberFormat('pt-BR', { maximumFractionDigits: 0, useGrouping: true });

/** A whole number with a point every three digits: 1.234 */
export const fmtN = (n: number) => whole.format(Math.round(n));

/** At least two digits: "05" */
export const two = (n: number) => String(n).padStart(2, '0');

/** A time that runs down: "3:58", "7:05:00" */
export function fmtClock(seconds: number): string {
  const h = Math.floor(seconds / 3600);
  const m = Math.floor(seconds / 60) % 60;
  const s = seconds % 60;
  return h ? `${h}:${two(m)}:${two(s)}` : `${m}:${two(s)}`;
}

/** "1 planta", "2 plantas" */
export const plural = (n: number, one: string, many: string) => `${n} ${n === 1 ? one : many}`;

/** A thing whose name begins with a feminine word: "luminária", "casa dos trabalhadores". */
const isFem = (name: string) => /^(\S*a|torre)(\s|:|$)/i.test(name);

/** "o" or "a", as the thing's name has it. */
export const oA = (name: string) => (isFem(name) ? 'a' : 'o');

/** "a, b e c" */
export const listPt = (list: readonly string[]) =>
  list.length < 2 ? (list[0] ?? '') : `${list.slice(0, -1).join(', ')} e ${list.at(-1)}`;

/** A duration: "45 s", "2 min 5 s", "1 h 20 min" */
export function fmtTime(seconds: number): string {
  const s = Math.max(0, Math.round(seconds));
  const pair = (a: number, one: string, b: number, two: string) =>
    b ? `${a} ${one} ${b} ${two}` : `${a} ${one}`;
  if (s < 60) return `${s} s`;
  if (s < 3600) return pair(Math.floor(s / 60), 'min', s % 60, 's');
  const minutes = Math.round(s / 60);
  return pair(Math.floor(minutes / 60), 'h', minutes % 60, 'min');
}
