import './messages.css';
import { html } from 'lit-html';
import * as v from 'valibot';
import { game, inPlay } from '../../engine/core/game';
import { nowSeconds } from '../../engine/core/later';
import { integer, lenientList, orDefault } from '../../engine/core/outside';
import { STEPS } from '../../engine/core/steps';
import { tone } from '../../engine/sound/audio';
import { netMode } from '../../farm/deed';
import { api, readReply } from '../../online/account/api';
import { acct } from '../../online/account/state';
import { storedValue } from '../../shell/device';
import { isWindowOpen } from '../../shell/panels';
import { CALLERS, isWindowBreak, makeWindow, secondsOnFarm } from '../windows';

// Messages from the game's team to all players, or to one.

const messageSchema = v.object({
  id: integer(),
  titulo: orDefault(v.string(), ''),
  texto: v.string(),
});
type TeamMessage = v.InferOutput<typeof messageSchema>;
const replySchema = v.object({
  mensagens: lenientList(messageSchema),
  ultima: orDefault(integer(), 0),
});

const MSG = {
  /** seconds between two requests to the server */
  cada: 60,
  /** seconds from entering the farm to the first request */
  espera: 5,
};

let queue: TeamMessage[] = [];
let shown: TeamMessage | null = null;
/** when the next message may open and when to ask the server, on the page's clock, in seconds */
const nextAt = { quiet: 0, ask: 0 };
let asking = false;

/** Ids of the last 200 messages that were read on this device. */
const readIds = storedValue('trv-msg-vistas', lenientList(integer()), []);
/** Id of the newest message when this device first asked without an account. Older ones are never shown. */
const firstNewestId = storedValue('trv-msg-desde', integer(), -1);

async function msgBusca() {
  asking = true;
  const last = Math.max(firstNewestId.read(), ...readIds.read());
  const after = last < 0 ? '' : `?apos=${last}`;
  const read = readReply(await api('GET', `/mensagens${after}`), replySchema);
  asking = false;
  if (!read) return;
  if (last < 0 && !acct.user) firstNewestId.keep(read.ultima);
  const known = new Set([...readIds.read(), ...queue.map(({ id }) => id), shown?.id]);
  queue.push(...read.mensagens.filter(({ id }) => !known.has(id)));
}

function msgMostra() {
  const [next, ...rest] = queue;
  if (!next || !panel.open()) return;
  queue = rest;
  shown = next;
  panel.refresh();
  tone(660, 0.09, 'sine', 0.05);
  tone(880, 0.12, 'sine', 0.05, undefined, 0.11);
}

function msgFecha() {
  panel.close();
  if (!shown) return;
  const { id } = shown;
  shown = null;
  readIds.keep([...readIds.read().filter((one) => one !== id), id].slice(-200));
  void api('POST', '/mensagens/vista', { id });
  nextAt.quiet = nowSeconds() + 0.7;
}

const panel = makeWindow({
  id: 'msgJan',
  title: () => shown?.titulo.trim() || 'Mensagem da Tralvina',
  ribbon: () => (netMode() ? '✉ Mensagem' : '⏸ Jogo pausado'),
  draw: () => html`
    <span class="msg-art" aria-hidden="true">✉️</span>
    <p class="msg-text">${shown?.texto}</p>
    <p class="msg-from">Equipe da Tralvina</p>
    <button id="msgOk" class="btn go" @click=${msgFecha}>Entendi!</button>
  `,
  focus: 'msgOk',
  pauses: true,
  refuse: msgFecha,
});

const isMessageDue = () => queue.length > 0 && nowSeconds() >= nextAt.quiet;

CALLERS.mensagens = { due: isMessageDue, open: msgMostra, away: true };

STEPS.mensagens = () => {
  if (inPlay() && secondsOnFarm() >= MSG.espera && !asking && nowSeconds() >= nextAt.ask) {
    nextAt.ask = nowSeconds() + MSG.cada;
    void msgBusca();
  }
  // a message may open over a panel, but not over another window or a conversation
  if (game.state === 'panel' && !isWindowOpen() && !isWindowBreak() && isMessageDue()) msgMostra();
};
