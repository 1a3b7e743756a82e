import * as v from 'valibot';
import { dayAfter } from '../../engine/core/days';
import { hook } from '../../engine/core/hook';
import { finiteNumber, orDefault } from '../../engine/core/outside';
import { storedValue } from '../../shell/device';
import { type AvisoEvento, avisosEventos } from './coming';

/** A notification that the phone shows while the game is closed. `em`: when, in ms since 1970. */
export interface Aviso {
  id: number;
  em: number;
  t: string;
  x: string;
}

const HOUR = 3600_000;
const DAY = 24 * HOUR;
const AVISO = {
  /** maximum number of notifications about the farm in 24 hours */
  max: 3,
  /** events within so many ms share one notification */
  junta: 45 * 60_000,
  /** hours of the day between which notifications may come */
  cedo: 8,
  tarde: 22,
  /** days without play after which the player is reminded of the farm */
  falta: 2,
};

/** Moves a time at night to the next morning. */
function avisosHorario(at: number): number {
  const when = new Date(at);
  const hour = when.getHours();
  if (hour >= AVISO.cedo && hour < AVISO.tarde) return at;
  return +dayAfter(when, hour < AVISO.cedo ? 0 : 1, AVISO.cedo);
}

// --- notifications that were shown ---

const timesSchema = orDefault(v.array(finiteNumber(0, 1e15)), []);
/**
 * Times of the notifications scheduled when the player last left (`l`), and of those shown in the last 24 hours (`m`).
 */
const notificationTimes = storedValue(
  'trv-avisos-hist',
  v.object({ l: timesSchema, m: timesSchema }),
  { l: [], m: [] },
);

const findShownTimes = (at: number) => {
  const { l, m } = notificationTimes.read();
  // a time in the future was saved while the clock was ahead
  return [...m, ...l].filter((one) => one <= at && one > at - DAY);
};

/** Notes that the player is back, so that the phone has dropped all notifications that weren't shown yet. */
export const avisosVoltar = (at = Date.now()) =>
  void notificationTimes.keep({ l: [], m: findShownTimes(at) });
/** Notes which notifications were passed to the phone. */
export const avisosEntregues = (list: readonly Aviso[], at = Date.now()) =>
  void notificationTimes.keep({
    l: list.filter(({ id }) => id !== REMINDER_ID).map(({ em }) => em),
    m: findShownTimes(at),
  });

// --- the list ---

/** Id of the reminder of the farm. */
const REMINDER_ID = 9;

function combineTexts(group: readonly (AvisoEvento & { em: number })[]) {
  const [first] = group;
  if (group.length < 2) return { t: first?.t ?? '', x: first?.x ?? '' };
  return { t: '🌻 Novidades na sua fazenda!', x: `${group.map(({ c }) => c).join(' · ')}.` };
}

/** Returns the notifications to show while nobody plays. Other modules add theirs at the end. */
export const avisosLista = hook((at = Date.now()): Aviso[] => {
  const events = avisosEventos()
    .map((one) => ({ ...one, em: avisosHorario(at + 1000 * one.s) }))
    .sort((a, b) => a.em - b.em);
  const groups: (typeof events)[] = [];
  for (const one of events) {
    const last = groups.at(-1);
    if (last?.[0] && one.em < last[0].em + AVISO.junta) last.push(one);
    else groups.push([one]);
  }
  const left = Math.max(0, AVISO.max - findShownTimes(at).length);
  const evening = dayAfter(new Date(at), AVISO.falta, 18);
  evening.setMinutes(30);
  return [
    ...groups
      .slice(0, left)
      .map((group, i) => ({ id: i + 1, em: group[0]?.em ?? at, ...combineTexts(group) })),
    {
      id: REMINDER_ID,
      em: +evening,
      t: '💛 Sua fazenda sente sua falta!',
      x: 'Os bichos e a horta estão esperando por você. Venha ver como está tudo!',
    },
  ];
});
