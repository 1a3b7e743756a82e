import './tab.css';
import { html } from 'lit-html';
import { saveSettings } from '../../shell/settings';
import { type Choice, choiceRow, drawSettings, SETTING_TABS } from '../../shell/settings-panel';
import {
  FRAME_RATES,
  GFX_PRESETS,
  GFX_SOMBRAS,
  type GfxFields,
  type GfxPreset,
  gfx,
  gfxFixa,
  gfxPreset,
  RESOLUTIONS,
} from './options';

/** Changes an option for the player. From then on the game doesn't reduce the graphics by itself. */
function chooseByHand(choose: () => void) {
  gfx.autoOff = true;
  choose();
  drawSettings();
}

type Row = Omit<Choice, 'now' | 'choose'>;

/** Creates the row of an option. `read` turns the value of a button into that of the option. */
function createOptionRow<K extends keyof GfxFields>(
  key: K,
  row: Row,
  read: (v: string) => unknown,
) {
  const full = { ...row, now: () => `${gfx[key]}`, choose: () => {} };
  return () => choiceRow(full, (v) => chooseByHand(() => gfxFixa({ [key]: read(v) })));
}

const OPTION_ROWS = [
  createOptionRow(
    'sombra',
    {
      id: 'gfxSombra',
      label: 'Sombras',
      small: 'o que mais pesa',
      choices: () => Object.entries(GFX_SOMBRAS).map(([key, { name }]) => [key, name] as const),
    },
    String,
  ),
  createOptionRow(
    'res',
    {
      id: 'gfxRes',
      label: 'Nitidez',
      small: 'resolução da imagem',
      choices: () => RESOLUTIONS.map((n) => [`${n}`, `${n}%`] as const),
    },
    Number,
  ),
  createOptionRow(
    'fps',
    {
      id: 'gfxFps',
      label: 'Quadros por segundo',
      small: 'menos = mais frio',
      choices: () => FRAME_RATES.map((n) => [`${n}`, n ? `${n}` : 'Livre'] as const),
    },
    Number,
  ),
  createOptionRow(
    'luzes',
    {
      id: 'gfxLuzes',
      label: 'Luzes das luminárias',
      small: 'acompanha = bem mais leve',
      choices: () => [
        ['perto', 'Acompanha você'],
        ['todas', 'Todas'],
      ],
    },
    String,
  ),
  createOptionRow(
    'vidro',
    {
      id: 'gfxVidro',
      label: 'Vidro nos botões',
      small: 'borrão no celular',
      choices: () => [
        ['true', 'Sim'],
        ['false', 'Não'],
      ],
    },
    (v) => v === 'true',
  ),
];

const meter: Choice = {
  id: 'gfxMedidor',
  label: 'Mostrar FPS',
  small: 'e o ping, jogando junto',
  choices: () => [
    ['false', 'Não'],
    ['true', 'Sim'],
  ],
  now: () => `${gfx.medidor}`,
  choose: (v) => {
    gfx.medidor = v === 'true';
    saveSettings();
    drawSettings();
  },
};

const preset = (key: GfxPreset) => html`
  <button
    class=${key === gfx.preset ? 'btn' : 'btn plain'}
    data-v=${key}
    aria-pressed=${key === gfx.preset}
    @click=${() => chooseByHand(() => gfxPreset(key))}
  >
    ${GFX_PRESETS[key].name}
  </button>
`;

const hint = () =>
  gfx.autoOff
    ? html`Pesado ou travando? Escolha <b>Econômico</b>. Vale na hora.`
    : 'Se ficar pesado, o jogo deixa mais leve sozinho. Escolhendo aqui, vale a sua escolha.';

SETTING_TABS.Gráficos = () => html`
  <div id="stGfx">
    <section>
      <h3>
        Qualidade
        <small>${gfx.preset === 'custom' ? 'Personalizado' : GFX_PRESETS[gfx.preset].name}</small>
      </h3>
      <div class="gfx-presets" role="group" aria-label="Qualidade">
        ${(Object.keys(GFX_PRESETS) as GfxPreset[]).map(preset)}
      </div>
      <p>${hint()}</p>
    </section>
    <section>${OPTION_ROWS.map((row) => row())}${choiceRow(meter, meter.choose)}</section>
  </div>
`;
