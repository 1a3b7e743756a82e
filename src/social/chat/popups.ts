import { html, nothing } from 'lit-html';
import * as v from 'valibot';
import { GAME_BUILD } from '../../engine/core/build-number';
import { integer, lenientList, text } from '../../engine/core/outside';
import { toast } from '../../farm/page';
import { api, messageOf, readReply } from '../../online/account/api';
import { sugPlataforma } from '../../online/app/shell';
import { reconnectVoice, voiceDrop } from '../../online/voice/links';
import { secondPress } from '../../shell/second-press';
import { textForControls } from '../../shell/words';
import { mwImg } from '../people/faces';
import { friendButtonLabel, hasRequestRunning, mwAmizade, mwAtualiza } from '../people/friendship';
import { MW_CASA_NOME, mwNovidades } from '../people/news';
import { canVisit, visitaAbrir } from '../visit/ask';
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

const CH_MOTIVOS: Record<(typeof REPORT_REASONS)[number], string> = {
  ofensa: 'Palavrão ou ofensa',
  propaganda: 'Propaganda',
  senha: 'Pediu senha',
  outro: 'Outro motivo',
};

const blockedSchema = v.object({ id: integer(1), nick: text(40), look: v.optional(v.unknown()) });
const blockedListSchema = v.object({ gente: lenientList(blockedSchema) });

type Popup =
  | { kind: 'card' | 'report'; m: Message; who: Person; reason: string; words: string }
  | { kind: 'blocked'; list: v.InferOutput<typeof blockedSchema>[] | null; wrong: string };
let pop: Popup | null = null;
const blockButton = secondPress();
/** A request is running. */
let busy = false;

/** What is open: the id of the message whose author is shown, true for the list of blocked players, or null. */
export const openPopupKey = () => (pop ? (pop.kind === 'blocked' ? true : pop.m.id) : null);
export function chPopFecha(): void {
  pop = null;
  CHAT.ficha = false;
  busy = false;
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
  otherwise = 'Não deu certo. Tente de novo.',
) {
  busy = true;
  chDesenha();
  const reply = await api(method, path, body);
  busy = false;
  if (!reply.ok) toast(messageOf(reply, otherwise));
  chDesenha();
  return reply;
}

/** Opens the card of a message's author. */
export function chCartao(id: number): void {
  const channel = CHAT.d[CHAT.aba];
  const m = channel?.msgs.find((one) => one.id === id);
  const who = m && channel?.gente[m.de];
  if (!m || !who || m.de === channel.eu.id) return;
  pop = { kind: 'card', m, who, reason: '', words: '' };
  CHAT.ficha = true;
  chDesenha();
  void chCarrega(true);
}

mwAtualiza.after((_done, id, news) => {
  const { mundo, amigos } = CHAT.d;
  const shown = pop && pop.kind !== 'blocked' ? pop.who : undefined;
  for (const p of [mundo?.gente[id], amigos?.gente[id], shown]) {
    if (p?.id === id) Object.assign(p, news);
  }
  if (news.amigo === 'sim') CHAT.conv = null; // a new friend belongs in the list of conversations
  chDesenha();
});

/** Drops the loaded messages of the other tabs, so that they are loaded again. */
function dropMessages() {
  for (const aba of ['mundo', 'amigos'] as const) if (aba !== CHAT.aba) CHAT.d[aba] = undefined;
  CHAT.conv = null;
}

async function block(who: Person) {
  if (!blockButton.press(chDesenha, pop)) return;
  const asked = pop;
  const { ok } = await sendRequest('POST', `/chat/bloquear/${who.id}`);
  if (!ok) return;
  voiceDrop(who.id); // ends a running voice call: the server only prevents new ones
  if (pop === asked) chPopFecha();
  toast(`Você bloqueou ${who.nick}. Você não vê mais as mensagens dessa pessoa.`);
  dropMessages();
  if (CHAT.com?.id === who.id) selectPartner(null);
  chDesenha();
  void chCarrega(true);
}

async function befriend(who: Person) {
  await mwAmizade(who, 'Agora vocês são amigos!');
  void chCarrega(true); // a response that is on its way may be from before the request
  void mwNovidades(true);
}

function authorCard({ m, who: then }: { m: Message; who: Person }) {
  const who = CHAT.d[CHAT.aba]?.gente[m.de] ?? then;
  const { nick, look, lvl, casa, amigo } = who;
  const friends = amigo === 'sim';
  return html`
    <div class="ch-who">
      ${mwImg(nick, look)}
      <span>
        <b>${nick}</b>
        <small>${[lvl && `Nível ${lvl}`, MW_CASA_NOME[casa]].filter(Boolean).join(' · ')}</small>
      </span>
      ${friends ? html`<em>Amigos</em>` : nothing}
    </div>
    ${casa && canVisit() ? html`<button class="btn" @click=${() => visitaAbrir(who.id, who.nick)}>Visitar</button>` : nothing}
    ${
      friends
        ? CHAT.com
          ? nothing
          : html`<button class="btn sun" @click=${() => openConversation(who)}>Mandar mensagem</button>`
        : html`
            <button class="btn sun" ?disabled=${hasRequestRunning(who) || amigo === 'pedi'} @click=${() => befriend(who)}>
              ${friendButtonLabel(who)}
            </button>
            <p class="ch-note">Para mandar mensagem só para ${nick}, vocês precisam ser amigos.</p>
          `
    }
    <footer>
      <button class="btn plain" @click=${openReport}>🚩 Denunciar</button>
      <button class="btn plain" ?disabled=${busy} @click=${() => block(who)}>
        ${blockButton.asks(pop) ? textForControls('Certeza? Toque de novo') : '🚫 Bloquear'}
      </button>
    </footer>
  `;
}

// --- reports ---

function openReport() {
  if (pop && pop.kind === 'card') pop = { ...pop, kind: 'report', reason: '' };
  chDesenha();
}

async function sendReport(about: Popup & { kind: 'card' | 'report' }) {
  const { ok } = await sendRequest(
    'POST',
    '/chat/denuncia',
    {
      msg: about.m.id,
      motivo: about.reason,
      texto: about.words.trim(),
      plataforma: sugPlataforma(),
      build: GAME_BUILD,
    },
    'Não deu para enviar. Tente de novo.',
  );
  if (!ok) return;
  if (pop === about) closePopup();
  toast('Denúncia enviada. Obrigado! A equipe vai ver.');
}

const reportForm = (about: Popup & { kind: 'card' | 'report' }) => html`
  <div class="ch-who">${mwImg(about.who.nick, about.who.look)}<b>Denunciar ${about.who.nick}</b></div>
  <div class="ch-why">
    ${Object.entries(CH_MOTIVOS).map(
      ([key, label]) => html`
        <button class=${key === about.reason ? 'on' : ''} aria-pressed=${key === about.reason}
          @click=${() => {
            about.reason = key;
            chDesenha();
          }}>${label}</button>
      `,
    )}
  </div>
  <textarea class="field" maxlength=${MAX_REPORT_LENGTH} rows="2" aria-label="O que aconteceu"
    placeholder="Conte o que aconteceu (se quiser)" .value=${about.words}
    @input=${(e: Event) => {
      about.words = (e.target as HTMLTextAreaElement).value;
    }}></textarea>
  <p class="ch-note">Um print das últimas mensagens vai junto para a equipe ver.</p>
  <footer>
    <button class="btn plain" @click=${closePopup}>Cancelar</button>
    <button class="btn berry" ?disabled=${!about.reason || busy} @click=${() => sendReport(about)}>
      ${busy ? 'Enviando…' : '🚩 Enviar denúncia'}
    </button>
  </footer>
`;

// --- blocked players ---

export async function chBloqueados(): Promise<void> {
  const open: Popup = { kind: 'blocked', list: null, wrong: '' };
  pop = open;
  chDesenha();
  const reply = await api('GET', '/chat/bloqueados');
  const read = readReply(reply, blockedListSchema);
  if (read) open.list = read.gente;
  else open.wrong = messageOf(reply, 'Não deu para carregar.');
  chDesenha();
}

async function unblock(list: v.InferOutput<typeof blockedSchema>[], id: number) {
  const { ok } = await sendRequest('DELETE', `/chat/bloquear/${id}`);
  if (!ok) return;
  reconnectVoice(id);
  list.splice(
    list.findIndex((one) => one.id === id),
    1,
  );
  dropMessages();
  chDesenha();
  void chCarrega(true);
}

function blockedPlayers({ list, wrong }: Popup & { kind: 'blocked' }) {
  const none = textForControls(
    'Você não bloqueou ninguém. Para bloquear, toque numa mensagem da pessoa.',
  );
  return html`
    <h3>Pessoas bloqueadas</h3>
    ${
      list?.length
        ? html`<ul>
            ${list.map(
              ({ id, nick, look }) => html`
                <li>
                  ${mwImg(nick, look)}<b>${nick}</b>
                  <button class="btn plain" ?disabled=${busy} @click=${() => unblock(list, id)}>Desbloquear</button>
                </li>
              `,
            )}
          </ul>`
        : html`<p class="ch-note">${list ? none : wrong || 'Carregando…'}</p>`
    }
  `;
}

/** Draws the open popup, with a shade behind it that covers only the chat. */
export function chPop() {
  if (!pop) return nothing;
  const handleShadeClick = (e: Event) => {
    if (e.target === e.currentTarget) closePopup();
  };
  return html`
    <div class="ch-shade" @click=${handleShadeClick}>
      <section class="ch-pop" role="dialog">
        <button class="cross" aria-label="Fechar" @click=${closePopup}>✕</button>
        ${pop.kind === 'blocked' ? blockedPlayers(pop) : pop.kind === 'report' ? reportForm(pop) : authorCard(pop)}
      </section>
    </div>
  `;
}
