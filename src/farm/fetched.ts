import { hook } from '../engine/core/hook';
import { toast } from './page';

// Code that comes when it is first needed may not come: without a network, or when a newer game has
// taken the place of this page's files on the server.

/** Only a page that is opened anew can have what was asked for. */
export class PageTooOld extends Error {}

/** Seconds after which a server counts as out of reach. */
const ANSWERS = 5;

/** The game's server is there. What else answers for it, as a hotel's login page, doesn't count. */
export async function serverAnswers(): Promise<boolean> {
  try {
    const signal = AbortSignal.timeout(ANSWERS * 1000);
    const answer = await fetch(location.pathname, { cache: 'no-store', signal });
    // some networks make pages smaller: the quotes may be gone
    return answer.ok && /id="?game\b/.test(await answer.text());
  } catch {
    return false;
  }
}

/** Fetches code, `fetched(() => import('./film'))`; what didn't come is asked for again the next time. */
export async function fetched<T>(get: () => Promise<T>): Promise<T> {
  try {
    return await get();
  } catch (error) {
    if (!(await serverAnswers())) throw error;
  }
  try {
    return await get();
  } catch (cause) {
    // the file has gone, or this browser remembers that it failed and never asks again
    throw new PageTooOld('Esta página precisa abrir de novo.', { cause });
  }
}

/** Saves, and offers to open the page anew. */
export const offerNewPage = hook((): void => {});

/** Tells the player why nothing came of what he wanted. */
export function tellMissing(error: unknown, words = 'Não deu para abrir. Tente de novo.'): void {
  console.error(error);
  if (error instanceof PageTooOld) offerNewPage();
  else toast(words);
}
