import { readTestSwitch } from '../test-switch';

/** A reward that is offered for watching a video. */
export interface AdOffer {
  /** kind of offer: a key of `AD_CD`, also passed to the native app */
  kind: string;
  /** key of the icon */
  icon: string;
  title: string;
  /** says what the video gives */
  text: string;
  /** called when the player has watched the video to its end */
  giveReward(): void;
  /** shows the offer even if the player is busy */
  isUrgent?: boolean;
  /** seconds for which the card is shown, if not the usual time */
  cardSeconds?: number;
}

/** A video that is playing or loading. */
export interface AdVideo {
  /** kind of offer that the player accepted, such as "reviver" after fainting; also passed to the native app */
  offerKind: string;
  giveReward(): void;
  onFailure: ((reason: string, message: string) => void) | undefined;
  /** the video is still loading */
  isLoading: boolean;
  /** timer that gives the video up if the native app never reports its end */
  giveUpTimer: number;
}

/** State of the advertisements: offers of a reward for watching a video, and the video itself. */
export const ANUNCIO = {
  /** offer on the card */
  offer: null as AdOffer | null,
  /** when the card closes, in seconds since the page was loaded */
  offerEndsAt: 0,
  /** the video that is playing or loading */
  video: null as AdVideo | null,
  /** when the last card of each kind was shown, in seconds since the page was loaded */
  lastOfferTimes: {} as Record<string, number>,
  /** when the cards of the last hour were shown */
  recentOfferTimes: [] as number[],
  /** a test screen replaces videos: the page's address contained "?anuncio=teste" */
  isTestMode: readTestSwitch('anuncio', { teste: '1' }) !== null,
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
