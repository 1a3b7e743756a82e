import { html, nothing } from 'lit-html';
import { $ } from '../engine/core/page';
import { setFields } from '../engine/core/set';
import { stage, webglContextChanged } from '../engine/core/stage';
import { nowSeconds } from '../engine/core/timers';
import { multiplayerRole } from '../farm/deed';
import { offerReload } from '../farm/load-module';
import { saveGame } from '../farm/page';
import { rememberRoom } from '../online/room/entering';
import { updateTarget } from '../shell/controls/aim';
import { isStorageForbidden } from '../shell/device';
import { passPendingGameToNextPage, rememberPendingGame } from '../shell/home/pending-start';
import { saveAndReload } from '../shell/profile/profile-panel';
import { currentFarm, markPlayerIdle } from '../shell/save-file';
import { makeWindow } from './windows';

// Asks the player to reload the page if it is out of date, or if the browser doesn't restore the lost WebGL context.
// The farm is saved first.

/** Reloads the page. The new page starts the pending game: it enters the same room, or opens the same farm. */
function reloadPage() {
  if (multiplayerRole()) rememberRoom();
  else rememberPendingGame('fazenda', currentFarm.key);
  if (lastSaveResult.isFarmSaved) markPlayerIdle(); // the farm is saved, and this click doesn't count as playing on
  passPendingGameToNextPage();
  saveAndReload();
}

const renderReloadButton = (buttonId: string) =>
  html`<button id=${buttonId} class="btn go" @click=${reloadPage}>Abrir de novo</button>`;

/** Result of the last call of `saveFarm`. For guests, `isFarmSaved` is always true, because the host saves the farm. */
const lastSaveResult = { isFarmSaved: false };
const saveFarm = () => {
  lastSaveResult.isFarmSaved = saveGame() || multiplayerRole() === 'guest';
};
/**
 * Returns the sentence that tells the player that the farm is saved; empty if that isn't certain. It isn't if the
 * browser forbids storage: the farm then survives a reload with the game's own button, but not with the browser's.
 */
const farmSavedText = () =>
  lastSaveResult.isFarmSaved && (multiplayerRole() || !isStorageForbidden())
    ? 'Sua fazenda está salva.'
    : '';

const oldPageWindow = makeWindow({
  id: 'pageOld',
  title: 'Abra o jogo de novo',
  draw: () => html`
    <p>
      Deve ter chegado uma versão nova do jogo: para continuar, a página precisa abrir de novo. ${farmSavedText()}
    </p>
    ${renderReloadButton('pageOldGo')}
  `,
  focusId: 'pageOldGo',
  pausesGame: true,
  staysInFront: true,
  // the window ignores the first taps, because the player may only have tapped to wake the device
  isUnrequested: true,
});

offerReload.answer(() => {
  saveFarm();
  oldPageWindow.open();
});

/** Seconds in which the browser usually restores a lost WebGL context. */
const RECOVERY_TIME = 8;
/** Seconds between two checks whether the WebGL context is back. */
const CONTEXT_CHECK_INTERVAL = 1;

/** The lost WebGL context: when it was lost, the timer of the checks, and whether `RECOVERY_TIME` has passed. */
const lostContext = { lostAt: 0, checkTimer: 0, hasTimedOut: false };

const lostContextWindow = makeWindow({
  id: 'pageBlind',
  title: 'A imagem parou',
  draw: () => html`
    <p role="status">
      ${
        lostContext.hasTimedOut
          ? `Ela não voltou. ${farmSavedText()} Abra a página de novo para continuar.`
          : `${multiplayerRole() ? 'A' : 'O jogo está em pausa, e a'} imagem volta sozinha em instantes.`
      }
    </p>
    ${lostContext.hasTimedOut ? renderReloadButton('pageBlindGo') : nothing}
  `,
  focusId: 'pageBlindGo',
  pausesGame: true,
  staysInFront: true,
  requiresAnswer: true,
  onDismiss: () => {},
});

/**
 * Opens the window that tells the player that the picture is lost. After `RECOVERY_TIME`, the window offers to reload
 * the page. This runs every second, because the window may have to wait: it can't open over the start screen or while
 * the night passes.
 */
function updateLostContextWindow() {
  if (lostContextWindow.open()) updateTarget(); // hides the hint at the pointer, because no frame runs that would do it
  if (
    lostContext.hasTimedOut ||
    !lostContextWindow.isOpen() ||
    nowSeconds() - lostContext.lostAt < RECOVERY_TIME
  )
    return;
  saveFarm();
  lostContext.hasTimedOut = true;
  lostContextWindow.refresh();
  $('pageBlindGo')?.focus({ preventScroll: true });
}

webglContextChanged.answer(() => {
  window.clearInterval(lostContext.checkTimer);
  lostContextWindow.close();
  if (!stage.isContextLost) return;
  setFields(lostContext, { lostAt: nowSeconds(), hasTimedOut: false });
  updateLostContextWindow();
  lostContext.checkTimer = window.setInterval(
    updateLostContextWindow,
    1000 * CONTEXT_CHECK_INTERVAL,
  );
});
