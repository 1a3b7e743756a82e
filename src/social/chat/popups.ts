import { html, nothing } from 'lit-html';
import * as v from 'valibot';
import { GAME_BUILD } from '../../engine/core/build-number';
import { integer, listSkippingInvalid, text } from '../../engine/core/schemas';
import { toast } from '../../farm/page';
import { api, errorMessageOf, readReply } from '../../online/account/api';
import { sugPlataforma } from '../../online/app/shell';
import { reconnectVoice, voiceDrop } from '../../online/voice/links';
import { createPressConfirmation } from '../../shell/press-confirmation';
import { adaptTextToControls } from '../../shell/words';
import { mwImg } from '../people/faces';
import {
  friendButtonLabel,
  isFriendshipChanging,
  mwAmizade,
  mwAtualiza,
} from '../people/friendship';
import { MW_CASA_NOME, mwNovidades } from '../people/news';
import { canVisit, visitaAbrir } from '../visit/hooks';
import { MAX_REPORT_LENGTH, type Person, type REPORT_REASONS } from '../wire';
import {
  CHAT,
  chCarrega,
  chDesenha,
  type Message,
  openConversation,
  selectPartner,
} from './channel';

// Popups over the chat: the card of a message's author, the form to report them, and the list of blocked players.

/** Labels of the reasons for reporting a player. */
const CH_MOTIVOS: Record<(typeof REPORT_REASONS)[number], string> = {
  ofensa: 'Palavrão ou ofensa',
  propaganda: 'Propaganda',
  senha: 'Pediu senha',
  outro: 'Outro motivo',
};

const blockedSchema = v.object({ id: integer(1), nick: text(40), look: v.optional(v.unknown()) });
const blockedListSchema = v.object({ gente: listSkippingInvalid(blockedSchema) });

type Popup =
  | { kind: 'card' | 'report'; message: Message; author: Person; reason: string; text: string }
  | {
      kind: 'blocked';
      blockedPlayers: v.InferOutput<typeof blockedSchema>[] | null;
      errorText: string;
    };
let shownPopup: Popup | null = null;
const blockPlayerConfirmation = createPressConfirmation();
/** True while a request to the server is running. */
let isRequestRunning = false;

/** Identifies the open popup: the id of the message whose author is shown, true for the blocked players, or null. */
export const shownPopupKey = () =>
  shownPopup ? (shownPopup.kind === 'blocked' ? true : shownPopup.message.id) : null;
/** Closes the open popup, without drawing the chat again. */
export function chPopFecha(): void {
  shownPopup = null;
  CHAT.isAuthorCardOpen = false;
  isRequestRunning = false;
}
const closePopup = () => {
  chPopFecha();
  chDesenha();
};

/** Sends a request to the server, and shows an error if it fails. */
async function sendRequest(
  method: 'POST' | 'DELETE',
  path: string,
  body?: unknown,
  fallbackError = 'Não deu certo. Tente de novo.',
) {
  isRequestRunning = true;
  chDesenha();
  const reply = await api(method, path, body);
  isRequestRunning = false;
  if (!reply.ok) toast(errorMessageOf(reply, fallbackError));
  chDesenha();
  return reply;
}

/** Opens the card of a message's author. */
export function chCartao(id: number): void {
  const tabContent = CHAT.tabContents[CHAT.tab];
  const message = tabContent?.msgs.find((candidate) => candidate.id === id);
  const author = message && tabContent?.gente[message.de];
  if (!message || !author || message.de === tabContent.eu.id) return;
  shownPopup = { kind: 'card', message, author, reason: '', text: '' };
  CHAT.isAuthorCardOpen = true;
  chDesenha();
  void chCarrega(true);
}

mwAtualiza.after((_result, id, changes) => {
  const { mundo, amigos } = CHAT.tabContents;
  const shownAuthor = shownPopup && shownPopup.kind !== 'blocked' ? shownPopup.author : undefined;
  for (const person of [mundo?.gente[id], amigos?.gente[id], shownAuthor]) {
    if (person?.id === id) Object.assign(person, changes);
  }
  if (changes.amigo === 'sim') CHAT.conversations = null; // a new friend belongs in the list of conversations
  chDesenha();
});

/** Drops the loaded messages of the tabs that aren't shown, so that opening those tabs loads them again. */
function dropMessages() {
  for (const tab of ['mundo', 'amigos'] as const)
    if (tab !== CHAT.tab) CHAT.tabContents[tab] = undefined;
  CHAT.conversations = null;
}

async function blockPlayer(person: Person) {
  if (!blockPlayerConfirmation.press(shownPopup, chDesenha)) return;
  const popupBefore = shownPopup;
  const { ok } = await sendRequest('POST', `/chat/bloquear/${person.id}`);
  if (!ok) return;
  voiceDrop(person.id); // ends a running voice call: the server only prevents new ones
  if (shownPopup === popupBefore) chPopFecha();
  toast(`Você bloqueou ${person.nick}. Você não vê mais as mensagens dessa pessoa.`);
  dropMessages();
  if (CHAT.partner?.id === person.id) selectPartner(null);
  chDesenha();
  void chCarrega(true);
}

async function befriendPlayer(person: Person) {
  await mwAmizade(person, 'Agora vocês são amigos!');
  void chCarrega(true); // a response that is on its way may not show the friendship yet
  void mwNovidades(true);
}

function authorCard({ message, author: savedAuthor }: { message: Message; author: Person }) {
  const author = CHAT.tabContents[CHAT.tab]?.gente[message.de] ?? savedAuthor;
  const { nick, look, lvl: level, casa: houseLevel, amigo: friendState } = author;
  const areFriends = friendState === 'sim';
  return html`
    <div class="ch-who">
      ${mwImg(nick, look)}
      <span>
        <b id="chPopTitle">${nick}</b>
        <small>${[level && `Nível ${level}`, MW_CASA_NOME[houseLevel]].filter(Boolean).join(' · ')}</small>
      </span>
      ${areFriends ? html`<em>Amigos</em>` : nothing}
    </div>
    ${houseLevel && canVisit() ? html`<button class="btn" @click=${() => visitaAbrir(author.id, author.nick)}>Visitar</button>` : nothing}
    ${
      areFriends
        ? CHAT.partner
          ? nothing
          : html`<button class="btn sun" @click=${() => openConversation(author)}>Mandar mensagem</button>`
        : html`
            <button class="btn sun" ?disabled=${isFriendshipChanging(author) || friendState === 'pedi'} @click=${() => befriendPlayer(author)}>
              ${friendButtonLabel(author)}
            </button>
            <p class="ch-note">Para mandar mensagem só para ${nick}, vocês precisam ser amigos.</p>
          `
    }
    <footer>
      <button class="btn plain" @click=${openReport}>🚩 Denunciar</button>
      <button class="btn plain" ?disabled=${isRequestRunning} @click=${() => blockPlayer(author)}>
        ${blockPlayerConfirmation.isPending(shownPopup) ? adaptTextToControls('Certeza? Toque de novo') : '🚫 Bloquear'}
      </button>
    </footer>
  `;
}

// --- reports ---

function openReport() {
  if (shownPopup && shownPopup.kind === 'card')
    shownPopup = { ...shownPopup, kind: 'report', reason: '' };
  chDesenha();
}

async function sendReport(report: Popup & { kind: 'card' | 'report' }) {
  const { ok } = await sendRequest(
    'POST',
    '/chat/denuncia',
    {
      msg: report.message.id,
      motivo: report.reason,
      texto: report.text.trim(),
      plataforma: sugPlataforma(),
      build: GAME_BUILD,
    },
    'Não deu para enviar. Tente de novo.',
  );
  if (!ok) return;
  if (shownPopup === report) closePopup();
  toast('Denúncia enviada. Obrigado! A equipe vai ver.');
}

const reportForm = (report: Popup & { kind: 'card' | 'report' }) => html`
  <div class="ch-who">${mwImg(report.author.nick, report.author.look)}<b id="chPopTitle">Denunciar ${report.author.nick}</b></div>
  <div class="ch-why">
    ${Object.entries(CH_MOTIVOS).map(
      ([key, label]) => html`
        <button class=${key === report.reason ? 'on' : ''} aria-pressed=${key === report.reason}
          @click=${() => {
            report.reason = key;
            chDesenha();
          }}>${label}</button>
      `,
    )}
  </div>
  <textarea class="field" maxlength=${MAX_REPORT_LENGTH} rows="2" aria-label="O que aconteceu"
    placeholder="Conte o que aconteceu (se quiser)" .value=${report.text}
    @input=${(e: Event) => {
      report.text = (e.target as HTMLTextAreaElement).value;
    }}></textarea>
  <p class="ch-note">Um print das últimas mensagens vai junto para a equipe ver.</p>
  <footer>
    <button class="btn plain" @click=${closePopup}>Cancelar</button>
    <button class="btn berry" ?disabled=${!report.reason || isRequestRunning} @click=${() => sendReport(report)}>
      ${isRequestRunning ? 'Enviando…' : '🚩 Enviar denúncia'}
    </button>
  </footer>
`;

// --- blocked players ---

/** Opens the list of blocked players. */
export async function chBloqueados(): Promise<void> {
  const popup: Popup = { kind: 'blocked', blockedPlayers: null, errorText: '' };
  shownPopup = popup;
  chDesenha();
  const reply = await api('GET', '/chat/bloqueados');
  const response = readReply(reply, blockedListSchema);
  if (response) popup.blockedPlayers = response.gente;
  else popup.errorText = errorMessageOf(reply, 'Não deu para carregar.');
  chDesenha();
}

async function unblockPlayer(players: v.InferOutput<typeof blockedSchema>[], id: number) {
  const { ok } = await sendRequest('DELETE', `/chat/bloquear/${id}`);
  if (!ok) return;
  reconnectVoice(id);
  players.splice(
    players.findIndex((player) => player.id === id),
    1,
  );
  dropMessages();
  chDesenha();
  void chCarrega(true);
}

function renderBlockedPlayers({ blockedPlayers: players, errorText }: Popup & { kind: 'blocked' }) {
  const emptyText = adaptTextToControls(
    'Você não bloqueou ninguém. Para bloquear, toque numa mensagem da pessoa.',
  );
  return html`
    <h3 id="chPopTitle">Pessoas bloqueadas</h3>
    ${
      players?.length
        ? html`<ul>
            ${players.map(
              ({ id, nick, look }) => html`
                <li>
                  ${mwImg(nick, look)}<b>${nick}</b>
                  <button class="btn plain" ?disabled=${isRequestRunning} @click=${() => unblockPlayer(players, id)}>Desbloquear</button>
                </li>
              `,
            )}
          </ul>`
        : html`<p class="ch-note">${players ? emptyText : errorText || 'Carregando…'}</p>`
    }
  `;
}

/** Draws the open popup, with a shade behind it that covers only the chat. */
export function chPop() {
  if (!shownPopup) return nothing;
  const handleShadeClick = (e: Event) => {
    if (e.target === e.currentTarget) closePopup();
  };
  return html`
    <div class="ch-shade" @click=${handleShadeClick}>
      <section class="ch-pop" role="dialog" aria-labelledby="chPopTitle">
        <button class="cross" aria-label="Fechar" @click=${closePopup}>✕</button>
        ${shownPopup.kind === 'blocked' ? renderBlockedPlayers(shownPopup) : shownPopup.kind === 'report' ? reportForm(shownPopup) : authorCard(shownPopup)}
      </section>
    </div>
  `;
}
