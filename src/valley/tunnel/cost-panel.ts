import { html } from 'lit-html';
import { game } from '../../engine/core/game';
import { fmtTime } from '../../engine/core/texts';
import { closePanels } from '../../farm/page';
import { costProgressChips } from '../../shell/building/costs';
import { makePanel } from '../../shell/panels';
import {
  VALE_CUSTO,
  VALE_MOEDAS,
  VALE_OBRA_S,
  valeJanela,
  valeObraComeca,
  valePode,
} from './tunnel';

const beginWork = () => {
  if (valeObraComeca()) closePanels();
};

const panel = makePanel({
  id: 'valeJan',
  title: 'Abrir o túnel?',
  icon: 'picareta',
  focusId: 'vjOk',
  draw: () => html`
    <p>
      Dizem que do outro lado da montanha tem um vale lindo, com riachos e uma vila. As pedras fecham
      a passagem: os construtores abrem para você.
    </p>
    <p id="vjCusto" class="costs">
      ${costProgressChips(VALE_CUSTO)}${costProgressChips({ moeda: VALE_MOEDAS }, { moeda: Math.floor(game.coins) })}
    </p>
    <p id="vjTempo">A obra leva ${fmtTime(VALE_OBRA_S)}.</p>
    <button id="vjOk" class="btn go" ?disabled=${!valePode()} @click=${beginWork}>Começar a obra</button>
  `,
});
valeJanela.answer(() => void panel.open());
