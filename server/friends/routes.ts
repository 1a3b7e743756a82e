import { Hono } from 'hono';
import { type SignedIn, signedIn } from '../account/signed-in';
import { sql } from '../core/database';
import { refuse } from '../core/http';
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

const everybody = sql<[number], PersonRow>(
  `${PERSON} ${FROM} WHERE ${KNOWN} AND ${AT_PEACE} ORDER BY f.played DESC LIMIT 600`,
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
const count = sql<[number, number], { n: number }>(
  'SELECT count(*) AS n FROM friends WHERE asker = ? OR asked = ?',
);
const waiting = sql<[number], { n: number }>(
  `WITH me (id) AS (VALUES (?)) SELECT count(*) AS n FROM me, friends JOIN accounts p ON p.id = asker
  WHERE asked = me.id AND NOT agreed AND ${AT_PEACE}`,
);

/** Questions that a player may ask in an hour, and friendships that he may have. */
const askings = limit(60, 3600);
const MOST = 300;

export const requestsTo = (id: number) => waiting.one(id)?.n ?? 0;

export const friendRoutes = new Hono<SignedIn>()
  .get('/amigos', signedIn, (c) => {
    const all = everybody.all(c.var.account.id).map(personOf);
    const of = (how: string) => all.filter(({ amigo }) => amigo === how);
    return c.json({ pedidos: of('pediu'), amigos: of('sim'), enviados: of('pedi') });
  })
  .post('/amigos/:id{[0-9]+}', signedIn, (c) => {
    const { id: me } = c.var.account;
    const other = Number(c.req.param('id'));
    const known = other !== me ? personFor(me, other) : undefined;
    if (!known || atOdds(me, other)) refuse(404, 'Não achei essa pessoa.');
    if (known.amigo === 'pediu') agree.run(Date.now(), other, me);
    else if (!known.amigo) {
      if (!askings.take(me)) refuse(429, 'Muitos pedidos. Espere um pouco.');
      if ((count.one(me, me)?.n ?? 0) >= MOST) refuse(409, 'Sua lista de amigos está cheia.');
      ask.run(me, other, Date.now());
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
