import './preview.css';
import * as v from 'valibot';
import { game, inPlay } from '../../engine/core/game';
import { integer, orDefault, text } from '../../engine/core/outside';
import { set } from '../../engine/core/set';
import { hideMessage, placeBox, showMessage } from '../../engine/page/says';
import { loadModule, showLoadError } from '../../farm/fetched';
import { toast, tutorialOn } from '../../farm/page';
import { api, readReply } from '../../online/account/api';
import { acct } from '../../online/account/state';
import { HOW_TO_SIGN_IN } from '../../online/home/ways';
import { HUD_BUTTONS } from '../../shell/hud-buttons';
import { H2 } from '../../shell/layout';
import { badgeText } from '../people/news';
import { CHAT, type ChatTab, chVisto, isDoubleClick, type Partner } from './channel';

const SIGN_IN_HINT = `Entre numa conta para usar o chat: ${HOW_TO_SIGN_IN}`;

/** Opens the chat, optionally on a tab or in the conversation with a friend. Loads its panel the first time. */
export async function chatAbre(aba?: ChatTab, com?: Partner): Promise<void> {
  if (!acct.user) toast(SIGN_IN_HINT);
  else if (game.state === 'playing' && !CHAT.aberto) {
    hideMessage(previewBox);
    try {
      (await loadModule(() => import('./panel'))).chatMostra(aba, com);
    } catch (error) {
      showLoadError(error);
    }
  }
}

/** Opens the private conversation with a friend. */
export const chatConversa = (friend: Partner) => chatAbre('priv', friend);

const unreadBadge = () =>
  badgeText(acct.user && !CHAT.aberto ? CHAT.nov.mundo + CHAT.nov.amigos + CHAT.nov.priv : 0);

HUD_BUTTONS.push({
  id: 'chBtn',
  label: 'Chat',
  icon: 'fala',
  press: () => !isDoubleClick() && chatAbre(),
  shown: () => H2.on && !tutorialOn(),
  news: unreadBadge,
});

// --- new messages while the chat is closed ---

const messageSchema = v.object({
  id: integer(1),
  de: integer(1),
  nick: text(40),
  look: v.optional(v.unknown()),
  texto: v.string(),
  canal: v.string(),
  em: orDefault(integer(), 0),
});
const newsSchema = v.object({
  mundo: orDefault(integer(), 0),
  amigos: orDefault(integer(), 0),
  priv: orDefault(integer(), 0),
  ultima: v.optional(messageSchema),
  ultimaPriv: v.optional(messageSchema),
  /** current time of the server: this device's clock may be wrong */
  agora: orDefault(integer(), 0),
});

/** Minimum interval between two requests for new messages, in ms. */
const POLL_INTERVAL = 25_000;
/** Age in ms from which a message is no longer previewed. */
const MAX_PREVIEW_AGE = 600_000;
/** Seconds for which the preview of a message is shown. */
const PREVIEW_SECONDS = 5;
/** Id of the newest message that was previewed. */
const lastPreview = { id: 0 };

async function checkNews() {
  if (!acct.user || CHAT.aberto || document.hidden || !inPlay() || tutorialOn()) return;
  if (performance.now() - CHAT.novAt < POLL_INTERVAL) return;
  CHAT.novAt = performance.now();
  const { mundo, amigos } = chVisto();
  const response = readReply(
    await api('GET', `/chat/novidades?vm=${mundo}&va=${amigos}`),
    newsSchema,
  );
  if (!response || CHAT.aberto) return;
  set(CHAT.nov, { mundo: response.mundo, amigos: response.amigos, priv: response.priv });
  const { ultima, ultimaPriv } = response;
  const next =
    ultimaPriv && ultimaPriv.id > lastPreview.id
      ? ultimaPriv
      : ultima && ultima.id > Math.max(lastPreview.id, amigos)
        ? ultima
        : null;
  if (!next) return;
  lastPreview.id = next.id;
  if (!next.em || (response.agora || Date.now()) - next.em < MAX_PREVIEW_AGE) showPreview(next);
}
window.setInterval(() => void checkNews(), 5000);

const previewBox = document.createElement('button');
previewBox.id = 'chPrev';
previewBox.hidden = true;
previewBox.setAttribute('role', 'status');
placeBox(previewBox, 'saysTop', 'chPrev');
let previewFriend: Partner | null = null;
previewBox.addEventListener(
  'click',
  () => void (previewFriend ? chatConversa(previewFriend) : chatAbre('amigos')),
);

function showPreview({ canal, de, nick, look, texto }: v.InferOutput<typeof messageSchema>) {
  if (game.state !== 'playing') return;
  const isPrivate = canal === 'priv';
  previewFriend = isPrivate ? { id: de, nick, look } : null;
  const name = document.createElement('b');
  name.textContent = nick;
  previewBox.replaceChildren(name, `${isPrivate ? ' (só para você)' : ''}: ${texto}`);
  showMessage(previewBox, PREVIEW_SECONDS);
}
