import { twoDigits } from '../../engine/core/texts';

const DAY_MS = 24 * 3600_000;

const lastMidnight = () => new Date().setHours(0, 0, 0, 0);

/** Formats a time of day: "09:05". */
export const mwHora = (at: number) => {
  const when = new Date(at);
  return `${twoDigits(when.getHours())}:${twoDigits(when.getMinutes())}`;
};
export const mwHoje = (at: number) => at >= lastMidnight();
const dayAndMonth = (at: number) => {
  const when = new Date(at);
  return `${twoDigits(when.getDate())}/${twoDigits(when.getMonth() + 1)}`;
};

/** How long ago something happened: "jogou hoje", "ontem", "há 3 dias", "faz tempo"; empty if unknown. */
export function mwQuando(at = 0, verb = ''): string {
  if (!at) return '';
  const days = Math.ceil((lastMidnight() - at) / DAY_MS);
  if (days >= 60) return 'faz tempo';
  if (days >= 2) return `há ${days} dias`;
  const word = days < 1 ? 'hoje' : 'ontem';
  return verb ? `${verb} ${word}` : word;
}

/** When a message was written: minutes ago, the time, or the date. */
export function chQuando(at: number): string {
  const s = (Date.now() - at) / 1000;
  if (s < 60) return 'agora';
  if (s < 3600) return `${Math.floor(s / 60)} min`;
  return mwHoje(at) ? mwHora(at) : dayAndMonth(at);
}

/** When a muted player may write again. */
export const chAte = (at: number) =>
  new Date(at).toDateString() === new Date().toDateString()
    ? `as ${mwHora(at)}`
    : `${dayAndMonth(at)} às ${mwHora(at)}`;
