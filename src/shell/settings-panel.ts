import './settings-panel.css';
import { html, nothing, render, type TemplateResult } from 'lit-html';
import { game } from '../engine/core/game';
import { hook } from '../engine/core/hook';
import { $ } from '../engine/core/page';
import { set } from '../engine/core/set';
import { cameraShake } from '../engine/effects/shake';
import { audio } from '../engine/sound/audio';
import { sfx } from '../engine/sound/sfx';
import { closePanels } from '../farm/page';
import { isTyping, listenKeys } from './controls/keys';
import { applyTouch, isTouchOnly } from './controls/touch';
import { isStorageForbidden } from './device';
import { howToPlay } from './home/how-to';
import { updateLayoutClass } from './layout';
import { setMuted } from './mute';
import { openSettings, SETTINGS0, type Settings, saveSettings, settings } from './settings';

type LevelKey = 'music' | 'sfx' | 'amb' | 'voice' | 'mic' | 'mapSize';

interface Row {
  id: string;
  label: string;
  small?: string;
  /** whether what it sets exists; always if absent */
  shown?(): boolean;
}

/** A setting with a few options. */
export interface Choice extends Row {
  choices: () => readonly (readonly [value: string, label: string])[];
  now(): string;
  choose(value: string): void;
  /** shown instead of the options if none can be chosen now */
  locked?: unknown;
}

/** A setting in per cent, with a slider. */
export interface Slider extends Row {
  key: LevelKey;
  most: number;
  least?: number;
  step?: number;
  /** called while the slider moves */
  moved?(): void;
  /** called when the slider is released */
  done?(): void;
}

const YES_NO = () =>
  [
    ['1', 'Sim'],
    ['0', 'Não'],
  ] as const;

/** The settings by section. Other modules add theirs, or decide with `shown` whether one is there. */
export const SETTING_ROWS: Record<'Som' | 'Música de fundo' | 'Voz' | 'Jogo', (Choice | Slider)[]> =
  {
    Som: [
      {
        id: 'stMute',
        label: 'Som do jogo',
        choices: () => [
          ['0', 'Ligado'],
          ['1', 'Mudo'],
        ],
        now: () => (audio.muted ? '1' : '0'),
        choose: (v) => setMuted(v === '1'),
      },
      {
        id: 'stMusic',
        label: 'Música',
        key: 'music',
        most: 100,
        shown: () => SETTING_ROWS['Música de fundo'].length > 0,
      },
      {
        id: 'stSfx',
        label: 'Efeitos',
        small: 'machado, golpes, moedas',
        key: 'sfx',
        most: 100,
        done: () => sfx.pickup(),
      },
      { id: 'stAmb', label: 'Ambiente', small: 'fogo, bichos, pássaros', key: 'amb', most: 100 },
    ],
    'Música de fundo': [],
    Voz: [],
    Jogo: [
      {
        id: 'stZoom',
        label: 'Câmera',
        choices: () => [
          ['2', 'Perto'],
          ['0', 'Normal'],
          ['1', 'Longe'],
        ],
        now: () => `${settings.zoom}`,
        choose: (v) => {
          settings.zoom = Number(v) as Settings['zoom'];
        },
      },
      {
        id: 'stShake',
        label: 'Tremor da tela',
        choices: YES_NO,
        now: () => (settings.shake ? '1' : '0'),
        choose: (v) => {
          settings.shake = cameraShake.wanted = v === '1';
        },
      },
      {
        id: 'stTouch',
        label: 'Controles de toque',
        choices: () => [
          ['auto', 'Auto'],
          ['on', 'Sim'],
          ...(isTouchOnly() ? [] : [['off', 'Não'] as const]),
        ],
        now: () => settings.touch,
        choose: (v) => {
          settings.touch = v as Settings['touch'];
          applyTouch();
        },
      },
    ],
  };

const rows = () => Object.values(SETTING_ROWS).flat();

/** Sets an option by its row's id. */
export function setOption(id: string, value: string): void {
  const row = rows().find((r) => r.id === id);
  if (!row || !('choose' in row)) return;
  row.choose(value);
  saveSettings();
  drawSettings();
}

function resetSettings() {
  set(settings, SETTINGS0);
  cameraShake.wanted = settings.shake;
  applyTouch();
  saveSettings();
  settingsReset();
  drawSettings();
}

/** Called after all settings were reset to their defaults, for modules that keep a copy of one. */
export const settingsReset = hook((): void => {});

// --- drawing ---

const view = {
  /** where it was opened from; null while it is closed */
  from: null as 'menu' | 'profile' | 'hud' | null,
  help: false,
  tab: 'Geral',
};

const cover = document.createElement('div');
cover.id = 'settings';
cover.className = 'overlay';
cover.hidden = true;
cover.addEventListener('click', (e) => {
  if (e.target === cover) closeSettings();
});
document.body.append(cover);

const titled = ({ label, small }: Row) =>
  html`${label}${small ? html`<small>${small}</small>` : nothing}`;

/** Returns a row with one button for each option. */
export const choiceRow = (row: Choice, press = (value: string) => setOption(row.id, value)) => html`
  <div class="st-row" id=${row.id} role="group" aria-label=${row.label}>
    <span>${titled(row)}</span>
    ${
      row.locked ??
      html`
        <span class="st-seg">
          ${row.choices().map(
            ([value, label]) => html`
              <button data-v=${value} aria-pressed=${value === row.now()} @click=${() => press(value)}>
                ${label}
              </button>
            `,
          )}
        </span>
      `
    }
  </div>
`;

function sliderRow(row: Slider) {
  const { id, key, least = 0, most, step = 5, moved, done } = row;
  const value = settings[key];
  return html`
    <label class="st-row">
      <span>${titled(row)}</span>
      <input
        id=${id}
        type="range"
        min=${least}
        max=${most}
        step=${step}
        .value=${`${value}`}
        style="--full:${(100 * (value - least)) / (most - least)}%"
        @input=${(e: Event) => {
          settings[key] = Number((e.target as HTMLInputElement).value);
          moved?.();
          drawSettings();
        }}
        @change=${() => {
          saveSettings();
          done?.();
        }}
      />
      <output id=${`${id}V`}>${value}%</output>
    </label>
  `;
}

function section([title, all]: [string, (Choice | Slider)[]]) {
  const list = all.filter((row) => row.shown?.() ?? true);
  if (!list.length) return nothing;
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
      ${list.map((row) => ('choose' in row ? choiceRow(row) : sliderRow(row)))}
    </section>
  `;
}

const general = () => html`
  <div id="stGeral">${Object.entries(SETTING_ROWS).map(section)}</div>
  <footer id="stFoot">
    <span>${isStorageForbidden() ? 'Este navegador não deixa guardar as escolhas.' : 'Tudo fica salvo neste aparelho.'}</span>
    <button id="stHelp" class="btn plain" @click=${() => showHelp(true)}>Como jogar</button>
  </footer>
`;

/** The panel's tabs by title. Other modules add theirs. With a single one, no tabs are shown. */
export const SETTING_TABS: Record<string, () => TemplateResult> = { Geral: general };

const tabs = () => html`
  <div id="stTabs" role="group" aria-label="Página">
    ${Object.keys(SETTING_TABS).map(
      (title) => html`
        <button
          class=${title === view.tab ? 'btn' : 'btn plain'}
          aria-pressed=${title === view.tab}
          @click=${() => showTab(title)}
        >
          ${title}
        </button>
      `,
    )}
  </div>
`;

function showTab(title: string) {
  view.tab = title;
  drawSettings();
}

function page() {
  if (view.help) return howToPlay();
  const tab = SETTING_TABS[view.tab] ?? general;
  return html`${Object.keys(SETTING_TABS).length > 1 ? tabs() : nothing}${tab()}`;
}

function showHelp(on: boolean) {
  view.help = on;
  drawSettings();
}

/** Redraws the panel if it is open. */
export function drawSettings(): void {
  if (cover.hidden) return;
  updateLayoutClass();
  render(
    html`
      <section class="panel" role="dialog" aria-modal="true" aria-labelledby="settingsTitle">
        <header>
          <h2 id="settingsTitle">${view.help ? 'Como jogar' : 'Configurações'}</h2>
          <button
            id="settingsClose"
            class="cross"
            aria-label=${view.help ? 'Voltar' : 'Fechar'}
            @click=${() => (view.help ? showHelp(false) : closeSettings())}
          >
            ✕
          </button>
        </header>
        <div class="panel-body">${page()}</div>
      </section>
    `,
    cover,
  );
}

// --- opening and closing ---

const focus = (id: string) => $(id)?.focus({ preventScroll: true });

const showProfile = (on: boolean) => {
  const panel = $('profile');
  if (panel) panel.hidden = !on;
};

openSettings.answer((from) => {
  if (game.state !== (from === 'menu' ? 'menu' : 'panel')) return;
  set(view, { from, help: false, tab: 'Geral' });
  if (from !== 'menu') showProfile(false);
  cover.hidden = false;
  drawSettings();
  focus('settingsClose');
});

/** Closes the panel and returns to where it was opened from. */
export function closeSettings(): void {
  const { from } = view;
  if (!from) return;
  if (from === 'hud') {
    closePanels();
    return;
  }
  view.from = null;
  cover.hidden = true;
  if (from === 'profile' && game.state === 'panel') showProfile(true);
  focus(from === 'profile' ? 'pfGear' : 'homeGear');
}

closePanels.wrap((inner) => () => {
  const { from } = view;
  if (from === 'menu') closeSettings();
  else {
    view.from = null;
    cover.hidden = true;
    inner();
  }
});

listenKeys('settings', (e) => {
  if (cover.hidden) return false;
  if (e.key === 'Escape' && !e.repeat) {
    if (view.help) showHelp(false);
    else closeSettings();
  }
  return !isTyping(e);
});
