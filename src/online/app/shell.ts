import { IN_APP, IN_PC } from '../addresses';

/** What the phone's and the desktop's shell around the page can do to renew the game. */
interface Renewal {
  /** brings the game's files up to date; `otaProgresso` and `otaFim` tell how it goes */
  atualizar(): void;
  /** opens the game anew */
  reiniciar(): void;
  /** brings a newer shell */
  baixarApk(): void;
  /** it came from the phone's store, which alone may renew it */
  play?(): boolean;
}

const found = (window as { TralvinaApp?: Partial<Renewal> }).TralvinaApp;

/** The shell, when it can renew the game; none in a browser. */
export const APP = IN_APP && typeof found?.atualizar === 'function' ? (found as Renewal) : null;

export function fromPlay(): boolean {
  try {
    return APP?.play?.() === true;
  } catch {
    return false;
  }
}

/** What the game runs in, for who reads the players' letters. */
export const sugPlataforma = () => {
  if (IN_PC) return 'pc';
  if (!APP) return 'web';
  return fromPlay() ? 'play' : 'apk';
};
