import './sleep-question.css';
import { html } from 'lit-html';
import { setFields } from '../../engine/core/set';
import { plural } from '../../engine/core/texts';
import { ico } from '../../engine/icons/icons';
import { closePanels, toast } from '../../farm/page';
import { askSleep, coopBed, goToBed, isBedtime } from '../../farm/sleep';
import { makePanel } from '../panels';

/** What threatens the farm while the player sleeps. */
const nightThreat = {
  /** number of haunts (creatures of the night) that can still attack; strong ones count as several */
  raidStrength: 0,
  /** number of plants that nothing protects from them */
  exposedPlantCount: 0,
};

const sleepQuestionPanel = makePanel({
  id: 'askPanel',
  title: 'Dormir agora?',
  focusId: 'askNo',
  draw: () => html`
    <div class="ask-sleep">
      <p class="card">
        ${ico('assombracao')}
        <span>
          <b>${plural(nightThreat.exposedPlantCount, 'planta está', 'plantas estão')} sem proteção.</b> A noite continua
          enquanto você dorme: as assombrações podem estragar até
          <b>${Math.min(nightThreat.raidStrength, nightThreat.exposedPlantCount)}</b>.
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
  // the game went on behind the question, so the night may be over
  if (!isBedtime()) toast('Já amanheceu! Bom dia.');
  else if (!coopBed()) goToBed(); // a friend may have arrived: then the night waits for them
}

askSleep.answer((raidStrength, exposedPlantCount) => {
  setFields(nightThreat, { raidStrength, exposedPlantCount });
  sleepQuestionPanel.open();
});
