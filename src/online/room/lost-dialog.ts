import './lost.css';
import { html, nothing, render } from 'lit-html';
import { game } from '../../engine/core/game';
import { $ } from '../../engine/core/page';
import { isServerReachable } from '../../farm/load-module';
import { closeAllPanels } from '../../farm/page';
import { registerWindow } from '../../shell/panels';
import { reloadGame } from '../../shell/profile/profile-panel';

const overlay = document.createElement('div');
overlay.className = 'overlay';
overlay.id = 'netLost';
let unregisterDialog = () => {};

/**
 * Shows a dialog that says why the multiplayer game has ended. If `reconnect` is given, the player can choose to wait
 * for the room: `reconnect` enters it again, and reports problems through `showProblem`. Otherwise, the player can only
 * return to the start screen.
 */
export function showDisconnectDialog(
  message: string,
  reconnect?: (showProblem: (problem: string) => void) => Promise<void>,
): void {
  closeAllPanels();
  game.state = 'sleeping'; // pauses the world and its keyboard controls
  const drawDialog = (text: string, isWaiting: boolean) =>
    render(
      html`
        <section class="panel" role="alertdialog" aria-modal="true" aria-labelledby="netLostTitle">
          <header><h2 id="netLostTitle">Servidor</h2></header>
          <div class="panel-body">
            <p role="status">${text}</p>
            ${
              reconnect
                ? html`<button id="netLostBack" class="btn big" ?disabled=${isWaiting} @click=${startWaiting}>
                    ${isWaiting ? 'Esperando a fazenda…' : 'Entrar de novo'}
                  </button>`
                : nothing
            }
            <button id="netLostGo" class="btn ${reconnect ? 'plain' : 'big'}" @click=${returnToStart}>
              Voltar ao início
            </button>
          </div>
        </section>
      `,
      overlay,
    );
  let hasChosenToWait = false;
  /**
   * Returns to the start screen by reloading the page, but only if the server responds. Otherwise, the player would end
   * up on the browser's error page.
   */
  const returnToStart = async () => {
    const wasWaiting = hasChosenToWait;
    const isReachable = await isServerReachable();
    if (hasChosenToWait !== wasWaiting) return; // the player has chosen to wait for the room meanwhile
    if (isReachable) reloadGame();
    else drawDialog('O servidor não responde. Espere um pouco e tente de novo.', hasChosenToWait);
  };
  const startWaiting = () => {
    hasChosenToWait = true;
    drawDialog(message, true);
    void reconnect?.((problem) => drawDialog(problem, true));
  };
  drawDialog(message, false);
  $('panels')?.append(overlay);
  unregisterDialog();
  unregisterDialog = registerWindow({ element: overlay, close: () => {} });
  // focuses the button to enter the room again, or else the one to return to the start screen
  $(reconnect ? 'netLostBack' : 'netLostGo')?.focus({ preventScroll: true });
}

/** Closes the dialog, because the player is back in the room. */
export function hideDisconnectDialog(): void {
  overlay.remove();
  unregisterDialog();
}
