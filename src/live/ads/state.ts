import { hook } from '../../engine/core/hook';
import { testSwitch } from '../test-switch';

/** A reward that is offered for watching a video. */
export interface AdOffer {
  /** kind of offer: a key of `AD_CD`, also passed to the native app */
  tipo: string;
  /** key of the icon */
  ico: string;
  tit: string;
  /** says what the video gives */
  sub: string;
  premio(): void;
  /** shown even if the player is busy */
  urgent?: boolean;
  /** seconds for which the card is shown, if not the usual time */
  seconds?: number;
}

/** A video that is playing or loading. */
export interface VideoWatch {
  tipo: string;
  ok(): void;
  falhou: ((why: string, says: string) => void) | undefined;
  /** the video is still loading */
  esperando: boolean;
  /** timer that gives up if the native app never reports the end */
  limit: number;
}

export const ANUNCIO = {
  /** offer on the card */
  of: null as AdOffer | null,
  /** when the card closes, on the page's clock, in seconds */
  fim: 0,
  vendo: null as VideoWatch | null,
  /** when the last card of each kind was shown */
  cd: {} as Record<string, number>,
  /** when the cards of the last hour were shown */
  hist: [] as number[],
  teste: testSwitch('anuncio', { teste: '1' }) !== null,
  /** the player has fainted and may be woken by a video */
  morte: false,
  /** the test screen is open */
  telaTeste: false,
};

/** Minimum time between two cards of a kind, in seconds. Other modules add theirs. */
export const AD_CD: Record<string, number> = {
  ferramenta: 60,
  regar: 300,
  vida: 180,
  cerca: 240,
  trabalhador: 720,
  flechas: 300,
  racao: 600,
};

/** True while a video plays, or while the player must answer a window that stands for it. */
export const adOcupado = () => !!ANUNCIO.vendo || ANUNCIO.morte || ANUNCIO.telaTeste;

/** Opens the test screen. `_end` is told whether the player has waited until its end. */
export const adTesteMostra = hook((_tipo: string, _end: (won: boolean) => void): void => {});
