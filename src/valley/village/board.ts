import { html, nothing } from 'lit-html';
import { closePanels } from '../../farm/page';
import { SPOT_KINDS } from '../../farm/use';
import { falaGuest } from '../../places/neighbours/tonico';
import { makePanel } from '../../shell/panels';
import { boardNote, noteHtml } from './notes';
import { currentMission, villageRequest } from './story';

// The board on the square lists what the villagers ask for. The goods are delivered to the person, not to the board.

function contentHtml() {
  if (falaGuest()) return 'Carregando…';
  const request = villageRequest();
  const lines = ['Volte amanhã para o próximo.'];
  return html`
    ${currentMission() ? nothing : html`<p>Você completou todas as missões do vale! Todo dia tem um pedido novo aqui.</p>`}
    ${request ? boardNote(request) : noteHtml({ title: 'Pedido de hoje: entregue!', lines, isReady: true })}
  `;
}

const panel = makePanel({
  id: 'vvQuadro',
  title: 'Quadro da vila',
  icon: 'mural',
  draw: () => html`
    <p>Missões e pedidos do Vale do Outro Lado</p>
    ${contentHtml()}
    <button class="btn go" @click=${() => closePanels()}>Fechar</button>
  `,
});

/** Opens the village's notice board ("quadro"). */
const vvQuadro = () => void panel.open();
// like the ids of the valley's other spots, this one begins with "v"
SPOT_KINDS.vquadro = {
  use: vvQuadro,
  buttonLabel: 'Ler',
  hasGroundRing: true,
  body: { radius: 1.3, height: 3 },
};
