import { twoDigits } from '../../engine/core/texts';

const DAY_MS = 24 * 3600_000;

const lastMidnight = () => new Date().setHours(0, 0, 0, 0);

/** Formats a time of day: "09:05". */
export const mwHora = (time: number) => {
  const date = new Date(time);
  return `${twoDigits(date.getHours())}:${twoDigits(date.getMinutes())}`;
};
/** True if a time, in ms since the epoch, is today. */
export const mwHoje = (time: number) => time >= lastMidnight();
const dayAndMonth = (time: number) => {
  const date = new Date(time);
  return `${twoDigits(date.getDate())}/${twoDigits(date.getMonth() + 1)}`;
};

/** Formats how long ago something happened: "jogou hoje", "ontem", "há 3 dias", "faz tempo"; empty if unknown. */
export function mwQuando(time = 0, verb = ''): string {
  if (!time) return '';
  const days = Math.ceil((lastMidnight() - time) / DAY_MS);
  if (days >= 60) return 'faz tempo';
  if (days >= 2) return `há ${days} dias`;
  const dayWord = days < 1 ? 'hoje' : 'ontem';
  return verb ? `${verb} ${dayWord}` : dayWord;
}

/** Formats when a message was written: minutes ago, the time, or the date. */
export function chQuando(time: number): string {
  const secondsAgo = (Date.now() - time) / 1000;
  if (secondsAgo < 60) return 'agora';
  if (secondsAgo < 3600) return `${Math.floor(secondsAgo / 60)} min`;
  return mwHoje(time) ? mwHora(time) : dayAndMonth(time);
}

/** Formats when a muted player may write again. */
export const chAte = (time: number) =>
  new Date(time).toDateString() === new Date().toDateString()
    ? `as ${mwHora(time)}`
    : `${dayAndMonth(time)} às ${mwHora(time)}`;
