import { html } from 'lit-html';
import { game } from '../../engine/core/game';
import { banner } from '../../engine/effects/banner';
import { closePanels, toast } from '../../farm/page';
import { applyState } from '../../farm/saved';
import { makePanel } from '../../shell/panels';
import { restoreIndoors } from '../../shell/position';
import { lookForSave } from '../../shell/save-file';

const panel = makePanel({
  id: 'newerFarm',
  title: 'Sua fazenda continuou em outra aba',
  focus: 'newerGo',
  draw: () => html`
    <p>
      Para não apagar o que você fez lá, esta aba parou de salvar. Continue aqui com a fazenda mais
      nova, ou volte para a outra aba.
    </p>
    <button id="newerGo" class="btn big" @click=${goOn}>Continuar com a mais nova</button>
  `,
});

/** Says that another page has gone on with this farm, and offers to follow it. */
export function offerNewer(): void {
  if (game.state === 'panel') closePanels();
  panel.open();
}

function goOn() {
  const { farm } = lookForSave();
  try {
    if (!farm) throw new Error('Não há fazenda para continuar.');
    applyState(farm);
  } catch (error) {
    console.error(error);
    toast('A outra fazenda não carregou. Recarregue a página para continuar com ela.');
    return;
  }
  closePanels();
  restoreIndoors();
  banner(`Dia ${game.day}`, 'Bem-vindo de volta');
}
