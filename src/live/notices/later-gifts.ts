import { dayAfter, dayText } from '../../engine/core/days';
import { capitalize, falta, plural } from '../../engine/core/texts';
import { profile } from '../../shell/profile/profile';
import { diaEstado } from '../daily/streak';
import '../week';
import { semDegraus, semEstado, semMetas } from '../week/record';
import { semPlanta, semSegunda, semTema, themeOf } from '../week/themes';
import { type Aviso, avisosLista } from './list';

// Adds notifications about tomorrow's gift and the week's event.

function gift(now: Date): Aviso[] {
  const { u, s } = diaEstado();
  if (u !== dayText(now)) return [];
  const next = (s % 7) + 1;
  return [
    {
      id: 8,
      em: +dayAfter(now, 1, 12),
      t: next === 7 ? '🎁 O baú do Dia 7 está liberado!' : `🎁 Presente do Dia ${next} liberado!`,
      x: `${s > 1 ? `Você está com ${s} dias seguidos. ` : ''}Entre hoje para não perder a sequência!`,
    },
  ];
}

function week(now: Date): Aviso[] {
  const monday = semSegunda(now);
  const next = dayAfter(monday, 7);
  const coming = themeOf(semTema(next));
  const list: Aviso[] = [
    {
      id: 6,
      em: +dayAfter(next, 0, 10),
      t: `⭐ Começou a ${coming.nome}!`,
      x: `${coming.bonus(semPlanta(next))} Bronze, prata e ouro com prêmio.`,
    },
  ];
  const sunday = +dayAfter(monday, 6, 10);
  if (!profile.semana || sunday <= +now) return list;
  const record = semEstado();
  const reached = semDegraus(record);
  if (reached === 3) return list;
  const { nome, un } = themeOf(record.ev);
  const left = record.enc ? 3 - reached : (semMetas(record)[2] ?? 0) - record.p;
  list.unshift({
    id: 7,
    em: sunday,
    t: `⏰ Último dia da ${nome}!`,
    x: `${capitalize(falta(plural(left, ...un)))} para o ouro. Venha buscar o prêmio!`,
  });
  return list;
}

avisosLista.wrap((inner) => (at = Date.now()) => {
  const now = new Date(at);
  return [...inner(at), ...gift(now), ...week(now)];
});
