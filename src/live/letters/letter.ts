import './letter.css';
import { html, nothing, render } from 'lit-html';
import { GAME_BUILD } from '../../engine/core/build-number';
import { view } from '../../engine/core/page';
import { set } from '../../engine/core/set';
import { initAudio } from '../../engine/sound/audio';
import { sfx } from '../../engine/sound/sfx';
import { closePanels, toast } from '../../farm/page';
import { api, messageOf } from '../../online/account/api';
import { acct } from '../../online/account/state';
import { showMessage } from '../../online/account/switch';
import { IN_PC } from '../../online/addresses';
import { APP, sugPlataforma } from '../../online/app/shell';
import { listenKeys } from '../../shell/controls/keys';
import { HOME_PARTS, home, homeBack } from '../../shell/home/home';
import { sugAbre } from '../../shell/letter';
import { registerWindow } from '../../shell/panels';
import { type LetterKind, MAX_TEXT_LENGTH, MAX_TITLE_LENGTH, readDraft, saveDraft } from './draft';
import { BadPhoto, sugEscolheFoto } from './photo';

/** Texts of the form for each kind of letter. */
const SUG_TX = {
  sugestao: {
    tab: '💡 Sugestão',
    title: 'Título',
    titleHint: 'Ex.: Cavalo para andar mais rápido',
    text: 'Sua sugestão',
    textHint: 'Conte a sua ideia: o que você queria ter no jogo, o que podia melhorar...',
    noTitle: 'Escreva um título para a sua ideia.',
    noText: 'Conte a sua sugestão no espaço de baixo.',
    thanks: 'Obrigado pela ideia!',
    after:
      'Sua sugestão chegou para a gente. Cada ideia é lida com carinho e as melhores viram novidade no jogo.',
    afterAlone: '',
  },
  suporte: {
    tab: '🆘 Preciso de ajuda',
    title: 'Qual é o problema?',
    titleHint: 'Ex.: Minha fazenda sumiu',
    text: 'Conte o que aconteceu',
    textHint:
      'O que você estava fazendo, o que apareceu na tela... Quanto mais detalhe, mais rápido a gente ajuda.',
    noTitle: 'Escreva em poucas palavras qual é o problema.',
    noText: 'Conte o que aconteceu no espaço de baixo.',
    thanks: 'Recebemos seu pedido!',
    after: 'A equipe vai ver e responder por uma mensagem aqui no jogo, na sua conta.',
    afterAlone: 'A equipe vai ler o que você contou. Sem conta, não dá para te responder.',
  },
} as const;

const SUG = {
  kind: 'sugestao' as LetterKind,
  title: '',
  text: '',
  /** data URL of a JPEG; kept when the window closes, but not after a reload */
  photo: '',
  /** a photo is being shrunk, which takes seconds on a phone; the letter can't be sent meanwhile */
  reading: false,
  wrong: '',
  sending: false,
  sent: false,
};

/** True if the device can open a file picker. The phone app can't. */
const canPickPhotos = IN_PC || !APP;

const root = document.createElement('div');
root.id = 'sgJan';
root.className = 'overlay';
root.hidden = true;
root.addEventListener('click', (e) => e.target === root && sugFecha());
document.body.append(root);

let layerClosed: (() => void) | null = null;

function sugFecha() {
  if (!layerClosed) return;
  root.hidden = true;
  layerClosed();
  layerClosed = null;
  // a phone's keyboard would stay open for the hidden field
  if (document.activeElement instanceof HTMLElement) document.activeElement.blur();
}

sugAbre.answer(() => {
  if (layerClosed) return;
  initAudio();
  Object.assign(SUG, readDraft(), { wrong: '', sent: false });
  layerClosed = registerWindow({ close: sugFecha });
  root.hidden = false;
  draw();
  focusTitle();
});

homeBack.wrap((inner) => () => {
  if (!layerClosed) return inner();
  closePanels();
  return true;
});

// while the window is open, keys don't control the game
listenKeys('settings', (e) => {
  if (!layerClosed) return false;
  if (e.key === 'Escape' && !e.repeat) sugFecha();
  return !e.key.startsWith('Arrow'); // arrow keys move between the buttons
});

const findField = (id: string) => root.querySelector<HTMLInputElement>(`#${id}`);
/** Focuses the title. Not on touch screens, where that would open the keyboard. */
const focusTitle = () => !view.coarse && findField('sgTitle')?.focus();
const length = (text: string) => [...text].length;

function changeLetter(change: Partial<typeof SUG>) {
  Object.assign(SUG, change, { wrong: '' });
  saveDraft(SUG);
  draw();
}

async function pick({ target }: Event) {
  const input = target as HTMLInputElement;
  const [file] = input.files ?? [];
  input.value = '';
  if (!file) return;
  SUG.reading = true;
  draw();
  try {
    set(SUG, { photo: await sugEscolheFoto(file), wrong: '' });
  } catch (error) {
    if (!(error instanceof BadPhoto)) throw error;
    if (file.type.startsWith('image/')) SUG.photo = '';
    SUG.wrong = error.message;
  } finally {
    SUG.reading = false;
    draw();
  }
}

async function sugEnvia(e: Event) {
  e.preventDefault();
  if (SUG.sending || SUG.reading) return;
  const { kind, photo, title, text } = SUG;
  const titulo = SUG.title.replace(/\s+/g, ' ').trim();
  const texto = SUG.text.trim();
  const short = length(titulo) < 3 ? 'sgTitle' : length(texto) < 5 ? 'sgText' : '';
  if (short) {
    SUG.wrong = SUG_TX[kind][short === 'sgTitle' ? 'noTitle' : 'noText'];
    draw();
    findField(short)?.focus();
    return;
  }
  set(SUG, { sending: true, wrong: '' });
  draw();
  const reply = await api(
    'POST',
    '/sugestao',
    {
      tipo: kind,
      titulo,
      texto,
      ...(photo && { foto: photo }),
      plataforma: sugPlataforma(),
      build: GAME_BUILD,
    },
    { timeout: 30_000 },
  );
  SUG.sending = false;
  if (reply.ok) {
    sfx.coin();
    // the player may already be writing the next letter
    if (SUG.title === title && SUG.text === text) {
      saveDraft();
      set(SUG, { sent: true, photo: '' });
    } else toast(SUG_TX[kind].thanks);
  } else if (reply.status)
    SUG.wrong = messageOf(reply, 'Não deu para mandar agora. Tente de novo.');
  else SUG.wrong = 'Sem internet agora. Seu texto ficou guardado: tente de novo daqui a pouco.';
  if (SUG.wrong && !layerClosed) showMessage(SUG.wrong); // the window is closed, so the player wouldn't see the error there
  draw();
}

const counter = (text: string, most: number) => html`
  <small class=${length(text) >= most ? 'full' : ''}>${length(text)} / ${most}</small>
`;

/** Limits a field to `most` characters. The attribute `maxlength` would count an emoji as two. */
const createInputHandler = (name: 'title' | 'text', most: number) => (e: Event) => {
  const input = e.target as HTMLInputElement;
  if (length(input.value) > most) input.value = [...input.value].slice(0, most).join('');
  changeLetter({ [name]: input.value });
};

function focusText(e: KeyboardEvent) {
  if (e.key !== 'Enter') return;
  e.preventDefault();
  findField('sgText')?.focus();
}

const photoRow = () => html`
  <label class="btn plain sg-photo">
    ${
      SUG.reading
        ? 'Preparando a foto…'
        : SUG.photo
          ? html`<img src=${SUG.photo} alt="" />Foto anexada <small>trocar</small>`
          : html`📎 Anexar foto <small>(opcional)</small>`
    }
    <input type="file" accept="image/*" ?disabled=${SUG.reading} @change=${pick} />
  </label>
  ${
    SUG.photo
      ? html`<button type="button" class="btn plain" @click=${() => {
          SUG.photo = '';
          draw();
        }}>tirar</button>`
      : nothing
  }
`;

function form() {
  const say = SUG_TX[SUG.kind];
  return html`
    <form @submit=${sugEnvia}>
      <div class="sg-kinds" role="group" aria-label="O que você quer mandar">
        ${(['sugestao', 'suporte'] as const).map(
          (kind) => html`
            <button type="button" class="btn ${kind === SUG.kind ? 'sun' : 'plain'}" aria-pressed=${kind === SUG.kind}
              @click=${() => {
                changeLetter({ kind });
                focusTitle();
              }}>${SUG_TX[kind].tab}</button>
          `,
        )}
      </div>
      <label for="sgTitle">${say.title} ${counter(SUG.title, MAX_TITLE_LENGTH)}</label>
      <input id="sgTitle" class="field" placeholder=${say.titleHint} .value=${SUG.title} autocomplete="off"
        @input=${createInputHandler('title', MAX_TITLE_LENGTH)} @keydown=${focusText} />
      <label for="sgText">${say.text} ${counter(SUG.text, MAX_TEXT_LENGTH)}</label>
      <textarea id="sgText" class="field" rows="5" placeholder=${say.textHint} .value=${SUG.text}
        @input=${createInputHandler('text', MAX_TEXT_LENGTH)}></textarea>
      ${
        SUG.kind === 'suporte' && !acct.user
          ? html`<p class="sg-note">
              Você está sem conta: a gente lê, mas não consegue te responder. Para receber a
              resposta, entre numa conta.
            </p>`
          : nothing
      }
      ${SUG.wrong ? html`<p class="sg-wrong" role="alert">${SUG.wrong}</p>` : nothing}
      <footer>
        ${canPickPhotos ? photoRow() : nothing}
        <button class="btn go" ?disabled=${SUG.sending || SUG.reading}>${SUG.sending ? 'Enviando…' : 'Enviar ✓'}</button>
      </footer>
    </form>
  `;
}

function thanks() {
  const { thanks, after, afterAlone } = SUG_TX[SUG.kind];
  return html`
    <div class="sg-thanks">
      <span>💚</span>
      <h3>${thanks}</h3>
      <p>${(!acct.user && afterAlone) || after}</p>
      <button class="btn go" @click=${sugFecha}>Voltar ao jogo</button>
    </div>
  `;
}

const draw = () =>
  render(
    html`
      <section class="panel" role="dialog" aria-modal="true" aria-label="Suporte e sugestões">
        <header>
          <h2>💬 Suporte e sugestões <small>A gente lê todas!</small></h2>
          <button class="cross" aria-label="Fechar" @click=${sugFecha}>✕</button>
        </header>
        <div class="panel-body">${SUG.sent ? thanks() : form()}</div>
      </section>
    `,
    root,
  );

// button on the start screen, below the small buttons in the corner
HOME_PARTS.over.push(() =>
  !['modes', 'offline'].includes(home.view)
    ? nothing
    : html`
        <button id="sgBtn" class="btn sun" @click=${() => sugAbre()}>
          <i aria-hidden="true">💬</i><b>Suporte e sugestões</b><small>Ideia, dúvida ou problema</small>
        </button>
      `,
);
