import { html } from 'lit-html';
import { touch } from '../controls/touch';
import { adaptTextToControls } from '../words';

type HelpRow = [controls: string[], description: string];

const KEYBOARD_ROWS: HelpRow[] = [
  [['W', 'A', 'S', 'D'], 'Andar (Shift corre)'],
  [['Clique'], 'Usar a ferramenta no lugar apontado'],
  [['1', '–', '7'], 'Pegar um item da barra'],
  [['B'], 'Construir (R gira a construção)'],
  [['E'], 'Usar o que está perto'],
  [['Espaço'], 'Golpear'],
  [['Tab'], 'Abrir a mochila'],
  [['N'], 'Mapa'],
  [['T'], 'Tarefas'],
  [['V'], 'Distância da câmera'],
  [['P'], 'Perfil'],
  [['M'], 'Ligar e desligar o som'],
];

const TOUCH_ROWS: HelpRow[] = [
  [['Alavanca'], 'Andar: arraste o polegar no lado esquerdo'],
  [['Usar'], 'Usar a ferramenta ou o que está perto'],
  [['Correr'], 'Andar mais rápido'],
  [['Obras'], 'Construir'],
  [['Mapa'], 'Ver a fazenda e os arredores'],
  [['Câmera'], 'Ver mais de perto ou de longe'],
  [['Mochila'], 'Guardar e arrumar os itens'],
  [['Tarefas'], 'A prancheta: o que fazer e o que se ganha'],
  [['Toque'], 'Toque no mundo para usar a ferramenta ali'],
];

const FIRST_STEPS = [
  'Are a terra com a enxada, plante uma semente e regue. A planta só cresce regada.',
  'Marque o lugar do galinheiro em Construir e leve madeira até a obra.',
  'Ponha ração no cocho: as galinhas dão ovos.',
  'Venda a colheita no mercado, ao sul da estrada, e compre sementes.',
  'À noite vêm as assombrações: pegue a espada, e segure o golpe para girar. Depois, durma na cama.',
  'Com o martelo você conserta e melhora a cerca.',
  'Na mina, a leste, a picareta tira ferro, cobre e ouro.',
  'As Tarefas dizem o que fazer a seguir, e dão prêmios.',
];

const helpTable = (rows: HelpRow[]) =>
  html`<dl class="hands">
    ${rows.map(
      ([controls, description]) =>
        html`<dt>${controls.map((control) => (control === '–' ? control : html`<kbd>${control}</kbd>`))}</dt>
          <dd>${description}</dd>`,
    )}
  </dl>`;

/** Draws the instructions, for a touch screen or for a keyboard. */
export const renderInstructions = () =>
  html`<div class="how-to">
    <section>
      <h3>${touch.on ? 'No celular' : 'No computador'}</h3>
      ${helpTable(touch.on ? TOUCH_ROWS : KEYBOARD_ROWS)}
    </section>
    <section>
      <h3>Primeiros passos</h3>
      <ol>
        ${FIRST_STEPS.map((step) => html`<li>${adaptTextToControls(step)}</li>`)}
      </ol>
    </section>
  </div>`;
