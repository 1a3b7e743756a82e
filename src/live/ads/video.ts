import { adExiste, adVer } from '../../defence/tools/ad-fix';
import { game } from '../../engine/core/game';
import { setFields } from '../../engine/core/set';
import { nowSeconds, onLeaveFarm } from '../../engine/core/timers';
import { sfx } from '../../engine/sound/sfx';
import { hurtPlayer } from '../../farm/haunts/hurt';
import { saveGame, toast } from '../../farm/page';
import { cloud } from '../../online/account/state';
import { isWaitingForReward } from '../../online/account/switch-farm';
import { markFarmAsPlayed } from '../../shell/save-file';
import { type AdVideo, ANUNCIO } from './state';
import { adTesteMostra } from './test-screen';

/** The native app's functions for videos. Each of them may be missing, and may throw. */
interface NativeApp {
  /** returns true if a video is loaded; an app without this function has no videos */
  anuncioPronto?(): unknown;
  /** begins to load a video */
  anuncioCarregar?(): void;
  /**
   * returns the state of loading: "pronto" (ready), "carregando" (loading), "iniciando" (starting), "consentimento"
   * (waiting for the player's consent), or "erro" with a number and a text
   */
  anuncioEstado?(): unknown;
  /** plays a video; the app calls `trvAnuncioFim` when it has ended */
  verAnuncio?(kind: string): void;
}

function nativeApp(): NativeApp | null {
  const { TralvinaApp: app } = window as { TralvinaApp?: NativeApp };
  return typeof app?.anuncioPronto === 'function' ? app : null;
}

/** Calls a function of the native app, which may throw. Returns undefined if it does. */
function tryCall<T>(action: () => T): T | undefined {
  try {
    return action();
  } catch {
    return undefined;
  }
}

adExiste.answer(() => !!nativeApp() || ANUNCIO.isTestMode);

/** True if a video can play now. */
export function adPronto(): boolean {
  const app = nativeApp();
  return app ? !!tryCall(() => app.anuncioPronto?.()) : ANUNCIO.isTestMode;
}

/** Texts for the ad network's error numbers. */
const ERROR_TEXTS: Record<string, string> = {
  0: 'Erro interno do AdMob',
  1: 'O AdMob recusou o pedido (configuração)',
  2: 'Sem internet para buscar o anúncio',
  3: 'O AdMob ainda não tem anúncio para este app (app novo: pode levar algumas horas)',
};
const LOADING_TEXT = 'Buscando um anúncio…';

/** Returns why no video is ready, or an empty text if the reason isn't known. */
export function adPorque(): string {
  const loadingState = String(tryCall(() => nativeApp()?.anuncioEstado?.()) ?? '');
  if (!loadingState || loadingState === 'pronto') return '';
  if (loadingState === 'carregando' || loadingState === 'iniciando') return LOADING_TEXT;
  if (loadingState === 'consentimento') return 'Esperando a permissão de anúncios';
  const errorNumber = /^erro (-?\d+)/.exec(loadingState)?.[1] ?? '';
  return ERROR_TEXTS[errorNumber] ?? `AdMob: ${loadingState.replace(/^erro /, '')}`;
}

/** Returns why there is no reward. `reasonCode`: "erro", "sem" (no video available) or "fechou" (closed too early). */
function videoFailureText(reasonCode: string): string {
  if (reasonCode === 'erro') return 'O anúncio não abriu. Tente daqui a pouco.';
  if (reasonCode !== 'sem') return 'O anúncio foi fechado antes do fim: sem prêmio desta vez.';
  const reason = adPorque();
  const details = reason && reason !== LOADING_TEXT ? ` (${reason})` : '';
  return `Nenhum anúncio disponível agora${details}. Tente daqui a pouco.`;
}

/** Ends the current video: gives the reward, or says why there is none. */
function endVideo(hasWatched: boolean, reasonCode = ''): void {
  const video = ANUNCIO.video;
  if (!video) return;
  clearTimeout(video.giveUpTimer);
  ANUNCIO.video = null;
  if (!hasWatched) {
    const message = videoFailureText(reasonCode);
    if (video.onFailure) video.onFailure(reasonCode, message);
    else toast(message);
    return;
  }
  markFarmAsPlayed();
  try {
    video.giveReward();
  } catch (error) {
    console.error('O prêmio do anúncio falhou', error);
  }
  sfx.coin();
  // upload the saved farm soon: a browser that crashes loses its last writes, and the video can't be repeated
  setFields(cloud, { lastUploadTime: 0, hasNewReward: true });
  if (game.state !== 'menu') saveGame();
}

/** Cancels a video of that kind if it is still loading. */
export function cancelLoadingVideo(kind: string): void {
  if (ANUNCIO.video?.offerKind === kind && ANUNCIO.video.isLoading) ANUNCIO.video = null;
}

/** A video whose end the native app didn't report in time. If the report comes later, it still gives the reward. */
let unreportedVideo: AdVideo | null = null;

Object.assign(window, {
  trvAnuncioFim: (_kind: unknown, hasWatched: unknown, reasonCode: unknown) => {
    // a late report on the previous video mustn't reward one that hasn't begun
    if (hasWatched && ANUNCIO.video?.isLoading) return;
    if (hasWatched) ANUNCIO.video ??= unreportedVideo;
    unreportedVideo = null;
    endVideo(!!hasWatched, String(reasonCode ?? ''));
  },
});

/** Seconds for which the game waits for a video to load. */
const AD_ESPERA = 8;
/** Seconds between two checks whether the video is loaded. */
const LOAD_CHECK_INTERVAL = 0.3;
/** Seconds after which a video is given up if the app never reports its end. */
const REPORT_TIMEOUT = 300;

function playVideo(video: AdVideo) {
  video.isLoading = false;
  video.giveUpTimer = window.setTimeout(() => {
    if (ANUNCIO.video !== video) return;
    endVideo(false, 'erro');
    unreportedVideo = video;
  }, REPORT_TIMEOUT * 1000);
  try {
    nativeApp()?.verAnuncio?.(video.offerKind);
    if (!nativeApp()?.verAnuncio) endVideo(false, 'erro');
  } catch {
    if (ANUNCIO.video === video) endVideo(false, 'erro');
  }
}

function playWhenReady(video: AdVideo, deadline: number) {
  if (ANUNCIO.video !== video || !video.isLoading) return;
  if (adPronto()) playVideo(video);
  else if (nowSeconds() > deadline) endVideo(false, 'sem');
  else setTimeout(playWhenReady, LOAD_CHECK_INTERVAL * 1000, video, deadline);
}

adVer.answer((kind, giveReward, onFailure) => {
  if (ANUNCIO.video) return;
  const video: AdVideo = {
    offerKind: kind,
    giveReward,
    onFailure,
    isLoading: false,
    giveUpTimer: 0,
  };
  ANUNCIO.video = video;
  const app = nativeApp();
  if (!app) {
    if (ANUNCIO.isTestMode) adTesteMostra((hasWatched) => endVideo(hasWatched, 'fechou'));
    else endVideo(false, 'sem');
  } else if (adPronto()) playVideo(video);
  else {
    video.isLoading = true;
    tryCall(() => app.anuncioCarregar?.());
    toast('Carregando o anúncio…');
    playWhenReady(video, nowSeconds() + AD_ESPERA);
  }
});

// the world goes on behind a video, but the player can't defend themselves meanwhile
hurtPlayer.wrap((inner) => (...hit) => {
  if (!ANUNCIO.video || ANUNCIO.video.isLoading) inner(...hit);
});

isWaitingForReward.answer(() => !!ANUNCIO.video || cloud.hasNewReward);

// the reward of a running video belongs to the farm that the player is leaving, so the next farm must not get it
onLeaveFarm(() => {
  clearTimeout(ANUNCIO.video?.giveUpTimer);
  ANUNCIO.video = unreportedVideo = null;
});
