import { addDays, dateText } from '../../engine/core/days';
import { capitalize, falta, plural } from '../../engine/core/texts';
import { multiplayerRole } from '../../farm/deed';
import { profile } from '../../shell/profile/profile';
import { diaEstado } from '../daily/streak';
import '../week';
import { semDegraus, semEstado, semMetas } from '../week/record';
import { semPlanta, semSegunda, semTema, themeOf } from '../week/themes';
import { type Aviso, avisosLista } from './list';

// Adds notifications about tomorrow's gift and the week's event.

/** True if gifts and prizes aren't for this player: a guest's device has the host's profile. */
const isGuest = () => multiplayerRole() === 'guest';

/**
 * Returns a notification about tomorrow's gift if the player has taken today's. `em` is when it is shown,
 * `t` its title, and `x` its text.
 */
function giftNotifications(now: Date): Aviso[] {
  const { u: lastGiftDay, s: dayCount } = diaEstado();
  if (isGuest() || lastGiftDay !== dateText(now)) return [];
  const nextGiftNumber = (dayCount % 7) + 1;
  return [
    {
      id: 8,
      em: +addDays(now, 1, 12),
      t:
        nextGiftNumber === 7
          ? '🎁 O baú do Dia 7 está liberado!'
          : `🎁 Presente do Dia ${nextGiftNumber} liberado!`,
      x: `${dayCount > 1 ? `Você está com ${dayCount} dias seguidos. ` : ''}Entre hoje para não perder a sequência!`,
    },
  ];
}

/** Returns notifications about the next week's event, and about the last day of this one. */
function weekNotifications(now: Date): Aviso[] {
  const monday = semSegunda(now);
  const nextMonday = addDays(monday, 7);
  const nextTheme = themeOf(semTema(nextMonday));
  const notifications: Aviso[] = [
    {
      id: 6,
      em: +addDays(nextMonday, 0, 10),
      t: `⭐ Começou a ${nextTheme.name}!`,
      x: `${nextTheme.bonusText(semPlanta(nextMonday))} Bronze, prata e ouro com prêmio.`,
    },
  ];
  const sunday = +addDays(monday, 6, 10);
  if (isGuest() || !profile.semana || sunday <= +now) return notifications;
  const week = semEstado();
  const reachedStepCount = semDegraus(week);
  if (reachedStepCount === 3) return notifications;
  const { name: themeName, unitNames } = themeOf(week.ev);
  const missingCount = week.enc ? 3 - reachedStepCount : (semMetas(week)[2] ?? 0) - week.p;
  notifications.unshift({
    id: 7,
    em: sunday,
    t: `⏰ Último dia da ${themeName}!`,
    x: `${capitalize(falta(plural(missingCount, ...unitNames)))} para o ouro. Venha buscar o prêmio!`,
  });
  return notifications;
}

avisosLista.wrap((inner) => (time = Date.now()) => {
  const now = new Date(time);
  return [...inner(time), ...giftNotifications(now), ...weekNotifications(now)];
});
