import { hook } from '../engine/core/hook';
import { toast } from './page';

// Modules that are loaded on demand can fail to load: without a network connection, or after an update has
// replaced this page's files on the server.

/** Thrown if a module can only be loaded after reloading the page. */
export class PageTooOldError extends Error {}

/** Timeout for a response from the server, in seconds. */
const SERVER_TIMEOUT = 5;

/** True if the game's server responds. A response from something else, like a hotel's login page, doesn't count. */
export async function isServerReachable(): Promise<boolean> {
  try {
    const signal = AbortSignal.timeout?.(SERVER_TIMEOUT * 1000); // missing in browsers that are too old for the game
    const response = await fetch(location.pathname, { cache: 'no-store', signal });
    // some networks minify pages and drop the quotes
    return response.ok && /id="?game\b/.test(await response.text());
  } catch {
    return false;
  }
}

/** Loads a module on demand: `loadModule(() => import('./film'))`. Retries once if the server responds. */
export async function loadModule<T>(importModule: () => Promise<T>): Promise<T> {
  try {
    return await importModule();
  } catch (error) {
    if (!(await isServerReachable())) throw error;
  }
  try {
    return await importModule();
  } catch (cause) {
    // the file is gone, or this browser has cached the failed import and won't request it again
    throw new PageTooOldError('Esta página precisa abrir de novo.', { cause });
  }
}

/** Saves the game and offers to reload the page. */
export const offerReload = hook((): void => {});

/** Tells the player why something couldn't be opened. */
export function showLoadError(
  error: unknown,
  message = 'Não deu para abrir. Tente de novo.',
): void {
  console.error(error);
  if (error instanceof PageTooOldError) offerReload();
  else toast(message);
}
