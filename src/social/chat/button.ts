import './preview.css';
import * as v from 'valibot';
import { game, isPlayingOrInPanel } from '../../engine/core/game';
import { integer, orDefault, text } from '../../engine/core/schemas';
import { setFields } from '../../engine/core/set';
import { hideMessage, placeBox, showMessage } from '../../engine/page/messages';
import { loadModule, showLoadError } from '../../farm/load-module';
import { isTutorialOn, toast } from '../../farm/page';
import { api, readReply } from '../../online/account/api';
import { acct } from '../../online/account/state';
import { HOW_TO_SIGN_IN } from '../../online/home/home-buttons';
import { HUD_BUTTONS } from '../../shell/hud-buttons';
import { H2 } from '../../shell/layout';
import { badgeText } from '../people/news';
import { CHAT, type ChatPartner, type ChatTab, chVisto, isChatDoubleClick } from './channel';

const SIGN_IN_HINT = `Entre numa conta para usar o chat: ${HOW_TO_SIGN_IN}`;

/** Opens the chat, optionally on a tab or in the conversation with a friend. Loads its panel the first time. */
export async function chatAbre(tab?: ChatTab, partner?: ChatPartner): Promise<void> {
  if (!acct.user) toast(SIGN_IN_HINT);
  else if (game.state === 'playing' && !CHAT.isOpen) {
    hideMessage(previewBox);
    try {
      (await loadModule(() => import('./panel'))).chatMostra(tab, partner);
    } catch (error) {
      showLoadError(error);
    }
  }
}

/** Opens the private conversation with a friend. */
export const chatConversa = (friend: ChatPartner) => chatAbre('priv', friend);

const unreadBadge = () =>
  badgeText(acct.user && !CHAT.isOpen ? CHAT.nov.mundo + CHAT.nov.amigos + CHAT.nov.priv : 0);

HUD_BUTTONS.push({
  id: 'chBtn',
  label: 'Chat',
  icon: 'fala',
  onPress: () => !isChatDoubleClick() && chatAbre(),
  isShown: () => H2.on && !isTutorialOn(),
  badge: unreadBadge,
});

// --- new messages while the chat is closed ---

const messageSchema = v.object({
  id: integer(1),
  /** id of the author's account */
  de: integer(1),
  nick: text(40),
  look: v.optional(v.unknown()),
  texto: v.string(),
  canal: v.string(),
  /** when the message was sent, in ms since the epoch */
  em: orDefault(integer(), 0),
});
/** Number of unread messages in each tab, and the newest messages. */
const newMessagesSchema = v.object({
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
/** Maximum age of a message that is previewed, in ms. */
const MAX_PREVIEW_AGE = 600_000;
/** Seconds for which the preview of a message is shown. */
const PREVIEW_SECONDS = 5;
/** Id of the newest message that was previewed. */
const lastPreviewedMessage = { id: 0 };

async function checkNewMessages() {
  if (!acct.user || CHAT.isOpen || document.hidden || !isPlayingOrInPanel() || isTutorialOn())
    return;
  if (performance.now() - CHAT.lastCheckAt < POLL_INTERVAL) return;
  CHAT.lastCheckAt = performance.now();
  const { mundo: lastReadWorldMessageId, amigos: lastReadFriendsMessageId } = chVisto();
  const response = readReply(
    await api('GET', `/chat/novidades?vm=${lastReadWorldMessageId}&va=${lastReadFriendsMessageId}`),
    newMessagesSchema,
  );
  if (!response || CHAT.isOpen) return;
  setFields(CHAT.nov, { mundo: response.mundo, amigos: response.amigos, priv: response.priv });
  const { ultima: newestMessage, ultimaPriv: newestPrivateMessage } = response;
  const newMessage =
    newestPrivateMessage && newestPrivateMessage.id > lastPreviewedMessage.id
      ? newestPrivateMessage
      : newestMessage &&
          newestMessage.id > Math.max(lastPreviewedMessage.id, lastReadFriendsMessageId)
        ? newestMessage
        : null;
  if (!newMessage) return;
  lastPreviewedMessage.id = newMessage.id;
  if (!newMessage.em || (response.agora || Date.now()) - newMessage.em < MAX_PREVIEW_AGE)
    showPreview(newMessage);
}
window.setInterval(() => void checkNewMessages(), 5000);

const previewBox = document.createElement('button');
previewBox.id = 'chPrev';
previewBox.hidden = true;
previewBox.setAttribute('role', 'status');
placeBox(previewBox, 'saysTop', 'chPrev');
let previewFriend: ChatPartner | null = null;
previewBox.addEventListener(
  'click',
  () => void (previewFriend ? chatConversa(previewFriend) : chatAbre('amigos')),
);

function showPreview({
  canal: channel,
  de: authorId,
  nick,
  look,
  texto: messageText,
}: v.InferOutput<typeof messageSchema>) {
  if (game.state !== 'playing') return;
  const isPrivate = channel === 'priv';
  previewFriend = isPrivate ? { id: authorId, nick, look } : null;
  const name = document.createElement('b');
  name.textContent = nick;
  previewBox.replaceChildren(name, `${isPrivate ? ' (só para você)' : ''}: ${messageText}`);
  showMessage(previewBox, PREVIEW_SECONDS);
}
