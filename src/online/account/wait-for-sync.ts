import './wait-for-sync.css';
import { hasRoomForFarm } from '../../shell/device';
import { mustWaitForFarm } from '../../shell/home/begin';
import { homeMsg } from '../../shell/home/home';
import { forgetPendingGame } from '../../shell/home/pending-start';
import { mayFarmBeOnlyInCloud } from '../../shell/home/saved-farms';
import { registerWindow } from '../../shell/panels';
import { peekCurrentFarm } from '../../shell/save-file';
import { acct, cloud } from './state';
import { cloudErrorText, NO_SPACE_FOR_OWN_FARM_TEXT } from './switch-farm';
import { cloudSync } from './sync';
import { isChoosingFarm } from './which-farm';

/** Interval in ms between two checks whether the sync has ended. */
const SYNC_CHECK_INTERVAL = 150;
/** Maximum time in ms that a game waits for the sync; then it starts all the same. */
const MAX_SYNC_WAIT = 10_000;
/** Time in ms after which the farm is compared with the server again: another device may have played it since. */
const MAX_COMPARISON_AGE = 60_000;
/** Timeout in ms of the sync before a game if the server didn't respond the last time. */
const RETRY_TIMEOUT = 3000;

/** Covers the page while a game waits. */
let overlay: HTMLElement | null = null;
/** Starts the waiting game after the sync; null if the player has chosen something else. */
let startAfterSync: (() => void) | null = null;
/** True while a game that has waited starts: if the farms couldn't be compared, it doesn't try again. */
let hasWaited = false;
forgetPendingGame.after(() => {
  startAfterSync = null;
});

/** Delays the start of a game while the sync may still replace its farm. */
mustWaitForFarm.answer((startAgain, isNewFarm) => {
  if (isChoosingFarm()) return true; // the choice itself starts the game
  if (acct.user && !peekCurrentFarm() && !hasRoomForFarm()) {
    homeMsg(NO_SPACE_FOR_OWN_FARM_TEXT);
    return true;
  }
  const isSyncing = () => !!acct.user && (cloud.busy || !!cloud.runningUpload);
  const lacksFarm = () => !isNewFarm && mayFarmBeOnlyInCloud();
  const isComparisonOld = Math.abs(Date.now() - cloud.lastComparisonTime) > MAX_COMPARISON_AGE;
  if (!hasWaited && (lacksFarm() || (!cloud.hasConflict && isComparisonOld)))
    void cloudSync(cloud.status === 'offline' && !lacksFarm() ? RETRY_TIMEOUT : undefined);
  if (!isSyncing()) return false;
  startAfterSync = startAgain;
  if (overlay) return true;
  overlay = document.createElement('div');
  overlay.id = 'cloudVeil';
  const paragraph = document.createElement('p');
  paragraph.setAttribute('role', 'status');
  paragraph.textContent = 'Baixando sua fazenda da nuvem…';
  overlay.append(paragraph);
  document.body.append(overlay);
  const unregisterWindow = registerWindow({
    element: overlay,
    close: forgetPendingGame,
    allowsInterruptions: true, // the sync may ask which farm to continue
  });
  const waitingSince = Date.now();
  const timer = setInterval(() => {
    if (startAfterSync && isSyncing() && Date.now() - waitingSince < MAX_SYNC_WAIT) return;
    clearInterval(timer);
    overlay?.remove();
    overlay = null;
    unregisterWindow();
    if (startAfterSync && lacksFarm()) return homeMsg(cloudErrorText());
    hasWaited = true;
    startAfterSync?.();
    hasWaited = false;
  }, SYNC_CHECK_INTERVAL);
  return true;
});
