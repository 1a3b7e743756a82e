import { adExiste, adVer } from '../../defence/tools/ad-fix';
import { game } from '../../engine/core/game';
import { now, whenLeaving } from '../../engine/core/later';
import { sfx } from '../../engine/sound/sfx';
import { saveGame, toast } from '../../farm/page';
import { cloud } from '../../online/account/state';
import { countsAsPlayed } from '../../shell/save-file';
import { ANUNCIO, adTesteMostra, type Watch } from './state';

/** The native app's functions for videos. Each of them may be missing, and may throw. */
interface VideoShell {
  /** true if a video is loaded; where this function is missing, there are no videos */
  anuncioPronto?(): unknown;
  anuncioCarregar?(): void;
  /** "pronto", "carregando", "iniciando", "consentimento", or "erro" with its number and a text */
  anuncioEstado?(): unknown;
  /** plays a video; the app calls `trvAnuncioFim` when it has ended */
  verAnuncio?(kind: string): void;
}

function videos(): VideoShell | null {
  const { TralvinaApp: shell } = window as { TralvinaApp?: VideoShell };
  return typeof shell?.anuncioPronto === 'function' ? shell : null;
}

function tried<T>(ask: () => T): T | undefined {
  try {
    return ask();
  } catch {
    return undefined;
  }
}

adExiste.answer(() => !!videos() || ANUNCIO.teste);

/** True if a video can play now. */
export function adPronto(): boolean {
  const shell = videos();
  return shell ? !!tried(() => shell.anuncioPronto?.()) : ANUNCIO.teste;
}

const ERRORS: Record<string, string> = {
  0: 'Erro interno do AdMob',
  1: 'O AdMob recusou o pedido (configuração)',
  2: 'Sem internet para buscar o anúncio',
  3: 'O AdMob ainda não tem anúncio para este app (app novo: pode levar algumas horas)',
};
const LOADING = 'Buscando um anúncio…';

/** Returns why no video is ready, or an empty text if the reason isn't known. */
export function adPorque(): string {
  const state = String(tried(() => videos()?.anuncioEstado?.()) ?? '');
  if (!state || state === 'pronto') return '';
  if (state === 'carregando' || state === 'iniciando') return LOADING;
  if (state === 'consentimento') return 'Esperando a permissão de anúncios';
  const code = /^erro (-?\d+)/.exec(state)?.[1] ?? '';
  return ERRORS[code] ?? `AdMob: ${state.replace(/^erro /, '')}`;
}

function whyNot(why: string): string {
  if (why === 'erro') return 'O anúncio não abriu. Tente daqui a pouco.';
  if (why !== 'sem') return 'O anúncio foi fechado antes do fim: sem prêmio desta vez.';
  const reason = adPorque();
  const known = reason && reason !== LOADING ? ` (${reason})` : '';
  return `Nenhum anúncio disponível agora${known}. Tente daqui a pouco.`;
}

/** Ends the current video: gives the reward, or says why there is none. */
function ends(won: boolean, why = ''): void {
  const watch = ANUNCIO.vendo;
  if (!watch) return;
  clearTimeout(watch.limit);
  ANUNCIO.vendo = null;
  if (!won) {
    const says = whyNot(why);
    if (watch.falhou) watch.falhou(why, says);
    else toast(says);
    return;
  }
  countsAsPlayed();
  try {
    watch.ok();
  } catch (error) {
    console.error('O prêmio do anúncio falhou', error);
  }
  sfx.coin();
  cloud.lastPush = 0; // upload soon: a browser that crashes loses its last writes, and the video can't be repeated
  if (game.state !== 'menu') saveGame();
}

/** Cancels a video of that kind if it hasn't begun. */
export function adDesiste(tipo: string): void {
  if (ANUNCIO.vendo?.tipo === tipo && ANUNCIO.vendo.esperando) ANUNCIO.vendo = null;
}

/** Video that was given up because the app reported nothing for too long. Its end may still be reported. */
let silent: Watch | null = null;

Object.assign(window, {
  trvAnuncioFim: (_kind: unknown, won: unknown, why: unknown) => {
    // a late report on the previous video mustn't reward one that hasn't begun
    if (won && ANUNCIO.vendo?.esperando) return;
    if (won) ANUNCIO.vendo ??= silent;
    silent = null;
    ends(!!won, String(why ?? ''));
  },
});

/** Seconds for which the game waits for a video to load. */
const AD_ESPERA = 8;
/** Seconds between two checks whether it is loaded. */
const LOOK = 0.3;
/** Seconds after which a video is given up if the app never reports its end. */
const LOST = 300;

function play(watch: Watch) {
  watch.esperando = false;
  watch.limit = window.setTimeout(() => {
    if (ANUNCIO.vendo !== watch) return;
    ends(false, 'erro');
    silent = watch;
  }, LOST * 1000);
  try {
    videos()?.verAnuncio?.(watch.tipo);
    if (!videos()?.verAnuncio) ends(false, 'erro');
  } catch {
    if (ANUNCIO.vendo === watch) ends(false, 'erro');
  }
}

function playWhenReady(watch: Watch, until: number) {
  if (ANUNCIO.vendo !== watch || !watch.esperando) return;
  if (adPronto()) play(watch);
  else if (now() > until) ends(false, 'sem');
  else setTimeout(playWhenReady, LOOK * 1000, watch, until);
}

adVer.answer((tipo, ok, falhou) => {
  if (ANUNCIO.vendo) return;
  const watch: Watch = { tipo, ok, falhou, esperando: false, limit: 0 };
  ANUNCIO.vendo = watch;
  const shell = videos();
  if (!shell) {
    if (ANUNCIO.teste) adTesteMostra(tipo, (won) => ends(won, 'fechou'));
    else ends(false, 'sem');
  } else if (adPronto()) play(watch);
  else {
    watch.esperando = true;
    tried(() => shell.anuncioCarregar?.());
    toast('Carregando o anúncio…');
    playWhenReady(watch, now() + AD_ESPERA);
  }
});

// the reward belongs to the farm that the player has left
whenLeaving(() => {
  clearTimeout(ANUNCIO.vendo?.limit);
  ANUNCIO.vendo = silent = null;
});
