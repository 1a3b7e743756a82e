import './tab.css';
import { html } from 'lit-html';
import { saveSettings } from '../../shell/settings';
import {
  type ChoiceRow,
  choiceRowHtml,
  drawSettings,
  SETTING_TABS,
} from '../../shell/settings-panel';
import {
  FRAME_RATES,
  GFX_PRESETS,
  GFX_SOMBRAS,
  type GfxPreset,
  type GfxPresetOptions,
  gfx,
  gfxFixa,
  gfxPreset,
  RESOLUTIONS,
} from './options';

/** Applies an option that the player has chosen, and switches off the automatic reduction of the graphics. */
function chooseManually(choose: () => void) {
  gfx.autoOff = true;
  choose();
  drawSettings();
}

type OptionRowDef = Omit<ChoiceRow, 'currentValue' | 'choose'>;

/**
 * Returns a function that draws the row of a graphics option. Each button of the row has its value as text;
 * `parseValue` converts that into the option's value.
 */
function createOptionRow<K extends keyof GfxPresetOptions>(
  key: K,
  row: OptionRowDef,
  parseValue: (value: string) => unknown,
) {
  const completeRow = { ...row, currentValue: () => `${gfx[key]}`, choose: () => {} };
  return () =>
    choiceRowHtml(completeRow, (value) =>
      chooseManually(() => gfxFixa({ [key]: parseValue(value) })),
    );
}

const OPTION_ROWS = [
  createOptionRow(
    'sombra',
    {
      id: 'gfxSombra',
      label: 'Sombras',
      hint: 'o que mais pesa',
      options: () => Object.entries(GFX_SOMBRAS).map(([key, { name }]) => [key, name] as const),
    },
    String,
  ),
  createOptionRow(
    'res',
    {
      id: 'gfxRes',
      label: 'Nitidez',
      hint: 'resolução da imagem',
      options: () => RESOLUTIONS.map((n) => [`${n}`, `${n}%`] as const),
    },
    Number,
  ),
  createOptionRow(
    'fps',
    {
      id: 'gfxFps',
      label: 'Quadros por segundo',
      hint: 'menos = mais frio',
      options: () => FRAME_RATES.map((n) => [`${n}`, n ? `${n}` : 'Livre'] as const),
    },
    Number,
  ),
  createOptionRow(
    'luzes',
    {
      id: 'gfxLuzes',
      label: 'Luzes das luminárias',
      hint: 'acompanha = bem mais leve',
      options: () => [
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
      hint: 'borrão no celular',
      options: () => [
        ['true', 'Sim'],
        ['false', 'Não'],
      ],
    },
    (value) => value === 'true',
  ),
];

const meterRow: ChoiceRow = {
  id: 'gfxMedidor',
  label: 'Mostrar FPS',
  hint: 'e o ping, jogando junto',
  options: () => [
    ['false', 'Não'],
    ['true', 'Sim'],
  ],
  currentValue: () => `${gfx.medidor}`,
  choose: (value) => {
    gfx.medidor = value === 'true';
    saveSettings();
    drawSettings();
  },
};

const presetButton = (key: GfxPreset) => html`
  <button
    class=${key === gfx.preset ? 'btn' : 'btn plain'}
    data-v=${key}
    aria-pressed=${key === gfx.preset}
    @click=${() => chooseManually(() => gfxPreset(key))}
  >
    ${GFX_PRESETS[key].name}
  </button>
`;

const hintText = () =>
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
        ${(Object.keys(GFX_PRESETS) as GfxPreset[]).map(presetButton)}
      </div>
      <p>${hintText()}</p>
    </section>
    <section>${OPTION_ROWS.map((row) => row())}${choiceRowHtml(meterRow, meterRow.choose)}</section>
  </div>
`;
