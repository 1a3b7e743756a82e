import './test-screen.css';
import { html } from 'lit-html';
import { setFields } from '../../engine/core/set';
import { makeWindow } from '../windows';

/** Seconds for which the test screen is shown before the player can take the reward. */
const REWARD_DELAY = 5;

const testScreenState = { secondsLeft: 0, timer: 0, onEnd: (_hasWatched: boolean) => {} };

const testWindow = makeWindow({
  id: 'adTeste',
  title: 'ANÚNCIO DE TESTE',
  onDismiss: () => closeTestScreen(false),
  draw: () => html`
    <p>Aqui aparece o vídeo do anúncio</p>
    <p class="ad-count">${testScreenState.secondsLeft ? `O prêmio sai em ${testScreenState.secondsLeft} s` : 'Pronto!'}</p>
    <footer>
      <button id="adTesteOk" class="btn" ?disabled=${testScreenState.secondsLeft > 0} @click=${() => closeTestScreen(true)}>
        Receber o prêmio
      </button>
      <button id="adTesteNao" class="btn plain" @click=${() => closeTestScreen(false)}>
        Fechar antes do fim
      </button>
    </footer>
  `,
});

function closeTestScreen(hasWatched: boolean) {
  clearInterval(testScreenState.timer);
  testWindow.close();
  testScreenState.onEnd(hasWatched);
}

function countDown() {
  if (!testWindow.isOpen()) closeTestScreen(false); // something else has closed the window
  testScreenState.secondsLeft = Math.max(0, testScreenState.secondsLeft - 1);
  testWindow.refresh();
}

/** Shows the test screen instead of a video. Calls `onEnd` with true if the player has waited until its end. */
export function adTesteMostra(onEnd: (hasWatched: boolean) => void): void {
  setFields(testScreenState, { secondsLeft: REWARD_DELAY, onEnd });
  if (testWindow.open()) testScreenState.timer = window.setInterval(countDown, 1000);
  else onEnd(false);
}
