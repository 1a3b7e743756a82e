import { cssColour } from '../../engine/core/colours';
import { setFields } from '../../engine/core/set';
import './creator.css';
import { html, nothing, render } from 'lit-html';
import { keyed } from 'lit-html/directives/keyed.js';
import { game } from '../../engine/core/game';
import { hook } from '../../engine/core/hook';
import { $ } from '../../engine/core/page';
import { ico } from '../../engine/icons/icons';
import { BODY_TYPES, LOOK0, type Look } from '../../engine/models/look';
import { readLook } from '../../farm/looks';
import { saveGame } from '../../farm/page';
import { touch } from '../controls/touch';
import { gameStarted, openCharacterCreatorIfNeeded, startGame } from '../home/begin';
import { rememberPendingGame } from '../home/pending-start';
import { registerWindow } from '../panels';
import { NAME_MAX, profile } from '../profile/profile';
import { applyLook } from './my-farmer';
import { LOOK_OPTS, LOOK_TABS, LOOK_TILES, type LookRow, randomizeLook, setBody } from './options';
import {
  closePreview,
  openPreview,
  type PreviewTab,
  showLook,
  showTab,
  startTurningFarmer,
} from './preview';

/**
 * What the character creator is open for: a `new` game, an `account` without a farmer, or to `edit` the player's
 * farmer.
 */
type CreatorMode = 'new' | 'account' | 'edit';

interface Farmer {
  name: string;
  look: Look;
}

const characterCreator = {
  mode: null as CreatorMode | null,
  look: { ...LOOK0 } as Look,
  tab: 'head' as PreviewTab,
  /** true if this device can draw the preview */
  hasPreview: false,
  /** the farmer for the game that starts next; null if none was created */
  newFarmer: null as Farmer | null,
  /** called once the farmer of an account has been created */
  afterFarmerCreation: () => {},
  /** called when the creator closes: the farm behind it can be used again */
  unregisterWindow: () => {},
};

/**
 * Returns the farmer of the signed-in account, or null. New games use this farmer without opening the creator.
 * Implemented in an upper layer.
 */
export const accountFarmer = hook((): Farmer | null => null);
/** Returns the nickname of the signed-in account, or ''. Implemented in an upper layer. */
export const accountNick = hook((): string => '');
/** Saves a new look to the signed-in account, if there is one. Implemented in an upper layer. */
export const saveAccountLook = hook((_look: Look): void => {});

const TEXTS_BY_MODE = {
  new: { title: 'Crie seu fazendeiro', confirmLabel: 'Começar a jogar', backLabel: 'Voltar' },
  account: { title: 'Crie seu fazendeiro', confirmLabel: 'Pronto!', backLabel: '' },
  edit: { title: 'Seu fazendeiro', confirmLabel: 'Salvar', backLabel: 'Cancelar' },
};

const overlay = document.createElement('div');
overlay.id = 'creator';
overlay.className = 'overlay';
overlay.hidden = true;
document.body.append(overlay);

const nameField = () => $<HTMLInputElement>('crName');

export function openCreator(mode: CreatorMode): void {
  const ownLook = mode === 'edit' ? readLook(profile.look) : undefined;
  setFields(characterCreator, { mode, look: { ...LOOK0, ...ownLook }, tab: 'head' });
  overlay.hidden = false;
  characterCreator.unregisterWindow();
  characterCreator.unregisterWindow = registerWindow({
    element: overlay,
    close: () => closeCreator(false),
    handleKey: confirmOnEnter,
  });
  drawCreator();
  const field = nameField();
  if (field) field.value = { new: '', account: accountNick(), edit: profile.name }[mode];
  const canvas = $<HTMLCanvasElement>('crCanvas');
  characterCreator.hasPreview = canvas !== null && openPreview(canvas);
  if (canvas) canvas.hidden = !characterCreator.hasPreview;
  showLook(characterCreator.look);
  if (mode === 'edit') $('crOk')?.focus({ preventScroll: true });
  else if (!touch.on) field?.focus({ preventScroll: true });
}

/**
 * Opens the creator for an account without a farmer. The player can't cancel it; `afterCreation` is called once the
 * farmer has been created.
 */
export function openAccountCreator(afterCreation: () => void): void {
  characterCreator.afterFarmerCreation = afterCreation;
  openCreator('account');
}

/** Closes the creator. `isConfirmed`: the player has confirmed the farmer. */
export function closeCreator(isConfirmed: boolean): void {
  const { mode, look } = characterCreator;
  if (!mode || (mode === 'account' && !isConfirmed)) return;
  const name = nameField()?.value.trim().slice(0, NAME_MAX).trim() || 'Fazendeiro';
  overlay.hidden = true;
  characterCreator.mode = null;
  characterCreator.unregisterWindow();
  closePreview();
  if (!isConfirmed) return;
  if (mode === 'account') {
    saveAccountLook(look);
    const { afterFarmerCreation } = characterCreator;
    characterCreator.afterFarmerCreation = () => {};
    afterFarmerCreation();
  } else if (mode === 'new') {
    characterCreator.newFarmer = { name, look };
    rememberPendingGame('nova');
    startGame(true);
  } else {
    profile.look = { ...look, body: readLook(profile.look)?.body ?? LOOK0.body };
    applyLook();
    saveGame();
    saveAccountLook(profile.look);
  }
}

// --- the farmer of a new game ---

openCharacterCreatorIfNeeded.answer(() => {
  characterCreator.newFarmer ??= accountFarmer();
  if (characterCreator.newFarmer) return false;
  openCreator('new');
  return true;
});

gameStarted.wrap((inner) => (isNewFarm) => {
  const newFarmer = characterCreator.newFarmer;
  characterCreator.newFarmer = null;
  if (isNewFarm && newFarmer) {
    setFields(profile, { name: newFarmer.name, look: { ...newFarmer.look } });
    applyLook();
  }
  inner(isNewFarm);
});

// --- choosing the look ---

/** Returns a click handler that changes the look and shows the result. */
const lookChangeHandler = (change: (look: Look) => void) => () => {
  change(characterCreator.look);
  drawCreator();
  showLook(characterCreator.look);
};

const tabClickHandler = (tab: PreviewTab) => () => {
  characterCreator.tab = tab;
  showTab(tab);
  drawCreator();
};

function renderLookRow(row: LookRow) {
  const { look, mode } = characterCreator;
  if ('body' in row) {
    if (mode === 'edit') return nothing;
    return renderChoices(
      row.label,
      'bodies',
      BODY_TYPES.map(
        ([id, name]) => html`
          <button class="tab ${look.body === id ? 'on' : ''}" aria-pressed=${look.body === id}
            @click=${lookChangeHandler((l) => setBody(l, id))}>${name}</button>
        `,
      ),
    );
  }
  if ('style' in row) {
    const { types, iconPrefix } = LOOK_TILES[row.style];
    return renderChoices(
      row.label,
      'tiles',
      types.map(([id, name]) => {
        const isSelected = look[row.style] === id;
        return html`
          <button class="tile ${isSelected ? 'on' : ''}" title=${name} aria-label=${name} aria-pressed=${isSelected}
            @click=${lookChangeHandler((l) => Object.assign(l, { [row.style]: id }))}>${ico(iconPrefix + id)}</button>
        `;
      }),
    );
  }
  if (row.isShown && !row.isShown(look)) return nothing;
  return renderChoices(
    row.label,
    'swatches',
    LOOK_OPTS[row.colourField].map(([name, colour]) => {
      const isSelected = look[row.colourField] === colour;
      return html`
        <button class="swatch ${isSelected ? 'on' : ''}" title=${name} aria-label=${name} aria-pressed=${isSelected}
          style="--colour:${cssColour(colour)}"
          @click=${lookChangeHandler((l) => Object.assign(l, { [row.colourField]: colour }))}></button>
      `;
    }),
  );
}

const renderChoices = (label: string, className: string, choices: unknown) => html`
  <fieldset class="cr-row">
    <legend>${label}</legend>
    <div class=${className}>${choices}</div>
  </fieldset>
`;

function drawCreator() {
  const { mode, tab } = characterCreator;
  if (!mode) return;
  const { title, confirmLabel, backLabel } = TEXTS_BY_MODE[mode];
  render(
    html`
      <section class="panel" role="dialog" aria-modal="true" aria-labelledby="crTitle">
        <header><h2 id="crTitle">${title}</h2></header>
        <div class="cr-body">
          <div class="cr-left">
            <canvas
              id="crCanvas"
              aria-label="Prévia do fazendeiro (arraste para girar)"
              @pointerdown=${startTurningFarmer}
            ></canvas>
            <label>
              Nome
              <input
                id="crName"
                maxlength=${NAME_MAX}
                placeholder="Fazendeiro"
                autocomplete="off"
                enterkeyhint="done"
                ?readonly=${mode !== 'new'}
              />
            </label>
            ${mode === 'new' ? nothing : html`<small>🔒 Nome e corpo são escolhidos só na criação</small>`}
            <button id="crRandom" class="btn plain" @click=${lookChangeHandler((l) => randomizeLook(l, mode !== 'edit'))}>
              🎲 Aleatório
            </button>
          </div>
          <div class="cr-right">
            <div class="cr-tabs" role="tablist">
              ${(Object.keys(LOOK_TABS) as PreviewTab[]).map(
                (id) => html`
                  <button class="tab ${id === tab ? 'on' : ''}" role="tab" aria-selected=${id === tab}
                    @click=${tabClickHandler(id)}>${LOOK_TABS[id].name}</button>
                `,
              )}
            </div>
            ${keyed(tab, html`<div class="cr-rows">${LOOK_TABS[tab].rows.map(renderLookRow)}</div>`)}
            <footer>
              ${
                backLabel
                  ? html`<button id="crBack" class="btn plain" @click=${() => closeCreator(false)}>${backLabel}</button>`
                  : nothing
              }
              <button id="crOk" class="btn" @click=${() => closeCreator(true)}>${confirmLabel}</button>
            </footer>
          </div>
        </div>
      </section>
    `,
    overlay,
  );
}

/** Confirms the farmer when Enter is pressed in the name field. */
function confirmOnEnter(e: KeyboardEvent): boolean {
  if (e.key !== 'Enter' || e.repeat || e.target !== nameField()) return false;
  if (touch.on)
    nameField()?.blur(); // Enter only closes the phone's on-screen keyboard
  else closeCreator(true);
  return true;
}

/** Opens the creator from the profile's panel. */
export const editLook = () => {
  if (game.state === 'panel' && !characterCreator.mode) openCreator('edit');
};
