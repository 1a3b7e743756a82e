import * as v from 'valibot';
import { game } from '../../engine/core/game';
import { integer, orDefault } from '../../engine/core/outside';
import { set } from '../../engine/core/set';
import { toast, tutorialOn } from '../../farm/page';
import { IN_APP } from '../../online/addresses';
import { saveSettings, settings } from '../../shell/settings';
import { visita } from '../../social/visit/state';
import { type Aviso, avisosEntregues, avisosLista, avisosVoltar } from './list';

/** The native app's functions for notifications. Each of them may be missing, and may throw. */
export interface NotificationApp {
  /** replaces all scheduled notifications */
  avisosAgendar(list: string): void;
  avisosPermitido?(): unknown;
  /** true if the system must still ask for permission */
  avisosPrecisaPedir?(): unknown;
  /** lets the system ask */
  avisosPedir?(): void;
  avisosAbrirConfig?(): void;
}

declare module '../../shell/settings' {
  interface Settings {
    avisos: boolean;
    /** the player has been asked */
    avisosPerguntou: boolean;
    /** how often the system has asked when the game started */
    avisosSistema: number;
  }
}
// resetting the settings doesn't change these
const settingsSchema = v.object({
  avisos: orDefault(v.boolean(), true),
  avisosPerguntou: orDefault(v.boolean(), false),
  avisosSistema: orDefault(integer(), 0),
});
set(settings, v.parse(settingsSchema, settings));

/** Returns the native app if it can show notifications. For tests on a computer, set `__avTeste`. */
export function notificationApp(): NotificationApp | null {
  const { TralvinaApp: shell, __avTeste: test } = window as {
    TralvinaApp?: Partial<NotificationApp>;
    __avTeste?: unknown;
  };
  return (IN_APP || test) && typeof shell?.avisosAgendar === 'function'
    ? (shell as NotificationApp)
    : null;
}

/** Calls the native app; undefined if it can't answer. */
export function callApp<T>(question: (shell: NotificationApp) => T): T | undefined {
  try {
    const shell = notificationApp();
    return shell ? question(shell) : undefined;
  } catch {
    return undefined;
  }
}

export const isAllowed = () => callApp((shell) => shell.avisosPermitido?.() ?? false);

const scheduleNotifications = (list: readonly Aviso[]) =>
  callApp((shell) => {
    shell.avisosAgendar(JSON.stringify(list));
    return true;
  });

/** Schedules notifications for what gets ready while the player is away. The app calls this when the player leaves. */
function avisosSair() {
  if (!notificationApp() || visita.on) return;
  if (!settings.avisos || game.state === 'menu' || tutorialOn() || !isAllowed()) {
    scheduleNotifications([]);
    return;
  }
  const list = avisosLista();
  if (scheduleNotifications(list)) avisosEntregues(list);
}

/** Shows a test notification in five seconds. */
export function showTestNotification(): void {
  const sent = scheduleNotifications([
    {
      id: 8,
      em: Date.now() + 5000,
      t: '🌻 Teste da Tralvina',
      x: 'Funcionou! É assim que chegam os avisos da colheita, dos bichos e das obras.',
    },
  ]);
  toast(
    sent
      ? 'Em 5 segundos chega uma notificação de teste. Se não chegar, o celular está bloqueando os avisos do jogo.'
      : 'Não deu para testar agora.',
  );
}

/** Handles the player's answer to the system's question. */
function trvAvisosPerm(given: unknown) {
  if (given) {
    settings.avisos = true;
    saveSettings();
  }
  if (game.state === 'menu') return;
  toast(
    given
      ? 'Pronto! Vamos te avisar quando a fazenda precisar de você.'
      : 'Sem avisos por enquanto. Dá para ligar depois em Configurações > Notificações.',
  );
}

Object.assign(window, { avisosSair, trvAvisosPerm });

if (notificationApp()) avisosVoltar();
document.addEventListener('visibilitychange', () => {
  if (!document.hidden && notificationApp()) avisosVoltar();
});
