import { IN_APP, IN_PC } from '../addresses';

/** Functions of the native shell (the app around the page on phones and desktops) that update the game. */
interface NativeShell {
  /** downloads the game's new files; reports through `otaProgresso` and `otaFim` */
  atualizar(): void;
  /** restarts the game */
  reiniciar(): void;
  /** downloads a new version of the app itself */
  baixarApk(): void;
  /** true if the app comes from Google Play, which alone may update it */
  play?(): boolean;
}

const nativeShell = (window as { TralvinaApp?: Partial<NativeShell> }).TralvinaApp;

/** The native shell, if it can update the game; null in a browser. */
export const APP =
  IN_APP && typeof nativeShell?.atualizar === 'function' ? (nativeShell as NativeShell) : null;

/** True if the app was installed from Google Play. */
export function fromPlay(): boolean {
  try {
    return APP?.play?.() === true;
  } catch {
    return false;
  }
}

/** Returns the platform that the game runs on; it is sent along with a player's suggestions. */
export const sugPlataforma = () => {
  if (IN_PC) return 'pc';
  if (!APP) return 'web';
  return fromPlay() ? 'play' : 'apk';
};
