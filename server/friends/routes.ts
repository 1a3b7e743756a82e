import { Hono } from 'hono';
import { type AccountEnv, requireAccount } from '../account/account-middleware';
import { sql } from '../core/database';
import { refuse, requestHousehold } from '../core/http';
import { rateLimit } from '../core/limits';
import {
  FROM_PEOPLE_SQL,
  findPerson,
  IS_FRIEND_OR_REQUESTED_SQL,
  isBlockedEitherWay,
  NOT_BLOCKED_SQL,
  type PersonRow,
  SELECT_PERSON_SQL,
  toPerson,
} from '../people/people';

/** Maximum number of a player's friends and sent requests together. Also the maximum of received requests. */
const MAX_FRIENDS = 300;
/** Maximum number of received requests that a player sees at once. After answering them, the player sees the next. */
const MAX_SHOWN_REQUESTS = 60;

// Received requests have a separate query. Otherwise, many of them would displace friends from the list.
const selectFriendsAndSentRequests = sql<[number], PersonRow>(
  `${SELECT_PERSON_SQL} ${FROM_PEOPLE_SQL} WHERE ${IS_FRIEND_OR_REQUESTED_SQL} AND friend <> 'pediu' AND ${NOT_BLOCKED_SQL}
  ORDER BY friend = 'sim' DESC, f.played DESC LIMIT ${2 * MAX_FRIENDS}`,
);
const selectReceivedRequests = sql<[number], PersonRow>(
  `${SELECT_PERSON_SQL} ${FROM_PEOPLE_SQL} JOIN friends r ON r.asker = p.id AND r.asked = me.id AND NOT r.agreed
  WHERE ${NOT_BLOCKED_SQL} ORDER BY r.since DESC LIMIT ${MAX_SHOWN_REQUESTS}`,
);
const insertRequest = sql<[number, number, number]>(
  'INSERT OR IGNORE INTO friends (asker, asked, since) VALUES (?, ?, ?)',
);
const acceptRequest = sql<[number, number, number]>(
  'UPDATE friends SET agreed = 1, since = ? WHERE asker = ? AND asked = ?',
);
const deleteFriendship = sql<[number, number, number, number]>(
  'DELETE FROM friends WHERE (asker = ? AND asked = ?) OR (asker = ? AND asked = ?)',
);
/**
 * Counts a player's friends and sent requests. Received requests don't count, so that strangers can't fill the list.
 */
const selectFriendAndSentRequestCount = sql<[number, number], { n: number }>(
  'SELECT count(*) AS n FROM friends WHERE asker = ? OR (asked = ? AND agreed)',
);
const selectReceivedRequestCount = sql<[number], { n: number }>(
  `WITH me (id) AS (VALUES (?)) SELECT count(*) AS n FROM
    (SELECT 1 FROM me, friends JOIN accounts p ON p.id = asker
    WHERE asked = me.id AND NOT agreed AND ${NOT_BLOCKED_SQL} LIMIT ${MAX_SHOWN_REQUESTS})`,
);
const deleteOldRequests = sql<[number]>(
  `DELETE FROM friends WHERE rowid IN (SELECT rowid FROM friends WHERE asked = ? AND NOT agreed
    ORDER BY since DESC LIMIT -1 OFFSET ${MAX_FRIENDS})`,
);

/** Friend requests that one player may send in an hour. */
const friendRequestLimit = rateLimit(60, 3600);
/** Friend requests that one household may send to the same player in an hour. */
const householdFriendRequestLimit = rateLimit(40, 3600);

export const countReceivedFriendRequests = (accountId: number) =>
  selectReceivedRequestCount.get(accountId)?.n ?? 0;

export const friendRoutes = new Hono<AccountEnv>()
  // received friend requests (`pedidos`), friends (`amigos`) and sent requests (`enviados`)
  .get('/amigos', requireAccount, (context) => {
    const { id: accountId } = context.var.account;
    const friendsAndSentRequests = selectFriendsAndSentRequests.all(accountId).map(toPerson);
    const filterByFriendship = (friendship: string) =>
      friendsAndSentRequests.filter(
        ({ amigo: personFriendship }) => personFriendship === friendship,
      );
    const receivedRequests = selectReceivedRequests.all(accountId).map(toPerson);
    return context.json({
      pedidos: receivedRequests,
      amigos: filterByFriendship('sim'),
      enviados: filterByFriendship('pedi'),
    });
  })
  // sends a friend request, or accepts the one that the other player has sent
  .post('/amigos/:id{[0-9]+}', requireAccount, (context) => {
    const { id: accountId } = context.var.account;
    const otherId = Number(context.req.param('id'));
    const otherPlayer = otherId !== accountId ? findPerson(accountId, otherId) : undefined;
    if (!otherPlayer || isBlockedEitherWay(accountId, otherId))
      refuse(404, 'Não achei essa pessoa.');
    const isNewRequest = !otherPlayer.amigo;
    const isAcceptance = otherPlayer.amigo === 'pediu';
    if (
      (isNewRequest || isAcceptance) &&
      (selectFriendAndSentRequestCount.get(accountId, accountId)?.n ?? 0) >= MAX_FRIENDS
    ) {
      refuse(409, 'Sua lista de amigos está cheia.');
    }
    if (isAcceptance) acceptRequest.run(Date.now(), otherId, accountId);
    if (isNewRequest) {
      if (
        !friendRequestLimit.take(accountId) ||
        !householdFriendRequestLimit.take(`${requestHousehold(context)} ${otherId}`)
      ) {
        refuse(429, 'Muitos pedidos. Espere um pouco.');
      }
      insertRequest.run(accountId, otherId, Date.now());
      deleteOldRequests.run(otherId);
    }
    const newFriendship = findPerson(accountId, otherId)?.amigo ?? 'pedi';
    return context.json({ amigo: newFriendship, nick: otherPlayer.nick });
  })
  // ends a friendship, or removes a friend request
  .delete('/amigos/:id{[0-9]+}', requireAccount, (context) => {
    const { id: accountId } = context.var.account;
    const otherId = Number(context.req.param('id'));
    deleteFriendship.run(accountId, otherId, otherId, accountId);
    return context.json({});
  });
