import { html } from 'lit-html';
import { touch } from '../controls/touch';

type Row = [hands: string[], does: string];

const COMPUTER: Row[] = [
  [['W', 'A', 'S', 'D'], 'Andar (Shift corre)'],
  [['Clique'], 'Usar a ferramenta no lugar apontado'],
  [['1', '–', '7'], 'Pegar um item da barra'],
  [['E'], 'Usar o que está perto'],
  [['Espaço'], 'Golpear'],
  [['Tab'], 'Abrir a mochila'],
  [['V'], 'Distância da câmera'],
  [['P'], 'Perfil'],
  [['M'], 'Ligar e desligar o som'],
];

const PHONE: Row[] = [
  [['Alavanca'], 'Andar: arraste o polegar no lado esquerdo'],
  [['Usar'], 'Usar a ferramenta ou o que está perto'],
  [['Correr'], 'Andar mais rápido'],
  [['Câmera'], 'Ver mais de perto ou de longe'],
  [['Mochila'], 'Guardar e arrumar os itens'],
  [['Toque'], 'Toque no mundo para usar a ferramenta ali'],
];

const FIRST_STEPS = [
  'Pegue a enxada e are a terra perto da casa.',
  'Plante uma semente e regue com o regador.',
  'A planta só cresce regada: regue de novo a cada manhã.',
  'Colha quando ela balançar, madura.',
  'Corte árvores com o machado e quebre pedras com a picareta.',
  'Venda a colheita no mercado, ao sul da estrada, e compre sementes.',
  'O regador acabou? Encha no poço.',
  'Quando escurecer, a porta de casa espera por você: durma e comece um novo dia.',
];

const list = (rows: Row[]) =>
  html`<dl class="hands">
    ${rows.map(
      ([hands, does]) =>
        html`<dt>${hands.map((h) => (h === '–' ? h : html`<kbd>${h}</kbd>`))}</dt>
          <dd>${does}</dd>`,
    )}
  </dl>`;

/** How the game is played, for the hands that hold this device. */
export const howToPlay = () =>
  html`<div class="how-to">
    <section>
      <h3>${touch.on ? 'No celular' : 'No computador'}</h3>
      ${list(touch.on ? PHONE : COMPUTER)}
    </section>
    <section>
      <h3>Primeiros passos</h3>
      <ol>
        ${FIRST_STEPS.map((step) => html`<li>${step}</li>`)}
      </ol>
    </section>
  </div>`;
