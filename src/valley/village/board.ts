import { html } from 'lit-html';
import { closePanels } from '../../farm/page';
import { SPOT_KINDS } from '../../farm/use';
import { falaGuest } from '../../places/neighbours/tonico';
import { makePanel } from '../../shell/panels';
import { boardNote, noteHtml } from './notes';
import { VALE_MORADORES } from './residents';
import { currentMission, requestOf, vvPedHoje } from './story';

// The board on the square lists what the villagers ask for. The goods are delivered to the person, not to the board.

function dailyOrderHtml() {
  const isTodaysOrderDelivered = vvPedHoje()?.feito;
  const lines = ['Volte amanhã para o próximo.'];
  return html`
    <p>Você completou todas as missões do vale! Todo dia tem um pedido novo aqui.</p>
    ${isTodaysOrderDelivered ? noteHtml({ title: 'Pedido de hoje: entregue!', lines, isReady: true }) : requestNotes()}
  `;
}

const requestNotes = () =>
  VALE_MORADORES.map((_, i) => requestOf(i)).map((request) => request && boardNote(request));

const panel = makePanel({
  id: 'vvQuadro',
  title: 'Quadro da vila',
  icon: 'mural',
  draw: () => html`
    <p>Missões e pedidos do Vale do Outro Lado</p>
    ${falaGuest() ? 'Carregando…' : currentMission() ? requestNotes() : dailyOrderHtml()}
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
