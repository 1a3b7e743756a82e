import { Hono } from 'hono';
import { requireAccount, type SignedIn } from '../account/signed-in';
import { sql } from '../core/database';
import { refuse, requestHousehold } from '../core/http';
import { rateLimit } from '../core/limits';
import {
  FROM_PEOPLE,
  findPerson,
  hasBlockBetween,
  IS_KNOWN_SQL,
  NOT_BLOCKED_SQL,
  type PersonRow,
  SELECT_PERSON,
  toPerson,
} from '../people/people';

/** Maximum number of a player's friends and sent requests together, and of the received requests that are stored. */
const MAX_FRIENDS = 300;
/** Received requests that are shown at once; others follow when these are answered. */
const MAX_SHOWN_REQUESTS = 60;

// Received requests have a query of their own, so that however many there are, no friend drops out of the list.
const friendsAndSentRequests = sql<[number], PersonRow>(
  `${SELECT_PERSON} ${FROM_PEOPLE} WHERE ${IS_KNOWN_SQL} AND friend <> 'pediu' AND ${NOT_BLOCKED_SQL}
  ORDER BY friend = 'sim' DESC, f.played DESC LIMIT ${2 * MAX_FRIENDS}`,
);
const receivedRequests = sql<[number], PersonRow>(
  `${SELECT_PERSON} ${FROM_PEOPLE} JOIN friends r ON r.asker = p.id AND r.asked = me.id AND NOT r.agreed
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
/** Received requests don't count: otherwise strangers could fill a player's list. */
const friendCount = sql<[number, number], { n: number }>(
  'SELECT count(*) AS n FROM friends WHERE asker = ? OR (asked = ? AND agreed)',
);
const requestCount = sql<[number], { n: number }>(
  `WITH me (id) AS (VALUES (?)) SELECT count(*) AS n FROM
    (SELECT 1 FROM me, friends JOIN accounts p ON p.id = asker
    WHERE asked = me.id AND NOT agreed AND ${NOT_BLOCKED_SQL} LIMIT ${MAX_SHOWN_REQUESTS})`,
);
const deleteOldRequests = sql<[number]>(
  `DELETE FROM friends WHERE rowid IN (SELECT rowid FROM friends WHERE asked = ? AND NOT agreed
    ORDER BY since DESC LIMIT -1 OFFSET ${MAX_FRIENDS})`,
);

/** Friend requests that one player may send in an hour. */
const requestLimit = rateLimit(60, 3600);
/** Friend requests that one household may send to the same player in an hour. */
const householdRequestLimit = rateLimit(40, 3600);

export const countRequests = (id: number) => requestCount.one(id)?.n ?? 0;

export const friendRoutes = new Hono<SignedIn>()
  .get('/amigos', requireAccount, (c) => {
    const { id: me } = c.var.account;
    const all = friendsAndSentRequests.all(me).map(toPerson);
    const of = (how: string) => all.filter(({ amigo }) => amigo === how);
    const pedidos = receivedRequests.all(me).map(toPerson);
    return c.json({ pedidos, amigos: of('sim'), enviados: of('pedi') });
  })
  .post('/amigos/:id{[0-9]+}', requireAccount, (c) => {
    const { id: me } = c.var.account;
    const other = Number(c.req.param('id'));
    const known = other !== me ? findPerson(me, other) : undefined;
    if (!known || hasBlockBetween(me, other)) refuse(404, 'Não achei essa pessoa.');
    const asks = !known.amigo;
    const agrees = known.amigo === 'pediu';
    if ((asks || agrees) && (friendCount.one(me, me)?.n ?? 0) >= MAX_FRIENDS) {
      refuse(409, 'Sua lista de amigos está cheia.');
    }
    if (agrees) acceptRequest.run(Date.now(), other, me);
    if (asks) {
      if (
        !requestLimit.take(me) ||
        !householdRequestLimit.take(`${requestHousehold(c)} ${other}`)
      ) {
        refuse(429, 'Muitos pedidos. Espere um pouco.');
      }
      insertRequest.run(me, other, Date.now());
      deleteOldRequests.run(other);
    }
    const amigo = findPerson(me, other)?.amigo ?? 'pedi';
    return c.json({ amigo, nick: known.nick });
  })
  .delete('/amigos/:id{[0-9]+}', requireAccount, (c) => {
    const { id: me } = c.var.account;
    const other = Number(c.req.param('id'));
    deleteFriendship.run(me, other, other, me);
    return c.json({});
  });
