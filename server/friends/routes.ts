import { Hono } from 'hono';
import { type SignedIn, signedIn } from '../account/signed-in';
import { sql } from '../core/database';
import { lineFrom, refuse } from '../core/http';
import { limit } from '../core/limits';
import {
  AT_PEACE,
  atOdds,
  FROM,
  KNOWN,
  PERSON,
  type PersonRow,
  personFor,
  personOf,
} from '../people/people';

/** Maximum number of a player's friends and sent requests together, and of the received requests that are stored. */
const MOST = 300;
/** Received requests that are shown at once; others follow when these are answered. */
const SHOWN = 60;

// Received requests have a query of their own, so that however many there are, no friend drops out of the list.
const own = sql<[number], PersonRow>(
  `${PERSON} ${FROM} WHERE ${KNOWN} AND friend <> 'pediu' AND ${AT_PEACE}
  ORDER BY friend = 'sim' DESC, f.played DESC LIMIT ${2 * MOST}`,
);
const requests = sql<[number], PersonRow>(
  `${PERSON} ${FROM} JOIN friends r ON r.asker = p.id AND r.asked = me.id AND NOT r.agreed
  WHERE ${AT_PEACE} ORDER BY r.since DESC LIMIT ${SHOWN}`,
);
const ask = sql<[number, number, number]>(
  'INSERT OR IGNORE INTO friends (asker, asked, since) VALUES (?, ?, ?)',
);
const agree = sql<[number, number, number]>(
  'UPDATE friends SET agreed = 1, since = ? WHERE asker = ? AND asked = ?',
);
const part = sql<[number, number, number, number]>(
  'DELETE FROM friends WHERE (asker = ? AND asked = ?) OR (asker = ? AND asked = ?)',
);
/** Received requests don't count: otherwise strangers could fill a player's list. */
const count = sql<[number, number], { n: number }>(
  'SELECT count(*) AS n FROM friends WHERE asker = ? OR (asked = ? AND agreed)',
);
const waiting = sql<[number], { n: number }>(
  `WITH me (id) AS (VALUES (?)) SELECT count(*) AS n FROM
    (SELECT 1 FROM me, friends JOIN accounts p ON p.id = asker
    WHERE asked = me.id AND NOT agreed AND ${AT_PEACE} LIMIT ${SHOWN})`,
);
const dropOld = sql<[number]>(
  `DELETE FROM friends WHERE rowid IN (SELECT rowid FROM friends WHERE asked = ? AND NOT agreed
    ORDER BY since DESC LIMIT -1 OFFSET ${MOST})`,
);

/** Friend requests that one player may send in an hour. */
const askings = limit(60, 3600);
/** Friend requests that one household may send to the same player in an hour. */
const crowds = limit(40, 3600);

export const requestsTo = (id: number) => waiting.one(id)?.n ?? 0;

export const friendRoutes = new Hono<SignedIn>()
  .get('/amigos', signedIn, (c) => {
    const { id: me } = c.var.account;
    const all = own.all(me).map(personOf);
    const of = (how: string) => all.filter(({ amigo }) => amigo === how);
    const pedidos = requests.all(me).map(personOf);
    return c.json({ pedidos, amigos: of('sim'), enviados: of('pedi') });
  })
  .post('/amigos/:id{[0-9]+}', signedIn, (c) => {
    const { id: me } = c.var.account;
    const other = Number(c.req.param('id'));
    const known = other !== me ? personFor(me, other) : undefined;
    if (!known || atOdds(me, other)) refuse(404, 'Não achei essa pessoa.');
    const asks = !known.amigo;
    const agrees = known.amigo === 'pediu';
    if ((asks || agrees) && (count.one(me, me)?.n ?? 0) >= MOST) {
      refuse(409, 'Sua lista de amigos está cheia.');
    }
    if (agrees) agree.run(Date.now(), other, me);
    if (asks) {
      if (!askings.take(me) || !crowds.take(`${lineFrom(c)} ${other}`)) {
        refuse(429, 'Muitos pedidos. Espere um pouco.');
      }
      ask.run(me, other, Date.now());
      dropOld.run(other);
    }
    const amigo = personFor(me, other)?.amigo ?? 'pedi';
    return c.json({ amigo, nick: known.nick });
  })
  .delete('/amigos/:id{[0-9]+}', signedIn, (c) => {
    const { id: me } = c.var.account;
    const other = Number(c.req.param('id'));
    part.run(me, other, other, me);
    return c.json({});
  });
