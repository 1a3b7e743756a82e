import { GAME_BUILD } from '../engine/core/build-number';
import { game } from '../engine/core/game';
import { integer } from '../engine/core/schemas';
import { isServerReachable } from '../farm/load-module';
import { gameSaved } from '../farm/saved';
import { storedValue } from './device';
import { passPendingGameToNextPage } from './home/pending-start';
import { reloadGame } from './profile/profile-panel';

// Detects and reloads pages that were opened before an update of the game. They don't know the newest fields of a
// farm, and would drop them when saving it.

const newestStoredVersion = storedValue('trv-versao', integer(), 0);

/**
 * Returns the newest version of the game that this device knows of. The storage may be full or forbidden, so the
 * version is also kept in the tab's history state, which survives a reload.
 */
const newestKnownVersion = () =>
  Math.max(newestStoredVersion.read(), Number(history.state?.versao) || 0);

/** Stores a version of the game if it's the newest one so far. */
export function recordVersion(version: number): void {
  if (version > newestKnownVersion())
    history.replaceState({ ...history.state, versao: version }, '');
  if (version > newestStoredVersion.read()) newestStoredVersion.write(version);
}
recordVersion(GAME_BUILD);
gameSaved.after(() => recordVersion(GAME_BUILD)); // there may be room in the storage by now

/**
 * The newest known version when this page was opened. Only versions that appear later make the page outdated. The page
 * may be older than this version if the server has delivered an old game, but reloading again wouldn't change that.
 */
const versionAtOpening = newestKnownVersion();

/** True if the game was updated since this page was opened: it must reload before it loads a farm. */
export const isPageOutdated = () => newestKnownVersion() > versionAtOpening;

/** Reloads the page to update the game. The new page then does what the player has just asked for. */
export function reloadForUpdate(): void {
  passPendingGameToNextPage();
  reloadGame();
}

/** Reloads the page to update the game, if the server responds: without it, the browser would show an error page. */
export async function updateGameIfOnline(showText: (text: string) => void): Promise<void> {
  const { state: stateBefore } = game;
  showText('O jogo tem uma versão nova. Abrindo de novo…');
  const isOnline = await isServerReachable();
  if (stateBefore === 'menu' && game.state !== stateBefore) return; // the player has started a game meanwhile
  if (isOnline) reloadForUpdate();
  else showText('O jogo tem uma versão nova. Confira a internet e tente de novo.');
}
