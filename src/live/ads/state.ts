import { hook } from '../../engine/core/hook';
import { testSwitch } from '../test-switch';

/** A prize for who watches a video. */
export interface AdOffer {
  /** its kind: a row of `AD_CD`, and what the shell is told */
  tipo: string;
  /** an icon's key */
  ico: string;
  tit: string;
  /** what the video gives */
  sub: string;
  premio(): void;
  /** it doesn't wait for a quiet moment */
  urgent?: boolean;
  /** for so long its card stays, if not as long as others */
  seconds?: number;
}

/** A video that is being watched. */
export interface Watch {
  tipo: string;
  ok(): void;
  falhou: ((why: string, says: string) => void) | undefined;
  /** no video is loaded yet */
  esperando: boolean;
  /** the timer that gives up a shell which never tells how it ended */
  limit: number;
}

export const ANUNCIO = {
  /** on the card */
  of: null as AdOffer | null,
  /** when the card closes, in seconds of the page's clock */
  fim: 0,
  vendo: null as Watch | null,
  /** when the last card of each kind showed, and all cards of the last hour */
  cd: {} as Record<string, number>,
  hist: [] as number[],
  teste: testSwitch('anuncio', { teste: '1' }) !== null,
  /** the farmer lies fainted, and may be woken by a video */
  morte: false,
  /** the test screen is open */
  telaTeste: false,
};

/** Least seconds between two cards of a kind; each room adds its own. */
export const AD_CD: Record<string, number> = {
  ferramenta: 60,
  regar: 300,
  vida: 180,
  cerca: 240,
  trabalhador: 720,
  flechas: 300,
  racao: 600,
};

/** A video plays, or its place is taken by something that must be answered. */
export const adOcupado = () => !!ANUNCIO.vendo || ANUNCIO.morte || ANUNCIO.telaTeste;

/** Puts the test screen up; `end` hears whether it was watched to its end. */
export const adTesteMostra = hook((_tipo: string, _end: (won: boolean) => void): void => {});
