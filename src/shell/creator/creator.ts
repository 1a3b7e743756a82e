import { cssColour } from '../../engine/core/colours';
import { set } from '../../engine/core/set';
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
import { listenKeys } from '../controls/keys';
import { touch } from '../controls/touch';
import { createCharacterFirst, gameStarted, startGame } from '../home/begin';
import { rememberWish } from '../home/wishes';
import { registerWindow } from '../panels';
import { NAME_MAX, profile } from '../profile/profile';
import { applyLook } from './my-farmer';
import { type ChoiceRow, LOOK_OPTS, LOOK_TILES, setBody, shuffleLook, TABS } from './options';
import { closePreview, openPreview, showLook, showTab, startTurning, type View } from './preview';

/** `new`: before a new game; `account`: for an account that has no farmer yet; `edit`: from the profile. */
type Mode = 'new' | 'account' | 'edit';

interface Farmer {
  name: string;
  look: Look;
}

const creator = {
  mode: null as Mode | null,
  look: { ...LOOK0 } as Look,
  tab: 'head' as View,
  /** this device can draw the preview */
  seen: false,
  /** the farmer that was created for the game that begins next */
  pending: null as Farmer | null,
  /** continues once an account's farmer has been created */
  goOn: () => {},
  /** reports that this window no longer covers the farm */
  gone: () => {},
};

/** Returns the farmer of the signed-in account, if it has one. New games then use it without asking. */
export const accountFarmer = hook((): Farmer | null => null);
/** Returns the nickname of the signed-in account, or ''. */
export const accountNick = hook((): string => '');
/** Saves a new look to the signed-in account, if there is one. */
export const saveAccountLook = hook((_look: Look): void => {});

const TEXTS = {
  new: { title: 'Crie seu fazendeiro', done: 'Começar a jogar', back: 'Voltar' },
  account: { title: 'Crie seu fazendeiro', done: 'Pronto!', back: '' },
  edit: { title: 'Seu fazendeiro', done: 'Salvar', back: 'Cancelar' },
};

const overlay = document.createElement('div');
overlay.id = 'creator';
overlay.className = 'overlay';
overlay.hidden = true;
document.body.append(overlay);

const nameField = () => $<HTMLInputElement>('crName');

export function openCreator(mode: Mode): void {
  const ownLook = mode === 'edit' ? readLook(profile.look) : undefined;
  set(creator, { mode, look: { ...LOOK0, ...ownLook }, tab: 'head' });
  overlay.hidden = false;
  // as a layer it closes together with all other windows when another farm is loaded
  if (mode === 'edit') creator.gone = registerWindow({ close: () => closeCreator(false) });
  draw();
  const field = nameField();
  if (field) field.value = { new: '', account: accountNick(), edit: profile.name }[mode];
  const canvas = $<HTMLCanvasElement>('crCanvas');
  creator.seen = canvas !== null && openPreview(canvas);
  if (canvas) canvas.hidden = !creator.seen;
  showLook(creator.look);
  if (mode === 'edit') $('crOk')?.focus({ preventScroll: true });
  else if (!touch.on) field?.focus({ preventScroll: true });
}

/** Opens the creator for an account without a farmer. It can't be cancelled; `goOn` is called afterwards. */
export function openAccountCreator(goOn: () => void): void {
  creator.goOn = goOn;
  openCreator('account');
}

/** Closes the creator. `ok`: the player has confirmed the farmer. */
export function closeCreator(ok: boolean): void {
  const { mode, look } = creator;
  if (!mode || (mode === 'account' && !ok)) return;
  const name = nameField()?.value.trim().slice(0, NAME_MAX).trim() || 'Fazendeiro';
  overlay.hidden = true;
  creator.mode = null;
  creator.gone();
  closePreview();
  if (!ok) return;
  if (mode === 'account') {
    saveAccountLook(look);
    const { goOn } = creator;
    creator.goOn = () => {};
    goOn();
  } else if (mode === 'new') {
    creator.pending = { name, look };
    rememberWish('nova');
    startGame(true);
  } else {
    profile.look = { ...look, body: readLook(profile.look)?.body ?? LOOK0.body };
    applyLook();
    saveGame();
    saveAccountLook(profile.look);
  }
}

// --- the farmer of a new game ---

createCharacterFirst.answer(() => {
  creator.pending ??= accountFarmer();
  if (creator.pending) return false;
  openCreator('new');
  return true;
});

gameStarted.wrap((inner) => (fresh) => {
  const newFarmer = creator.pending;
  creator.pending = null;
  if (fresh && newFarmer) {
    set(profile, { name: newFarmer.name, look: { ...newFarmer.look } });
    applyLook();
  }
  inner(fresh);
});

// --- choosing ---

/** Returns a click handler that changes the look and draws it again. */
const changeLook = (make: (look: Look) => void) => () => {
  make(creator.look);
  draw();
  showLook(creator.look);
};

const chooseTab = (tab: View) => () => {
  creator.tab = tab;
  showTab(tab);
  draw();
};

function drawRow(row: ChoiceRow) {
  const { look, mode } = creator;
  if ('body' in row) {
    if (mode === 'edit') return nothing;
    return drawChoices(
      row.label,
      'bodies',
      BODY_TYPES.map(
        ([id, name]) => html`
          <button class="tab ${look.body === id ? 'on' : ''}" aria-pressed=${look.body === id}
            @click=${changeLook((l) => setBody(l, id))}>${name}</button>
        `,
      ),
    );
  }
  if ('style' in row) {
    const { types, icon } = LOOK_TILES[row.style];
    return drawChoices(
      row.label,
      'tiles',
      types.map(([id, name]) => {
        const on = look[row.style] === id;
        return html`
          <button class="tile ${on ? 'on' : ''}" title=${name} aria-label=${name} aria-pressed=${on}
            @click=${changeLook((l) => Object.assign(l, { [row.style]: id }))}>${ico(icon + id)}</button>
        `;
      }),
    );
  }
  if (row.shown && !row.shown(look)) return nothing;
  return drawChoices(
    row.label,
    'swatches',
    LOOK_OPTS[row.colour].map(([name, colour]) => {
      const on = look[row.colour] === colour;
      return html`
        <button class="swatch ${on ? 'on' : ''}" title=${name} aria-label=${name} aria-pressed=${on}
          style="--colour:${cssColour(colour)}"
          @click=${changeLook((l) => Object.assign(l, { [row.colour]: colour }))}></button>
      `;
    }),
  );
}

const drawChoices = (label: string, cls: string, choices: unknown) => html`
  <fieldset class="cr-row">
    <legend>${label}</legend>
    <div class=${cls}>${choices}</div>
  </fieldset>
`;

function draw() {
  const { mode, tab } = creator;
  if (!mode) return;
  const { title, done, back } = TEXTS[mode];
  render(
    html`
      <section class="panel" role="dialog" aria-modal="true" aria-labelledby="crTitle">
        <header><h2 id="crTitle">${title}</h2></header>
        <div class="cr-body">
          <div class="cr-left">
            <canvas
              id="crCanvas"
              aria-label="Prévia do fazendeiro (arraste para girar)"
              @pointerdown=${startTurning}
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
            <button id="crRandom" class="btn plain" @click=${changeLook((l) => shuffleLook(l, mode !== 'edit'))}>
              🎲 Aleatório
            </button>
          </div>
          <div class="cr-right">
            <div class="cr-tabs" role="tablist">
              ${(Object.keys(TABS) as View[]).map(
                (id) => html`
                  <button class="tab ${id === tab ? 'on' : ''}" role="tab" aria-selected=${id === tab}
                    @click=${chooseTab(id)}>${TABS[id].name}</button>
                `,
              )}
            </div>
            ${keyed(tab, html`<div class="cr-rows">${TABS[tab].rows.map(drawRow)}</div>`)}
          </div>
        </div>
        <footer>
          ${
            back
              ? html`<button id="crBack" class="btn plain" @click=${() => closeCreator(false)}>${back}</button>`
              : nothing
          }
          <button id="crOk" class="btn" @click=${() => closeCreator(true)}>${done}</button>
        </footer>
      </section>
    `,
    overlay,
  );
}

/** While the creator is open, no other listener gets the keys. Typing in the name field still works. */
listenKeys('creator', (e) => {
  if (!creator.mode) return false;
  if (e.key === 'Escape' && !e.repeat) closeCreator(false);
  else if (e.key === 'Enter' && !e.repeat && e.target === nameField()) {
    if (touch.on)
      nameField()?.blur(); // Enter only closes the phone's on-screen keyboard
    else closeCreator(true);
  }
  return true;
});

/** Opens the creator from the profile's panel. */
export const editLook = () => {
  if (game.state === 'panel' && !creator.mode) openCreator('edit');
};
