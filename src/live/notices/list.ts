import * as v from 'valibot';
import { dayAfter } from '../../engine/core/days';
import { hook } from '../../engine/core/hook';
import { or, real } from '../../engine/core/outside';
import { remembered } from '../../shell/device';
import { type AvisoEvento, avisosEventos } from './coming';

/** A notice that the phone rings by itself; `em` is when, in ms since the epoch. */
export interface Aviso {
  id: number;
  em: number;
  t: string;
  x: string;
}

const HOUR = 3600_000;
const DAY = 24 * HOUR;
const AVISO = {
  /** of the farm in any 24 hours */
  max: 3,
  /** what comes within so many ms is told together */
  junta: 45 * 60_000,
  /** hours between which the phone may ring */
  cedo: 8,
  tarde: 22,
  /** days without play before the farm is missed */
  falta: 2,
};

/** A moment out of the night. */
function avisosHorario(at: number): number {
  const when = new Date(at);
  const hour = when.getHours();
  if (hour >= AVISO.cedo && hour < AVISO.tarde) return at;
  return +dayAfter(when, hour < AVISO.cedo ? 0 : 1, AVISO.cedo);
}

// --- what has rung ---

const times = or(v.array(real(0, 1e15)), []);
/** handed over when the player left last, and rung in the last 24 hours */
const history = remembered('trv-avisos-hist', v.object({ l: times, m: times }), { l: [], m: [] });

const rungBy = (at: number) => {
  const { l, m } = history.read();
  // what rang later than now did so by a clock that was ahead
  return [...m, ...l].filter((one) => one <= at && one > at - DAY);
};

/** The player is back: the phone has dropped what had not rung. */
export const avisosVoltar = (at = Date.now()) => void history.keep({ l: [], m: rungBy(at) });
export const avisosEntregues = (list: readonly Aviso[], at = Date.now()) =>
  void history.keep({
    l: list.filter(({ id }) => id !== MISSED).map(({ em }) => em),
    m: rungBy(at),
  });

// --- the list ---

const MISSED = 9;

function together(group: readonly (AvisoEvento & { em: number })[]) {
  const [first] = group;
  if (group.length < 2) return { t: first?.t ?? '', x: first?.x ?? '' };
  return { t: '🌻 Novidades na sua fazenda!', x: `${group.map(({ c }) => c).join(' · ')}.` };
}

/** What the phone shall ring for while nobody plays. Rooms with news of their own add theirs behind. */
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
  const left = Math.max(0, AVISO.max - rungBy(at).length);
  const evening = dayAfter(new Date(at), AVISO.falta, 18);
  evening.setMinutes(30);
  return [
    ...groups
      .slice(0, left)
      .map((group, i) => ({ id: i + 1, em: group[0]?.em ?? at, ...together(group) })),
    {
      id: MISSED,
      em: +evening,
      t: '💛 Sua fazenda sente sua falta!',
      x: 'Os bichos e a horta estão esperando por você. Venha ver como está tudo!',
    },
  ];
});
