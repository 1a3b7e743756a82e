import { GAME_BUILD } from '../../engine/core/build-number';
import { game } from '../../engine/core/game';
import { setFields } from '../../engine/core/set';
import { offerReload } from '../../farm/load-module';
import { gameSaved } from '../../farm/saved';
import { playerReturned } from '../../production/away';
import { renderHome } from '../../shell/home/home';
import { isPageOutdated, recordVersion, reloadForUpdate } from '../../shell/outdated-page';
import { isPlayerBusyInWindow } from '../../shell/panels';
import {
  canReplace,
  mayBeLaterVersion,
  playSessionsOf,
  type SavedFarm,
} from '../../shell/play-sessions';
import {
  farmKeys,
  holdDownloadInMemory,
  markPlayerIdle,
  noteFarmChoice,
  peekCurrentFarm,
  setCurrentFarm,
  signedInAccountId,
  storeDownload,
  summaryOf,
} from '../../shell/save-file';
import { IN_APP } from '../addresses';
import { type CloudCopy, cloudCopySchema, cloudRevSchema } from '../wire';
import { api, readReply } from './api';
import { cloudPush, onDifferentServerCopy, redrawStartScreen, uploadSoloFarm } from './cloud';
import { otherFarmKeys, previousUnownedKey } from './farms';
import { acct, cloud } from './state';
import {
  cloudErrorText,
  isPlayingAlone,
  isWaitingForReward,
  NO_SPACE_FOR_OTHER_FARM_TEXT,
  NO_SPACE_FOR_OWN_FARM_TEXT,
  saveBeforeFarmSwitch,
  showMessage,
  startChosenFarm,
  switchFarm,
} from './switch-farm';
import { syncGet, syncSet } from './sync-record';
import { askWhichFarm } from './which-farm';

// Compares this device's farm with the copy on the server (`serverCopy`), and keeps the newer one.

/** True if `farm` is at a later day or hour of the game than `otherFarm`. Doesn't depend on the devices' clocks. */
function isLaterInGame(farm: SavedFarm, otherFarm: SavedFarm): boolean {
  const daysAhead = summaryOf(farm).day - summaryOf(otherFarm).day;
  return daysAhead > 0 || (daysAhead === 0 && Number(farm.t) > Number(otherFarm.t));
}

/**
 * Returns `ours` if this device's farm is newer, `newer` if the server's copy is, and `apart` if both were played
 * separately. `farmBeforeSync`: this device's farm before the sync. The server's copy is newer if it continues that
 * state: what was played here during the sync doesn't count.
 */
function compareFarms(
  serverCopy: SavedFarm,
  farm: SavedFarm,
  farmBeforeSync: SavedFarm,
): 'ours' | 'newer' | 'apart' {
  if (canReplace(farm, serverCopy)) return 'ours';
  if (canReplace(serverCopy, farmBeforeSync)) return 'newer';
  // The server's copy lists only its latest play sessions, so it may no longer show that it continues this device's
  // farm. If it is at a later day of the game, it counts as newer; this device's farm stays stored, too.
  return mayBeLaterVersion(serverCopy, farmBeforeSync) && isLaterInGame(serverCopy, farmBeforeSync)
    ? 'newer'
    : 'apart';
}

/** Stores the server's copy and makes it the current farm. Returns false, and changes no farm, if there is no space. */
function takeCloud(serverCopy: CloudCopy): boolean {
  const key =
    storeDownload(serverCopy.data, signedInAccountId()) ??
    holdDownloadInMemory(serverCopy.data, signedInAccountId());
  if (!key) {
    cloud.status = 'erro';
    return false;
  }
  setCurrentFarm(key);
  recordSynced(serverCopy);
  return true;
}

/** Records which copy the server has, and that there is no conflict. The caller uploads a newer farm afterwards. */
function recordSynced({ rev, data }: CloudCopy) {
  syncSet(rev, data);
  setFields(cloud, { hasConflict: false, status: 'ok' });
}

/**
 * True if the player can be asked something: not on a shared farm, where the game would go on meanwhile, and not while
 * a window is open, which would hide the question.
 */
const canAskPlayer = () => (game.state === 'menu' || isPlayingAlone()) && !isPlayerBusyInWindow();

/**
 * Brings this device's farm and the server's copy to the same state. If both were played separately, asks the player
 * which one to continue. `farmBeforeSync`: this device's farm before the sync; passed only if the sync started by
 * itself during a game. Then this function doesn't ask the player: a panel does so later.
 */
async function syncWithCopy(serverCopy: CloudCopy, farmBeforeSync?: SavedFarm): Promise<void> {
  const farm = peekCurrentFarm();
  if (!farm) {
    if (!takeCloud(serverCopy)) return showMessage(NO_SPACE_FOR_OWN_FARM_TEXT);
    showMessage('Sua fazenda veio da nuvem.');
    if (!previousUnownedKey() || !canAskPlayer()) return;
    return switchFarm(
      `A conta ${acct.user?.nick} já tem uma fazenda. Neste aparelho há outra, de quem jogou sem conta.`,
    );
  }
  switch (compareFarms(serverCopy.data, farm, farmBeforeSync ?? farm)) {
    case 'ours':
      recordSynced(serverCopy);
      await cloudPush();
      return;
    case 'newer':
      if (!takeCloud(serverCopy)) return showMessage(NO_SPACE_FOR_OTHER_FARM_TEXT);
      showMessage('Fazenda atualizada com a da nuvem.');
      return;
    case 'apart':
      setFields(cloud, { hasConflict: true, status: 'conflito' });
      if (!farmBeforeSync && canAskPlayer()) await askWhichToContinue(serverCopy, farm);
  }
}

/** Asks which of the two farms the player wants to continue. Both stay stored on this device. */
async function askWhichToContinue(serverCopy: CloudCopy, farm: SavedFarm) {
  const userId = acct.user?.id;
  const localOption = { farm, originText: 'Neste aparelho' };
  const cloudOption = { farm: serverCopy.data, originText: 'Na nuvem' };
  const chosenOption = await askWhichFarm(
    'Você tem duas fazendas: uma está neste aparelho, e a outra está guardada na nuvem.',
    isLaterInGame(serverCopy.data, farm) ? [cloudOption, localOption] : [localOption, cloudOption],
  );
  if (!chosenOption || acct.user?.id !== userId) return;
  const key = storeDownload(serverCopy.data, signedInAccountId());
  if (!key) return showMessage(NO_SPACE_FOR_OTHER_FARM_TEXT);
  if (chosenOption === cloudOption) setCurrentFarm(key);
  noteFarmChoice(chosenOption === cloudOption ? farm : serverCopy.data);
  recordSynced(serverCopy);
  startChosenFarm();
  await cloudPush('always');
}

/** True if the player was told that the app is too old: during a game, once is enough. */
let hasShownOldAppWarning = false;

/**
 * Downloads the server's copy. Resolves to null if there is none. Resolves to undefined if the server doesn't respond,
 * or if this page or app is outdated: it would drop the fields that a newer version has added to the farm.
 * `farmBeforeSync`: this device's farm before the sync; passed only if the sync started by itself during a game.
 * `timeout`: in ms.
 */
async function downloadServerCopy(
  farmBeforeSync?: SavedFarm,
  timeout?: number,
): Promise<CloudCopy | null | undefined> {
  const reply = await api('GET', '/save/solo', undefined, { timeout });
  const serverCopy = reply.status === 404 ? null : readReply(reply, cloudCopySchema);
  cloud.lastComparisonTime = serverCopy === undefined ? 0 : Date.now();
  if (serverCopy === undefined) cloud.status = reply.status ? 'erro' : 'offline';
  if (!serverCopy) return serverCopy;
  if (IN_APP) {
    // A reload doesn't update an app. So accept any farm that no newer version has saved, or that this device's farm
    // replaces anyway.
    const { versao } = playSessionsOf(serverCopy.data);
    if (versao <= GAME_BUILD || canReplace(farmBeforeSync ?? peekCurrentFarm(), serverCopy.data))
      return serverCopy;
    cloud.status = 'velho';
    if (game.state === 'menu' || !hasShownOldAppWarning) showMessage(cloudErrorText());
    hasShownOldAppWarning = true;
    return undefined;
  }
  recordVersion(serverCopy.build);
  if (!isPageOutdated()) return serverCopy;
  if (game.state === 'menu') {
    reloadForUpdate();
    return new Promise(() => {}); // never resolves, because the page is reloading
  }
  // `offerReload` saves the farm. If the touch that woke the device counted as playing, that save would conflict with
  // the server's copy.
  if (farmBeforeSync) markPlayerIdle();
  offerReload();
  return undefined;
}

/**
 * Stores the server's copy on this device, because the account is about to be deleted. Resolves to an error message,
 * or to null.
 */
export async function storeCloudFarm(): Promise<string | null> {
  const serverCopy = await downloadServerCopy();
  if (serverCopy === undefined) return cloudErrorText();
  return !serverCopy || storeDownload(serverCopy.data, signedInAccountId())
    ? null
    : 'A fazenda da nuvem não cabe neste navegador, e se perderia. Entre em outro navegador ou aparelho.';
}

// --- on the start screen ---

/** Syncs this device's farm with its copy on the server. Does nothing during a game. `timeout`: in ms. */
export async function cloudSync(timeout?: number): Promise<void> {
  const userId = acct.user?.id;
  if (!userId || cloud.busy || game.state !== 'menu') return;
  cloud.busy++;
  redrawStartScreen();
  let serverCopy: CloudCopy | null | undefined;
  try {
    await cloud.runningUpload;
    serverCopy = await downloadServerCopy(undefined, timeout);
  } finally {
    cloud.busy--;
  }
  if (acct.user?.id !== userId) {
    redrawStartScreen();
    // if another account has signed in meanwhile, its own sync was skipped, because this one was still running
    return cloudSync();
  }
  if (serverCopy) await syncWithCopy(serverCopy);
  else if (serverCopy === null) await syncFirstTime();
  else if (cloud.hasConflict) showMessage(cloudErrorText()); // the player wanted to see both farms
  if (game.state === 'menu') renderHome();
}

/**
 * Syncs an account that has no farm on the server yet: uploads the one on this device. If there is none either, the
 * player may start with a copy of another farm.
 */
async function syncFirstTime() {
  const farm = peekCurrentFarm();
  const nick = acct.user?.nick;
  const copyableKeys = cloud.isNewAccount
    ? otherFarmKeys()
    : cloud.status === 'ok'
      ? []
      : farmKeys(0);
  setFields(cloud, { hasConflict: false, status: 'ok', isNewAccount: false });
  if (!farm && copyableKeys.length && canAskPlayer()) {
    return switchFarm(
      `A conta ${nick} ainda não tem fazenda. Comece uma, ou leve uma cópia de outra deste aparelho.`,
    );
  }
  await cloudPush('always');
  if (!farm || cloud.status !== 'ok') return;
  const farmerName = summaryOf(farm).profile?.name ?? nick;
  showMessage(
    farmerName === nick
      ? 'Sua fazenda foi guardada na nuvem.'
      : `A fazenda de ${farmerName} foi guardada na nuvem, na conta ${nick}.`,
  );
}

// --- during a game ---

/**
 * Syncs during a game, after the farm was played on another device. Resolves to false if the server's copy can't be
 * loaded. `farmBeforeSync`: this device's farm before the sync; passed only if the sync started by itself: then a panel
 * asks the player later which farm to continue.
 */
export async function cloudSyncInGame(farmBeforeSync?: SavedFarm): Promise<boolean> {
  const { user } = acct;
  cloud.busy++; // no regular uploads meanwhile
  const serverCopy = await downloadServerCopy(farmBeforeSync);
  cloud.busy--;
  if (serverCopy === undefined) return false;
  const canSwitchFarm = acct.user === user && isPlayingAlone();
  if (!canSwitchFarm || !(farmBeforeSync ? !isWaitingForReward() : saveBeforeFarmSwitch())) {
    // the player has gone to sleep or to friends, or watches a video: a later save compares the farms again
    cloud.lastComparisonTime = 0;
    return true;
  }
  if (serverCopy) await syncWithCopy(serverCopy, farmBeforeSync);
  else await syncFirstTime();
  return true;
}

/**
 * Resolves to true if the server's copy is no newer than the farm on this page. Checked before a gift is delivered:
 * if the player has continued on another device, the gift would be missing there, and the farms would conflict.
 */
export async function isFarmUpToDate(): Promise<boolean> {
  await cloud.runningUpload;
  const serverCopy = readReply(await api('GET', '/save/solo/rev'), cloudRevSchema);
  if (!serverCopy || serverCopy.rev === null || serverCopy.rev === syncGet().rev)
    return !!serverCopy;
  // the revision here may be outdated, so try an upload: the server refuses it if its copy was played elsewhere
  return !cloud.busy && uploadSoloFarm();
}

/** Checks for a newer copy when the player returns to a page that was left open. */
export async function checkCloudOnReturn(): Promise<void> {
  const farmBeforeSync = peekCurrentFarm();
  if (!acct.user || !farmBeforeSync || cloud.hasConflict || cloud.busy || !isPlayingAlone()) return;
  cloud.busy++;
  const serverCopy = readReply(await api('GET', '/save/solo/rev'), cloudRevSchema);
  cloud.busy--;
  cloud.lastComparisonTime = serverCopy ? Date.now() : 0;
  const serverRev = serverCopy?.rev ?? null;
  if (serverRev !== null && serverRev !== syncGet().rev)
    await onDifferentServerCopy(farmBeforeSync);
}
playerReturned.answer(() => void checkCloudOnReturn());
// if the last comparison has failed, tries it again after every save
gameSaved.after(() => {
  if (acct.user && !cloud.lastComparisonTime && !cloud.runningUpload) void checkCloudOnReturn();
});
// When the connection is back, the farm may have been played on another device meanwhile. So the next save compares the
// farms again, or the next game does before it starts.
window.addEventListener('online', () => {
  cloud.lastComparisonTime = 0;
  if (cloud.status === 'offline') cloud.status = ''; // that was the old connection: the new one gets the full timeout
});
