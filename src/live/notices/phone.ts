import * as v from 'valibot';
import { game } from '../../engine/core/game';
import { or, whole } from '../../engine/core/outside';
import { set } from '../../engine/core/set';
import { toast, tutorialOn } from '../../farm/page';
import { IN_APP } from '../../online/addresses';
import { saveSettings, settings } from '../../shell/settings';
import { visita } from '../../social/visit/state';
import { type Aviso, avisosEntregues, avisosLista, avisosVoltar } from './list';

/** What the phone's shell does for notices. Any of it may be missing, and may throw. */
export interface NoticeShell {
  /** takes the place of all that was to ring */
  avisosAgendar(list: string): void;
  avisosPermitido?(): unknown;
  /** the system must still be asked, and asks */
  avisosPrecisaPedir?(): unknown;
  avisosPedir?(): void;
  avisosAbrirConfig?(): void;
}

declare module '../../shell/settings' {
  interface Settings {
    avisos: boolean;
    /** the player has been asked, and how often the system has asked him at the start */
    avisosPerguntou: boolean;
    avisosSistema: number;
  }
}
// going back to what a new device begins with leaves them as they are
const own = v.object({
  avisos: or(v.boolean(), true),
  avisosPerguntou: or(v.boolean(), false),
  avisosSistema: or(whole(), 0),
});
set(settings, v.parse(own, settings));

/** The shell that rings; none in a browser. A test on a computer sets `__avTeste`. */
export function phone(): NoticeShell | null {
  const { TralvinaApp: shell, __avTeste: test } = window as {
    TralvinaApp?: Partial<NoticeShell>;
    __avTeste?: unknown;
  };
  return (IN_APP || test) && typeof shell?.avisosAgendar === 'function'
    ? (shell as NoticeShell)
    : null;
}

/** Asks the shell something; nothing when it can't answer. */
export function ask<T>(question: (shell: NoticeShell) => T): T | undefined {
  try {
    const shell = phone();
    return shell ? question(shell) : undefined;
  } catch {
    return undefined;
  }
}

export const allowed = () => ask((shell) => shell.avisosPermitido?.() ?? false);

const ring = (list: readonly Aviso[]) =>
  ask((shell) => {
    shell.avisosAgendar(JSON.stringify(list));
    return true;
  });

/** The game is left: the phone learns what gets ready without it. */
function avisosSair() {
  if (!phone() || visita.on) return;
  if (!settings.avisos || game.state === 'menu' || tutorialOn() || !allowed()) {
    ring([]);
    return;
  }
  const list = avisosLista();
  if (ring(list)) avisosEntregues(list);
}

/** Rings once, in five seconds. */
export function testRing(): void {
  const sent = ring([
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

/** The system's answer to its own question. */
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

if (phone()) avisosVoltar();
document.addEventListener('visibilitychange', () => {
  if (!document.hidden && phone()) avisosVoltar();
});
