import './letter.css';
import { html, nothing, render } from 'lit-html';
import { GAME_BUILD } from '../../engine/core/build-number';
import { view } from '../../engine/core/page';
import { setFields } from '../../engine/core/set';
import { initAudio } from '../../engine/sound/audio';
import { sfx } from '../../engine/sound/sfx';
import { toast } from '../../farm/page';
import { api, errorMessageOf } from '../../online/account/api';
import { acct } from '../../online/account/state';
import { showMessage } from '../../online/account/switch-farm';
import { IN_PC } from '../../online/addresses';
import { APP, sugPlataforma } from '../../online/app/shell';
import { EXTRA_HOME_CONTENT, home } from '../../shell/home/home';
import { sugAbre } from '../../shell/letter';
import { registerWindow } from '../../shell/panels';
import { type LetterKind, MAX_TEXT_LENGTH, MAX_TITLE_LENGTH, readDraft, saveDraft } from './draft';
import { BadPhotoError, sugEscolheFoto } from './photo';

/** Texts of the form for each kind of letter. `noTitle` and `noText` are shown if the player left that field empty. */
const SUG_TX = {
  sugestao: {
    tabText: '💡 Sugestão',
    titleLabel: 'Título',
    titleHint: 'Ex.: Cavalo para andar mais rápido',
    textLabel: 'Sua sugestão',
    textHint: 'Conte a sua ideia: o que você queria ter no jogo, o que podia melhorar...',
    noTitle: 'Escreva um título para a sua ideia.',
    noText: 'Conte a sua sugestão no espaço de baixo.',
    thanksText: 'Obrigado pela ideia!',
    nextSteps:
      'Sua sugestão chegou para a gente. Cada ideia é lida com carinho e as melhores viram novidade no jogo.',
    nextStepsWithoutAccount: '',
  },
  suporte: {
    tabText: '🆘 Preciso de ajuda',
    titleLabel: 'Qual é o problema?',
    titleHint: 'Ex.: Minha fazenda sumiu',
    textLabel: 'Conte o que aconteceu',
    textHint:
      'O que você estava fazendo, o que apareceu na tela... Quanto mais detalhe, mais rápido a gente ajuda.',
    noTitle: 'Escreva em poucas palavras qual é o problema.',
    noText: 'Conte o que aconteceu no espaço de baixo.',
    thanksText: 'Recebemos seu pedido!',
    nextSteps: 'A equipe vai ver e responder por uma mensagem aqui no jogo, na sua conta.',
    nextStepsWithoutAccount:
      'A equipe vai ler o que você contou. Sem conta, não dá para te responder.',
  },
} as const;

/** State of the letter that the player is writing. */
const SUG = {
  kind: 'sugestao' as LetterKind,
  title: '',
  text: '',
  /** photo to send with the letter, as the data URL of a JPEG; kept when the window closes, but not after a reload */
  photo: '',
  /** a photo is being shrunk, which takes seconds on a phone; the letter can't be sent meanwhile */
  isReadingPhoto: false,
  errorText: '',
  isSending: false,
  isSent: false,
};

/** True if the device can open a file picker. The phone app can't. */
const canPickPhotos = IN_PC || !APP;

const letterWindow = document.createElement('div');
letterWindow.id = 'sgJan';
letterWindow.className = 'overlay';
letterWindow.hidden = true;
letterWindow.addEventListener('click', (e) => e.target === letterWindow && sugFecha());
document.body.append(letterWindow);

/** Returned by `registerWindow`, to be called when the letter's window closes. null while the window is closed. */
let unregisterWindow: (() => void) | null = null;

/** Closes the letter's window. */
function sugFecha() {
  if (!unregisterWindow) return;
  letterWindow.hidden = true;
  unregisterWindow();
  unregisterWindow = null;
}

sugAbre.answer(() => {
  if (unregisterWindow) return;
  initAudio();
  Object.assign(SUG, readDraft(), { errorText: '', isSent: false });
  unregisterWindow = registerWindow({ element: letterWindow, close: sugFecha });
  letterWindow.hidden = false;
  renderLetterWindow();
  focusTitle();
});

const findField = (id: string) => letterWindow.querySelector<HTMLInputElement>(`#${id}`);
/** Focuses the title. Not on touch screens, where that would open the keyboard. */
const focusTitle = () => !view.isPhoneOrTablet && findField('sgTitle')?.focus();
const countCharacters = (text: string) => [...text].length;

function changeLetter(change: Partial<typeof SUG>) {
  Object.assign(SUG, change, { errorText: '' });
  saveDraft(SUG);
  renderLetterWindow();
}

async function choosePhoto({ target }: Event) {
  const input = target as HTMLInputElement;
  const [file] = input.files ?? [];
  input.value = '';
  if (!file) return;
  SUG.isReadingPhoto = true;
  renderLetterWindow();
  try {
    setFields(SUG, { photo: await sugEscolheFoto(file), errorText: '' });
  } catch (error) {
    if (!(error instanceof BadPhotoError)) throw error;
    if (file.type.startsWith('image/')) SUG.photo = '';
    SUG.errorText = error.message;
  } finally {
    SUG.isReadingPhoto = false;
    renderLetterWindow();
  }
}

/** Sends the letter if its title and text are long enough. */
async function sugEnvia(e: Event) {
  e.preventDefault();
  if (SUG.isSending || SUG.isReadingPhoto) return;
  const { kind, photo, title, text } = SUG;
  const trimmedTitle = SUG.title.replace(/\s+/g, ' ').trim();
  const trimmedText = SUG.text.trim();
  const tooShortFieldId =
    countCharacters(trimmedTitle) < 3
      ? 'sgTitle'
      : countCharacters(trimmedText) < 5
        ? 'sgText'
        : '';
  if (tooShortFieldId) {
    SUG.errorText = SUG_TX[kind][tooShortFieldId === 'sgTitle' ? 'noTitle' : 'noText'];
    renderLetterWindow();
    findField(tooShortFieldId)?.focus();
    return;
  }
  setFields(SUG, { isSending: true, errorText: '' });
  renderLetterWindow();
  const reply = await api(
    'POST',
    '/sugestao',
    {
      tipo: kind,
      titulo: trimmedTitle,
      texto: trimmedText,
      ...(photo && { foto: photo }),
      plataforma: sugPlataforma(),
      build: GAME_BUILD,
    },
    { timeout: 30_000 },
  );
  SUG.isSending = false;
  if (reply.ok) {
    sfx.coin();
    // the player may have begun another letter while this one was being sent: its draft must stay
    if (SUG.title === title && SUG.text === text) {
      saveDraft(); // deletes the draft
      setFields(SUG, { isSent: true, photo: '' });
    } else toast(SUG_TX[kind].thanksText);
  } else if (reply.status)
    SUG.errorText = errorMessageOf(reply, 'Não deu para mandar agora. Tente de novo.');
  else SUG.errorText = 'Sem internet agora. Seu texto ficou guardado: tente de novo daqui a pouco.';
  if (SUG.errorText && !unregisterWindow) showMessage(SUG.errorText); // the player has closed the letter's window
  renderLetterWindow();
}

const renderCounter = (text: string, maxLength: number) => html`
  <small class=${countCharacters(text) >= maxLength ? 'full' : ''}>${countCharacters(text)} / ${maxLength}</small>
`;

/**
 * Returns an input handler that limits a field to `maxLength` characters. The HTML attribute `maxlength` would count an
 * emoji as two.
 */
const createInputHandler = (field: 'title' | 'text', maxLength: number) => (e: Event) => {
  const input = e.target as HTMLInputElement;
  if (countCharacters(input.value) > maxLength)
    input.value = [...input.value].slice(0, maxLength).join('');
  changeLetter({ [field]: input.value });
};

function focusTextOnEnter(e: KeyboardEvent) {
  if (e.key !== 'Enter') return;
  e.preventDefault();
  findField('sgText')?.focus();
}

const renderPhotoRow = () => html`
  <label class="btn plain sg-photo">
    ${
      SUG.isReadingPhoto
        ? 'Preparando a foto…'
        : SUG.photo
          ? html`<img src=${SUG.photo} alt="" />Foto anexada <small>trocar</small>`
          : html`📎 Anexar foto <small>(opcional)</small>`
    }
    <input type="file" accept="image/*" ?disabled=${SUG.isReadingPhoto} @change=${choosePhoto} />
  </label>
  ${
    SUG.photo
      ? html`<button type="button" class="btn plain" @click=${() => {
          SUG.photo = '';
          renderLetterWindow();
        }}>tirar</button>`
      : nothing
  }
`;

function renderForm() {
  const texts = SUG_TX[SUG.kind];
  return html`
    <form @submit=${sugEnvia}>
      <div class="sg-kinds" role="group" aria-label="O que você quer mandar">
        ${(['sugestao', 'suporte'] as const).map(
          (kind) => html`
            <button type="button" class="btn ${kind === SUG.kind ? 'sun' : 'plain'}" aria-pressed=${kind === SUG.kind}
              @click=${() => {
                changeLetter({ kind });
                focusTitle();
              }}>${SUG_TX[kind].tabText}</button>
          `,
        )}
      </div>
      <label for="sgTitle">${texts.titleLabel} ${renderCounter(SUG.title, MAX_TITLE_LENGTH)}</label>
      <input id="sgTitle" class="field" placeholder=${texts.titleHint} .value=${SUG.title} autocomplete="off"
        @input=${createInputHandler('title', MAX_TITLE_LENGTH)} @keydown=${focusTextOnEnter} />
      <label for="sgText">${texts.textLabel} ${renderCounter(SUG.text, MAX_TEXT_LENGTH)}</label>
      <textarea id="sgText" class="field" rows="5" placeholder=${texts.textHint} .value=${SUG.text}
        @input=${createInputHandler('text', MAX_TEXT_LENGTH)}></textarea>
      ${
        SUG.kind === 'suporte' && !acct.user
          ? html`<p class="sg-note">
              Você está sem conta: a gente lê, mas não consegue te responder. Para receber a
              resposta, entre numa conta.
            </p>`
          : nothing
      }
      ${SUG.errorText ? html`<p class="sg-wrong" role="alert">${SUG.errorText}</p>` : nothing}
      <footer>
        ${canPickPhotos ? renderPhotoRow() : nothing}
        <button class="btn go" ?disabled=${SUG.isSending || SUG.isReadingPhoto}>${SUG.isSending ? 'Enviando…' : 'Enviar ✓'}</button>
      </footer>
    </form>
  `;
}

function renderThanks() {
  const { thanksText, nextSteps, nextStepsWithoutAccount } = SUG_TX[SUG.kind];
  return html`
    <div class="sg-thanks">
      <span>💚</span>
      <h3>${thanksText}</h3>
      <p>${(!acct.user && nextStepsWithoutAccount) || nextSteps}</p>
      <button class="btn go" @click=${sugFecha}>Voltar ao jogo</button>
    </div>
  `;
}

const renderLetterWindow = () =>
  render(
    html`
      <section class="panel" role="dialog" aria-modal="true" aria-label="Suporte e sugestões">
        <header>
          <h2>💬 Suporte e sugestões <small>A gente lê todas!</small></h2>
          <button class="cross" aria-label="Fechar" @click=${sugFecha}>✕</button>
        </header>
        <div class="panel-body">${SUG.isSent ? renderThanks() : renderForm()}</div>
      </section>
    `,
    letterWindow,
  );

// the start screen's button that opens the letter's window, below the small buttons in the corner
EXTRA_HOME_CONTENT.over.push(() =>
  !['modes', 'offline'].includes(home.view)
    ? nothing
    : html`
        <button id="sgBtn" class="btn sun" @click=${() => sugAbre()}>
          <i aria-hidden="true">💬</i><b>Suporte e sugestões</b><small>Ideia, dúvida ou problema</small>
        </button>
      `,
);
