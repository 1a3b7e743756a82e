import { html } from 'lit-html';
import { runLater } from '../../engine/core/timers';
import { interruptPlayer } from '../../farm/building/arrange';
import { makePanel } from '../../shell/panels';
import { loadStoredFarm } from '../../shell/stored-farm';

const newerFarmPanel = makePanel({
  id: 'newerFarm',
  title: 'Sua fazenda continuou em outra aba',
  focusId: 'newerGo',
  opensByItself: true,
  visitorAccess: true,
  draw: () => html`
    <p>
      Para não apagar o que você fez lá, esta aba parou de salvar. Continue aqui com a fazenda mais
      nova, ou volte para a outra aba.
    </p>
    <button id="newerGo" class="btn big" @click=${loadStoredFarm}>Continuar com a mais nova</button>
  `,
});

/** Opens the panel. If an open gift or the night prevents that, tries again every half second. */
function openNewerFarmPanel() {
  if (!newerFarmPanel.open()) runLater(0.5, openNewerFarmPanel);
}

/** Tells the player that this farm was continued in another tab, and offers to load the newer state. */
export function offerNewerFarm(): void {
  interruptPlayer();
  openNewerFarmPanel();
}
