import { Hono } from 'hono';
import * as v from 'valibot';
import { integer, text } from '../../src/engine/core/schemas';
import {
  CHAT_CHANNELS,
  MAX_MESSAGE_LENGTH,
  MAX_REPORT_LENGTH,
  REPORT_REASONS,
} from '../../src/social/wire';
import { type AccountEnv, requireAccount } from '../account/account-middleware';
import type { Account } from '../account/accounts';
import { sql } from '../core/database';
import {
  jsonBody,
  limitFactorForNetwork,
  queryNumber,
  refuse,
  requestHousehold,
} from '../core/http';
import { rateLimit } from '../core/limits';
import { removeRoomAccess } from '../invitations/invitations';
import {
  FROM_PEOPLE_SQL,
  findPeople,
  findPerson,
  IS_FRIEND_OR_REQUESTED_SQL,
  isBlockedEitherWay,
  NOT_BLOCKED_SQL,
  type PersonRow,
  SELECT_PERSON_SQL,
  toPerson,
} from '../people/people';
import { kickFromRoomOfOwner } from '../rooms/open-rooms';
import {
  addMessage,
  type Channel,
  countNewMessages,
  findLatestUnreadMessage,
  findMessage,
  latestPrivateMessages,
  type Message,
  markPrivateChatSeen,
  readChannel,
  readPrivateChat,
  saveReport,
  silenceOf,
  unreadPrivateMessageCounts,
} from './messages';
import { censor, toOneLine } from './text-filter';

/** Messages that one player may send in half a minute. */
const messageLimit = rateLimit(10, 30);
/** Reports that one player may send in an hour. */
const reportLimit = rateLimit(10, 3600);

/**
 * Each player's own allowance of messages to all players, in half a minute. It still applies when others in the
 * household (the players at the same network address) have used up `householdMessageLimit`.
 */
const reservedMessageLimit = rateLimit(5, 30);
/**
 * Messages that all players of one household together may send within their own allowances (`reservedMessageLimit`), in
 * half a minute. The limit is high, because a school class may share an address.
 */
const householdReservedMessageLimit = rateLimit(150, 30, limitFactorForNetwork);
/**
 * All other messages to all players from one household, in half a minute. The limit is low, because anybody can have
 * many accounts.
 */
const householdMessageLimit = rateLimit(20, 30);
const canWriteToWorld = (accountId: number, household: string) =>
  (reservedMessageLimit.take(accountId) && householdReservedMessageLimit.take(household)) ||
  householdMessageLimit.take(household);

/** Time in ms after which a player counts as offline, unless the player's page asks for chat messages again. */
const ONLINE_TIMEOUT = 45_000;
/** When each account's page last asked for chat messages, in ms, by account id. */
const lastSeenTimes = new Map<number, number>();
function updateOnlineCount(accountId: number): number {
  const now = performance.now(); // unlike `Date.now()`, this never goes back when somebody sets the machine's clock
  lastSeenTimes.set(accountId, now);
  for (const [id, lastSeenTime] of lastSeenTimes)
    if (lastSeenTime < now - ONLINE_TIMEOUT) lastSeenTimes.delete(id);
  return lastSeenTimes.size;
}

const selectFriends = sql<[number], PersonRow>(
  `${SELECT_PERSON_SQL} ${FROM_PEOPLE_SQL} WHERE ${IS_FRIEND_OR_REQUESTED_SQL} AND friend = 'sim' AND ${NOT_BLOCKED_SQL}`,
);
const insertBlock = sql<[number, number]>('INSERT OR IGNORE INTO blocks VALUES (?, ?)');
const deleteBlock = sql<[number, number]>('DELETE FROM blocks WHERE account = ? AND other = ?');
const selectBlockedPlayers = sql<[number], { id: number; nick: string; look: string | null }>(
  `SELECT id, nick, look FROM blocks JOIN accounts ON accounts.id = other WHERE account = ?
  ORDER BY name`,
);

const sumCounts = (counts: ReadonlyMap<number, number>) =>
  [...counts.values()].reduce((a, b) => a + b, 0);
/** Returns a message as pages receive it: `de` is the author's account id, and `em` when it was sent, in ms. */
const toClientMessage = ({ id, author, text, at }: Message) => ({
  id,
  de: author,
  texto: text,
  em: at,
});

/**
 * Returns the response for an open channel: its messages, their authors (`gente`), and the number of unread private
 * ones.
 */
function createChannelReply({ id: accountId, nick }: Account, messages: readonly Message[]) {
  const authors = new Set(messages.map(({ author }) => author));
  return {
    eu: { id: accountId, ...silenceOf(nick) },
    msgs: messages.map(toClientMessage),
    gente: findPeople(accountId, authors),
    priv: sumCounts(unreadPrivateMessageCounts(accountId)),
  };
}

/** Returns a friend. Refuses the request if the two aren't friends: only friends can exchange private messages. */
function requireFriend(accountId: number, friendId: number) {
  const friend = findPerson(accountId, friendId);
  if (friend?.amigo !== 'sim' || isBlockedEitherWay(accountId, friendId)) {
    refuse(403, 'Vocês não são mais amigos.', 'amigos');
  }
  return friend;
}

const messageSchema = v.object({
  /** channel */
  canal: v.picklist(CHAT_CHANNELS),
  /** text of the message */
  texto: v.pipe(
    v.string(),
    v.transform(toOneLine),
    v.trim(),
    v.minLength(1),
    v.maxLength(MAX_MESSAGE_LENGTH),
  ),
  /** account id of a private message's receiver */
  para: v.optional(integer(1)),
});
const reportSchema = v.object({
  /** id of the reported message */
  msg: integer(1),
  /** reason of the report */
  motivo: v.picklist(REPORT_REASONS),
  /** what the player adds to the report */
  texto: v.optional(v.pipe(v.string(), v.maxLength(MAX_REPORT_LENGTH), v.transform(toOneLine)), ''),
  plataforma: v.optional(text(20), ''),
  build: v.optional(integer(), 0),
});

/** Returns a message with its author's nick and look; undefined if there is none, or if the reader has written it. */
function toMessageWithAuthor(readerId: number, message: Message | undefined) {
  const author =
    message && message.author !== readerId ? findPerson(readerId, message.author) : undefined;
  if (!message || !author) return undefined;
  return {
    ...toClientMessage(message),
    nick: author.nick,
    look: author.look,
    canal: message.channel,
  };
}

export const chatRoutes = new Hono<AccountEnv>()
  .use('/chat/*', requireAccount)
  // Returns how many new messages each channel has, for the chat button. For a preview, also returns the latest new
  // message in the friends' channel (`ultima`) and the latest unread private one (`ultimaPriv`). The page sends the ids
  // of the last messages that it has shown: `vm` in the chat with all players, `va` in the one with friends.
  .get('/chat/novidades', (context) => {
    const { id: accountId } = context.var.account;
    updateOnlineCount(accountId); // pages of players who haven't opened the chat send only this request
    const newFriendMessageCount = countNewMessages('amigos', accountId, queryNumber(context, 'va'));
    return context.json({
      mundo: countNewMessages('mundo', accountId, queryNumber(context, 'vm')),
      amigos: newFriendMessageCount,
      priv: sumCounts(unreadPrivateMessageCounts(accountId)),
      ultima: newFriendMessageCount
        ? toMessageWithAuthor(
            accountId,
            readChannel('amigos', accountId).findLast(({ author }) => author !== accountId),
          )
        : undefined,
      ultimaPriv: toMessageWithAuthor(accountId, findLatestUnreadMessage(accountId)),
      agora: Date.now(),
    });
  })
  // all friends, with the number of their unread private messages (`novas`) and the latest private message (`ult`,
  // which was sent at `em`)
  .get('/chat/conversas', (context) => {
    const { id: accountId } = context.var.account;
    const unreadCounts = unreadPrivateMessageCounts(accountId);
    const latestMessages = latestPrivateMessages(accountId);
    const people = selectFriends.all(accountId).map((row) => {
      const { id, nick, look } = toPerson(row);
      const lastMessage = latestMessages.get(id);
      const lastClientMessage = lastMessage && {
        id: lastMessage.id,
        texto: lastMessage.text,
        meu: lastMessage.author === accountId,
        em: lastMessage.at,
      };
      return { id, nick, look, novas: unreadCounts.get(id) ?? 0, ult: lastClientMessage };
    });
    people.sort((a, b) => (b.ult?.em ?? 0) - (a.ult?.em ?? 0) || a.nick.localeCompare(b.nick));
    return context.json({ gente: people, priv: sumCounts(unreadCounts) });
  })
  // players whom the account has blocked
  .get('/chat/bloqueados', (context) => {
    const people = selectBlockedPlayers.all(context.var.account.id).map(({ id, nick, look }) => ({
      id,
      nick,
      ...(look !== null && { look: JSON.parse(look) }),
    }));
    return context.json({ gente: people });
  })
  // blocks a player
  .post('/chat/bloquear/:id{[0-9]+}', async (context) => {
    const { id: accountId } = context.var.account;
    const otherId = Number(context.req.param('id'));
    if (otherId === accountId || !findPerson(accountId, otherId))
      refuse(404, 'Não achei essa pessoa.');
    insertBlock.run(accountId, otherId);
    removeRoomAccess(accountId, otherId);
    await kickFromRoomOfOwner(accountId, otherId);
    return context.json({});
  })
  // unblocks a player
  .delete('/chat/bloquear/:id{[0-9]+}', (context) => {
    deleteBlock.run(context.var.account.id, Number(context.req.param('id')));
    return context.json({});
  })
  // reports a message
  .post('/chat/denuncia', jsonBody(reportSchema), (context) => {
    const { id: accountId } = context.var.account;
    const {
      msg: messageId,
      motivo: reason,
      texto: reportText,
      plataforma: platform,
      build,
    } = context.req.valid('json');
    const reportedMessage = findMessage(messageId);
    if (!reportLimit.take(accountId))
      refuse(429, 'Você já denunciou bastante por agora. Obrigado!');
    const isSaved =
      reportedMessage &&
      reportedMessage.author !== accountId &&
      saveReport(accountId, reportedMessage, reason, reportText, `${platform} ${build}`);
    if (!isSaved) refuse(404, 'Essa mensagem não existe mais.');
    return context.json({});
  })
  // messages of one channel (`canal`); for private ones, `com` is the other player's account id
  .get('/chat', (context) => {
    const { id: accountId } = context.var.account;
    const channel = context.req.query('canal') ?? '';
    // An open chat sends this request every few seconds. Its parameter `apos` is the id of the last message that it
    // has.
    const afterId = queryNumber(context, 'apos');
    if (channel === 'priv') {
      const otherId = queryNumber(context, 'com');
      const friend = requireFriend(accountId, otherId);
      markPrivateChatSeen(accountId, otherId);
      const reply = createChannelReply(
        context.var.account,
        readPrivateChat(accountId, otherId).filter(({ id }) => id > afterId),
      );
      return context.json({ ...reply, gente: { ...reply.gente, [otherId]: friend } });
    }
    if (channel !== 'mundo' && channel !== 'amigos') refuse(400, 'Essa conversa não existe.');
    const reply = createChannelReply(
      context.var.account,
      readChannel(channel satisfies Channel, accountId, afterId, requestHousehold(context)),
    );
    return context.json({
      ...reply,
      ...(channel === 'mundo' && { online: updateOnlineCount(accountId) }),
    });
  })
  // sends a message
  .post('/chat', jsonBody(messageSchema), (context) => {
    const { id: accountId, nick } = context.var.account;
    const { canal: channel, texto: messageText, para: receiverId } = context.req.valid('json');
    const { ban: isSilencedForever, ate: silencedUntil } = silenceOf(nick);
    if (isSilencedForever) refuse(403, 'Você não pode mais escrever no chat.', 'banido');
    if (silencedUntil) refuse(403, 'Você está em silêncio por um tempo.', 'silenciado');
    const household = requestHousehold(context);
    if (
      !messageLimit.take(accountId) ||
      (channel === 'mundo' && !canWriteToWorld(accountId, household))
    ) {
      refuse(429, 'Calma! Espere um pouquinho para mandar mais.');
    }
    if (channel === 'priv') requireFriend(accountId, receiverId ?? 0);
    addMessage(
      channel,
      accountId,
      channel === 'priv' ? (receiverId ?? 0) : null,
      censor(messageText),
      household,
    );
    return context.json({});
  });
