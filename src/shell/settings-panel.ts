/*
 * Draws the settings panel from tables of rows and tabs, and applies what the player changes. A
 * pressed option goes through `setOption`, which lets the row change its setting, then saves and
 * redraws; a slider writes into `settings` by itself as it moves. Each draw reads `settings` and
 * `panelState` anew, so state has to change before `drawSettings` is called. The panel opens in
 * answer to `openSettings` and registers itself as a window, so both ways of closing it must also
 * unregister it.
 */
import './settings-panel.css';
import { html, nothing, render, type TemplateResult } from 'lit-html';
import { game } from '../engine/core/game';
import { hook } from '../engine/core/hook';
import { $ } from '../engine/core/page';
import { setFields } from '../engine/core/set';
import { cameraShake } from '../engine/effects/shake';
import { audio } from '../engine/sound/audio';
import { sfx } from '../engine/sound/sfx';
import { closePanels } from '../farm/page';
import { applyTouch, isTouchOnly } from './controls/touch';
import { isStorageForbidden } from './device';
import { renderInstructions } from './home/how-to';
import { updateLayoutClass } from './layout';
import { setMuted } from './mute';
import { registerWindow } from './panels';
import { openSettings, SETTINGS0, type Settings, saveSettings, settings } from './settings';

type SliderKey = 'music' | 'sfx' | 'amb' | 'voice' | 'mic' | 'mapSize';

interface SettingRow {
  id: string;
  label: string;
  hint?: string;
  /** true while the setting is available; if absent, it always is */
  isShown?(): boolean;
}

/** A setting with a few options. */
export interface ChoiceRow extends SettingRow {
  /**
   * A function, because the choices may differ from one draw to the next, e.g. with the width of
   * the screen.
   */
  options: () => readonly (readonly [value: string, label: string])[];
  /**
   * Must equal the value of one option exactly, as a string; otherwise no button is shown as
   * pressed.
   */
  currentValue(): string;
  /**
   * Only changes and applies the setting, as `setOption` saves and redraws. The presence of this
   * method is also what tells a choice from a slider.
   */
  choose(value: string): void;
  /** shown in place of the options, e.g. a single button, or a padlock if the player can't change the setting */
  contentInsteadOfOptions?: unknown;
}

/** A setting in per cent, with a slider. */
export interface SliderRow extends SettingRow {
  key: SliderKey;
  /**
   * Must be greater than `min`, because the filled part of the slider is computed by dividing by
   * their difference.
   */
  max: number;
  min?: number;
  step?: number;
  /** called while the slider moves */
  onInput?(): void;
  /** called when the slider is released */
  onRelease?(): void;
}

const yesNoOptions = () =>
  [
    ['1', 'Sim'],
    ['0', 'Não'],
  ] as const;

/** The settings, by the heading under which the panel lists them. Other modules add theirs. */
export const SETTING_ROWS: Record<
  'Som' | 'Música de fundo' | 'Voz' | 'Jogo',
  (ChoiceRow | SliderRow)[]
> = {
  Som: [
    {
      id: 'stMute',
      label: 'Som do jogo',
      options: () => [
        ['0', 'Ligado'],
        ['1', 'Mudo'],
      ],
      currentValue: () => (audio.muted ? '1' : '0'),
      // The mute state is kept in `audio`, not in `settings`, so `resetSettings` doesn't change it
      // by itself.
      choose: (v) => setMuted(v === '1'),
    },
    {
      id: 'stMusic',
      label: 'Música',
      key: 'music',
      max: 100,
      // Read only while drawing, when `SETTING_ROWS` exists. The slider stays hidden until a
      // module has added a row for the background music.
      isShown: () => SETTING_ROWS['Música de fundo'].length > 0,
    },
    {
      id: 'stSfx',
      label: 'Efeitos',
      hint: 'machado, golpes, moedas',
      key: 'sfx',
      max: 100,
      // Plays one effect as a sample on release; in `onInput` it would sound at every step of the
      // slider.
      onRelease: () => sfx.pickup(),
    },
    { id: 'stAmb', label: 'Ambiente', hint: 'fogo, bichos, pássaros', key: 'amb', max: 100 },
  ],
  'Música de fundo': [],
  Voz: [],
  Jogo: [
    {
      id: 'stZoom',
      label: 'Câmera',
      options: () => [
        ['2', 'Perto'],
        ['0', 'Normal'],
        ['1', 'Longe'],
      ],
      currentValue: () => `${settings.zoom}`,
      choose: (v) => {
        // The buttons carry strings, but the schema accepts only the numbers 0, 1 and 2: a stored
        // "1" would be read back as 0.
        settings.zoom = Number(v) as Settings['zoom'];
      },
    },
    {
      id: 'stShake',
      label: 'Tremor da tela',
      options: yesNoOptions,
      currentValue: () => (settings.shake ? '1' : '0'),
      choose: (v) => {
        // `cameraShake` holds its own copy of this setting, so both must change together, here and
        // in `resetSettings`.
        settings.shake = cameraShake.isEnabled = v === '1';
      },
    },
    {
      id: 'stTouch',
      label: 'Controles de toque',
      // Where "off" is left out, a stored "off" matches no option, and no button is shown as
      // pressed.
      options: () => [
        ['auto', 'Auto'],
        ['on', 'Sim'],
        ...(isTouchOnly() ? [] : [['off', 'Não'] as const]),
      ],
      currentValue: () => settings.touch,
      choose: (v) => {
        settings.touch = v as Settings['touch'];
        // Gets no argument, so the new value must be in `settings` before this call.
        applyTouch();
      },
    },
  ],
};

/**
 * Collected anew on each call, since a list made at load time would miss the rows that other
 * modules add later.
 */
const allRows = () => Object.values(SETTING_ROWS).flat();

/** Chooses an option of the row with this id. */
export function setOption(id: string, value: string): void {
  // Ids must be unique across all headings, because the first match wins. Unknown ids and sliders
  // are ignored.
  const row = allRows().find((r) => r.id === id);
  if (!row || !('choose' in row)) return;
  row.choose(value);
  saveSettings();
  drawSettings();
}

/**
 * Resets the fields listed in `SETTINGS0`. Fields that other modules add to the settings aren't in
 * it, so those modules must reset them in `settingsWereReset`.
 */
function resetSettings() {
  setFields(settings, SETTINGS0);
  cameraShake.isEnabled = settings.shake;
  applyTouch();
  saveSettings();
  // Runs when the defaults are in place, so that listeners read the new values, and before
  // drawing, so that the panel shows what they changed.
  settingsWereReset();
  drawSettings();
}

/** Called after all settings were reset to their defaults, for modules that keep a copy of a setting. */
export const settingsWereReset = hook((): void => {});

// --- drawing ---

const panelState = {
  /** where the panel was opened from; null while it is closed */
  openedFrom: null as 'menu' | 'profile' | 'hud' | null,
  isHelpShown: false,
  selectedTab: 'Geral',
  unregisterWindow: () => {},
};

const overlay = document.createElement('div');
overlay.id = 'settings';
overlay.className = 'overlay';
overlay.hidden = true;
// Clicks inside the panel bubble up to here too, with another target; only a click on the backdrop
// itself closes the panel.
overlay.addEventListener('click', (e) => {
  if (e.target === overlay) closeSettings();
});
document.body.append(overlay);

const labelHtml = ({ label, hint }: SettingRow) =>
  html`${label}${hint ? html`<small>${hint}</small>` : nothing}`;

/** Returns a row with one button for each option. */
export const choiceRowHtml = (
  row: ChoiceRow,
  press = (value: string) => setOption(row.id, value),
) => html`
  <div class="st-row" id=${row.id} role="group" aria-label=${row.label}>
    <span>${labelHtml(row)}</span>
    ${
      row.contentInsteadOfOptions ??
      html`
        <span class="st-seg">
          ${row.options().map(
            ([value, label]) => html`
              <button data-v=${value} aria-pressed=${value === row.currentValue()} @click=${() => press(value)}>
                ${label}
              </button>
            `,
          )}
        </span>
      `
    }
  </div>
`;

/**
 * Moving the slider changes the setting and redraws, so the number beside it follows; storage is
 * written only on release, once per drag.
 */
function sliderRowHtml(row: SliderRow) {
  const { id, key, min = 0, max, step = 5, onInput, onRelease } = row;
  // The fill is measured from `min`: a value of 100 between 60 and 160 gives 100 * 40 / 100 = 40%.
  const value = settings[key];
  return html`
    <label class="st-row">
      <span>${labelHtml(row)}</span>
      <input
        id=${id}
        type="range"
        min=${min}
        max=${max}
        step=${step}
        .value=${`${value}`}
        style="--full:${(100 * (value - min)) / (max - min)}%"
        @input=${(e: Event) => {
          settings[key] = Number((e.target as HTMLInputElement).value);
          onInput?.();
          drawSettings();
        }}
        @change=${() => {
          saveSettings();
          onRelease?.();
        }}
      />
      <output id=${`${id}V`}>${value}%</output>
    </label>
  `;
}

function sectionHtml([title, sectionRows]: [string, (ChoiceRow | SliderRow)[]]) {
  const shownRows = sectionRows.filter((row) => row.isShown?.() ?? true);
  // A heading without visible rows disappears, such as "Voz" while no module has added rows to it.
  if (!shownRows.length) return nothing;
  return html`
    <section>
      <h3>
        ${title}${title === 'Voz' ? html`<small>jogando junto</small>` : nothing}
        ${
          title === 'Jogo'
            ? html`<button id="stReset" class="btn plain" @click=${resetSettings}>Restaurar padrão</button>`
            : nothing
        }
      </h3>
      ${shownRows.map((row) => ('choose' in row ? choiceRowHtml(row) : sliderRowHtml(row)))}
    </section>
  `;
}

const generalTab = () => html`
  <div id="stGeral">${Object.entries(SETTING_ROWS).map(sectionHtml)}</div>
  <footer id="stFoot">
    <span>${isStorageForbidden() ? 'Este navegador não deixa guardar as escolhas.' : 'Tudo fica salvo neste aparelho.'}</span>
    <button id="stHelp" class="btn plain" @click=${() => showHelp(true)}>Como jogar</button>
  </footer>
`;

/**
 * Functions that draw the panel's tabs, by title. Other modules add theirs. A single tab is shown without tab buttons.
 */
export const SETTING_TABS: Record<string, () => TemplateResult> = { Geral: generalTab };

const tabButtons = () => html`
  <div id="stTabs" role="group" aria-label="Página">
    ${Object.keys(SETTING_TABS).map(
      (title) => html`
        <button
          class=${title === panelState.selectedTab ? 'btn' : 'btn plain'}
          aria-pressed=${title === panelState.selectedTab}
          @click=${() => showTab(title)}
        >
          ${title}
        </button>
      `,
    )}
  </div>
`;

function showTab(title: string) {
  panelState.selectedTab = title;
  drawSettings();
}

function panelContent() {
  if (panelState.isHelpShown) return renderInstructions();
  // Falls back to the general tab if no tab has the selected title.
  const renderTab = SETTING_TABS[panelState.selectedTab] ?? generalTab;
  return html`${Object.keys(SETTING_TABS).length > 1 ? tabButtons() : nothing}${renderTab()}`;
}

function showHelp(isShown: boolean) {
  panelState.isHelpShown = isShown;
  drawSettings();
}

/** Redraws the panel if it is open. */
export function drawSettings(): void {
  // Lets `setOption` and hooks call this at any time. When opening, the overlay must therefore be
  // unhidden before the first draw.
  if (overlay.hidden) return;
  updateLayoutClass();
  // lit-html updates the existing elements in place, so a slider survives the redraws that its own
  // movement causes.
  render(
    html`
      <section class="panel" role="dialog" aria-modal="true" aria-labelledby="settingsTitle">
        <header>
          <h2 id="settingsTitle">${panelState.isHelpShown ? 'Como jogar' : 'Configurações'}</h2>
          <button
            id="settingsClose"
            class="cross"
            aria-label=${panelState.isHelpShown ? 'Voltar' : 'Fechar'}
            @click=${() => (panelState.isHelpShown ? showHelp(false) : closeSettings())}
          >
            ✕
          </button>
        </header>
        <div class="panel-body">${panelContent()}</div>
      </section>
    `,
    overlay,
  );
}

// --- opening and closing ---

const focusElement = (id: string) => $(id)?.focus({ preventScroll: true });

const showProfile = (isShown: boolean) => {
  const panel = $('profile');
  if (panel) panel.hidden = !isShown;
};

openSettings.answer((from) => {
  // Ignores the call if the panel is already open or the game is in another state: "menu" needs
  // the state "menu", while "profile" and "hud" both need "panel".
  if (panelState.openedFrom || game.state !== (from === 'menu' ? 'menu' : 'panel')) return;
  setFields(panelState, { openedFrom: from, isHelpShown: false, selectedTab: 'Geral' });
  // The profile is only hidden, not closed: the game stays in the state "panel", and
  // `closeSettings` can show the profile again.
  if (from !== 'menu') showProfile(false);
  overlay.hidden = false;
  // Opened from the profile or the game, `close` shuts the profile as well, whereas Escape goes
  // through `goBackOnEscape` and takes a single step.
  panelState.unregisterWindow = registerWindow({
    element: overlay,
    close: from === 'menu' ? closeSettings : closeWithProfile,
    handleKey: goBackOnEscape,
    allowsInterruptions: true, // the player may be asked here which of two farms to keep
  });
  drawSettings();
  // Comes after drawing, because the button doesn't exist before the first draw.
  focusElement('settingsClose');
});

/** Closes the panel and returns to where it was opened from. */
export function closeSettings(): void {
  const { openedFrom } = panelState;
  if (!openedFrom) return;
  if (openedFrom === 'hud') {
    closeWithProfile();
    return;
  }
  // Cleared early, so that a second call returns at once.
  panelState.openedFrom = null;
  overlay.hidden = true;
  if (openedFrom === 'profile' && game.state === 'panel') showProfile(true);
  panelState.unregisterWindow();
  // Focus goes back to the button for the settings, after the profile is visible again, since a
  // hidden element can't take focus.
  focusElement(openedFrom === 'profile' ? 'pfGear' : 'homeGear');
}

/** Closes the panel and the profile under it, and returns to the farm. */
function closeWithProfile() {
  panelState.openedFrom = null;
  overlay.hidden = true;
  showProfile(game.state === 'panel');
  // Must precede `closePanels`, which closes a registered window first and would otherwise call
  // this function again.
  panelState.unregisterWindow();
  closePanels();
}

/** Makes Escape go one step back. */
function goBackOnEscape(e: KeyboardEvent): boolean {
  // Ignores the repeats of a held key, which would otherwise run from the instructions through the
  // settings to the profile in one go.
  if (e.key !== 'Escape' || e.repeat) return false;
  if (panelState.isHelpShown) showHelp(false);
  else closeSettings();
  return true;
}
