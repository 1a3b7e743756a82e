import { adExiste, adVer } from '../../defence/tools/ad-fix';
import { game } from '../../engine/core/game';
import { nowSeconds, onLeaveFarm } from '../../engine/core/later';
import { sfx } from '../../engine/sound/sfx';
import { saveGame, toast } from '../../farm/page';
import { cloud } from '../../online/account/state';
import { markPlayed } from '../../shell/save-file';
import { ANUNCIO, adTesteMostra, type VideoWatch } from './state';

/** The native app's functions for videos. Each of them may be missing, and may throw. */
interface VideoApp {
  /** true if a video is loaded; where this function is missing, there are no videos */
  anuncioPronto?(): unknown;
  anuncioCarregar?(): void;
  /** "pronto", "carregando", "iniciando", "consentimento", or "erro" with its number and a text */
  anuncioEstado?(): unknown;
  /** plays a video; the app calls `trvAnuncioFim` when it has ended */
  verAnuncio?(kind: string): void;
}

function videoApp(): VideoApp | null {
  const { TralvinaApp: shell } = window as { TralvinaApp?: VideoApp };
  return typeof shell?.anuncioPronto === 'function' ? shell : null;
}

function tryCall<T>(ask: () => T): T | undefined {
  try {
    return ask();
  } catch {
    return undefined;
  }
}

adExiste.answer(() => !!videoApp() || ANUNCIO.teste);

/** True if a video can play now. */
export function adPronto(): boolean {
  const shell = videoApp();
  return shell ? !!tryCall(() => shell.anuncioPronto?.()) : ANUNCIO.teste;
}

const ERRORS: Record<string, string> = {
  0: 'Erro interno do AdMob',
  1: 'O AdMob recusou o pedido (configuração)',
  2: 'Sem internet para buscar o anúncio',
  3: 'O AdMob ainda não tem anúncio para este app (app novo: pode levar algumas horas)',
};
const LOADING_TEXT = 'Buscando um anúncio…';

/** Returns why no video is ready, or an empty text if the reason isn't known. */
export function adPorque(): string {
  const state = String(tryCall(() => videoApp()?.anuncioEstado?.()) ?? '');
  if (!state || state === 'pronto') return '';
  if (state === 'carregando' || state === 'iniciando') return LOADING_TEXT;
  if (state === 'consentimento') return 'Esperando a permissão de anúncios';
  const code = /^erro (-?\d+)/.exec(state)?.[1] ?? '';
  return ERRORS[code] ?? `AdMob: ${state.replace(/^erro /, '')}`;
}

function failureText(why: string): string {
  if (why === 'erro') return 'O anúncio não abriu. Tente daqui a pouco.';
  if (why !== 'sem') return 'O anúncio foi fechado antes do fim: sem prêmio desta vez.';
  const reason = adPorque();
  const known = reason && reason !== LOADING_TEXT ? ` (${reason})` : '';
  return `Nenhum anúncio disponível agora${known}. Tente daqui a pouco.`;
}

/** Ends the current video: gives the reward, or says why there is none. */
function endVideo(won: boolean, why = ''): void {
  const watch = ANUNCIO.vendo;
  if (!watch) return;
  clearTimeout(watch.limit);
  ANUNCIO.vendo = null;
  if (!won) {
    const says = failureText(why);
    if (watch.falhou) watch.falhou(why, says);
    else toast(says);
    return;
  }
  markPlayed();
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
let unreportedVideo: VideoWatch | null = null;

Object.assign(window, {
  trvAnuncioFim: (_kind: unknown, won: unknown, why: unknown) => {
    // a late report on the previous video mustn't reward one that hasn't begun
    if (won && ANUNCIO.vendo?.esperando) return;
    if (won) ANUNCIO.vendo ??= unreportedVideo;
    unreportedVideo = null;
    endVideo(!!won, String(why ?? ''));
  },
});

/** Seconds for which the game waits for a video to load. */
const AD_ESPERA = 8;
/** Seconds between two checks whether it is loaded. */
const CHECK_INTERVAL = 0.3;
/** Seconds after which a video is given up if the app never reports its end. */
const REPORT_TIMEOUT = 300;

function play(watch: VideoWatch) {
  watch.esperando = false;
  watch.limit = window.setTimeout(() => {
    if (ANUNCIO.vendo !== watch) return;
    endVideo(false, 'erro');
    unreportedVideo = watch;
  }, REPORT_TIMEOUT * 1000);
  try {
    videoApp()?.verAnuncio?.(watch.tipo);
    if (!videoApp()?.verAnuncio) endVideo(false, 'erro');
  } catch {
    if (ANUNCIO.vendo === watch) endVideo(false, 'erro');
  }
}

function playWhenReady(watch: VideoWatch, until: number) {
  if (ANUNCIO.vendo !== watch || !watch.esperando) return;
  if (adPronto()) play(watch);
  else if (nowSeconds() > until) endVideo(false, 'sem');
  else setTimeout(playWhenReady, CHECK_INTERVAL * 1000, watch, until);
}

adVer.answer((tipo, ok, falhou) => {
  if (ANUNCIO.vendo) return;
  const watch: VideoWatch = { tipo, ok, falhou, esperando: false, limit: 0 };
  ANUNCIO.vendo = watch;
  const shell = videoApp();
  if (!shell) {
    if (ANUNCIO.teste) adTesteMostra(tipo, (won) => endVideo(won, 'fechou'));
    else endVideo(false, 'sem');
  } else if (adPronto()) play(watch);
  else {
    watch.esperando = true;
    tryCall(() => shell.anuncioCarregar?.());
    toast('Carregando o anúncio…');
    playWhenReady(watch, nowSeconds() + AD_ESPERA);
  }
});

// the reward belongs to the farm that the player has left
onLeaveFarm(() => {
  clearTimeout(ANUNCIO.vendo?.limit);
  ANUNCIO.vendo = unreportedVideo = null;
});
