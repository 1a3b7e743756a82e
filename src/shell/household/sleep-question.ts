import './sleep-question.css';
import { html } from 'lit-html';
import { set } from '../../engine/core/set';
import { plural } from '../../engine/core/texts';
import { ico } from '../../engine/icons/icons';
import { closePanels, toast } from '../../farm/page';
import { askSleep, goToBed, isBedtime } from '../../farm/sleep';
import { makePanel } from '../panels';

/** `ahead`: haunts that the farm still faces tonight; `open`: plants that nothing protects. */
const night = { ahead: 0, open: 0 };

const panel = makePanel({
  id: 'askPanel',
  title: 'Dormir agora?',
  focus: 'askNo',
  draw: () => html`
    <div class="ask-sleep">
      <p class="card">
        ${ico('assombracao')}
        <span>
          <b>${plural(night.open, 'planta está', 'plantas estão')} sem proteção.</b> A noite continua
          enquanto você dorme: as assombrações podem estragar até
          <b>${Math.min(night.ahead, night.open)}</b>.
        </span>
      </p>
      <p class="tip">
        ${ico('b_espantalho')}
        <span>
          O espantalho protege a horta. Ou fique acordado e defenda com a espada: assombração
          espantada dá moedas.
        </span>
      </p>
      <footer>
        <button id="askNo" class="btn" @click=${() => closePanels()}>Ficar acordado</button>
        <button id="askYes" class="btn plain" @click=${sleepAnyway}>Dormir mesmo assim</button>
      </footer>
    </div>
  `,
});

function sleepAnyway() {
  closePanels();
  // the game went on behind the question: it may be day by now
  if (isBedtime()) goToBed();
  else toast('Já amanheceu! Bom dia.');
}

askSleep.answer((ahead, open) => {
  set(night, { ahead, open });
  panel.open();
});
