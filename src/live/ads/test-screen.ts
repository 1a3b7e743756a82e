import './test-screen.css';
import { html } from 'lit-html';
import { set } from '../../engine/core/set';
import { makeWindow } from '../windows';
import { ANUNCIO, adTesteMostra } from './state';

/** Seconds until the reward can be taken. */
const REWARD_DELAY = 5;

const shown = { left: 0, timer: 0, end: (_won: boolean) => {} };

const screen = makeWindow({
  id: 'adTeste',
  title: 'ANÚNCIO DE TESTE',
  refuse: () => closeScreen(false),
  draw: () => html`
    <p>Aqui aparece o vídeo do anúncio</p>
    <p class="ad-count">${shown.left ? `O prêmio sai em ${shown.left} s` : 'Pronto!'}</p>
    <footer>
      <button id="adTesteOk" class="btn" ?disabled=${shown.left > 0} @click=${() => closeScreen(true)}>
        Receber o prêmio
      </button>
      <button id="adTesteNao" class="btn plain" @click=${() => closeScreen(false)}>
        Fechar antes do fim
      </button>
    </footer>
  `,
});

function closeScreen(won: boolean) {
  if (!ANUNCIO.telaTeste) return;
  ANUNCIO.telaTeste = false;
  clearInterval(shown.timer);
  screen.close();
  shown.end(won);
}

function countDown() {
  if (!screen.isOpen()) closeScreen(false); // something else has closed the window
  shown.left = Math.max(0, shown.left - 1);
  screen.refresh();
}

/** Shows the test screen instead of a video. */
adTesteMostra.answer((_tipo, end) => {
  set(shown, { left: REWARD_DELAY, end });
  if (!screen.open()) {
    end(false);
    return;
  }
  ANUNCIO.telaTeste = true;
  shown.timer = window.setInterval(countDown, 1000);
});
