import { Hono } from 'hono';
import * as v from 'valibot';
import { nameOf } from '../account/accounts';
import { type SignedIn, signedIn } from '../account/signed-in';
import { sql, tables } from '../core/database';
import { body, refuse, withFarm } from '../core/http';
import { pace } from '../core/limits';
import { requestsTo } from '../friends/routes';
import {
  AT_PEACE,
  atOdds,
  DAY,
  FROM,
  KNOWN,
  oddsOf,
  PERSON,
  type PersonRow,
  peopleFor,
  personFor,
  personOf,
  today,
} from '../people/people';

tables(
  'world',
  `CREATE TABLE visits (
    owner INTEGER NOT NULL REFERENCES accounts ON DELETE CASCADE,
    visitor INTEGER NOT NULL REFERENCES accounts ON DELETE CASCADE,
    at INTEGER NOT NULL,
    seen INTEGER NOT NULL DEFAULT 0,
    PRIMARY KEY (owner, visitor)
  )`,
  'CREATE INDEX visits_visitor ON visits (visitor)',
);

/** End of a query for farms that can be visited. `house` is 0 if a player closed his farm before he uploaded one. */
const OPEN = `f.open = 1 AND f.house > 0 AND p.id <> me.id AND ${AT_PEACE} ORDER BY f.played DESC LIMIT ?`;
const friendsFarms = sql<[number, number], PersonRow>(
  `${PERSON} ${FROM} WHERE ${KNOWN} AND friend = 'sim' AND ${OPEN}`,
);
// in this order SQLite reads the index of who has played last, and stops when there are enough
const latestFarms = sql<[number, number], PersonRow>(
  `${PERSON} FROM people f CROSS JOIN me CROSS JOIN accounts p ON p.id = f.account WHERE ${OPEN}`,
);
function farmsFor(me: number, n: number): PersonRow[] {
  const friends = friendsFarms.all(me, n);
  const known = new Set(friends.map(({ id }) => id));
  const others = latestFarms.all(me, n + known.size).filter(({ id }) => !known.has(id));
  return [...friends, ...others].slice(0, n);
}
const named = sql<[number, string, number], PersonRow>(
  `${PERSON} ${FROM} WHERE p.id IN (
    SELECT id FROM accounts WHERE instr(name, ?) > 0 ORDER BY length(name) LIMIT 200
  ) AND p.id <> me.id AND ${AT_PEACE}
  ORDER BY friend = 'sim' DESC, length(p.nick), f.played DESC LIMIT ?`,
);
const known = sql<[number], { open: number; house: number }>(
  'SELECT open, house FROM people WHERE account = ?',
);
const setOpen = sql<[number, number]>(
  `INSERT INTO people (account, lvl, house, played, open) VALUES (?, 0, 0, 0, ?)
  ON CONFLICT (account) DO UPDATE SET open = excluded.open`,
);
/** A farm without its owner's profile: a visitor keeps his own. */
const farmOf = sql<[number], { data: string }>(
  "SELECT json_remove(data, '$.profile') AS data FROM solo_farms WHERE account = ?",
);

const visit = sql<[number, number, number]>(
  `INSERT INTO visits (owner, visitor, at) VALUES (?, ?, ?)
  ON CONFLICT (owner, visitor) DO UPDATE SET at = excluded.at, seen = 0`,
);
const came = sql<[number, number, number]>(
  'SELECT 1 FROM visits WHERE owner = ? AND visitor = ? AND at > ?',
);
const news = sql<[number], { n: number }>(
  'SELECT count(*) AS n FROM visits WHERE owner = ? AND NOT seen',
);
interface VisitRow extends PersonRow {
  at: number;
  seen: number;
  liked: number;
}
const visitors = sql<[number], VisitRow>(
  `${PERSON}, w.at, w.seen, EXISTS (SELECT 1 FROM likes WHERE owner = me.id AND by = p.id) AS liked
  ${FROM} JOIN visits w ON w.visitor = p.id AND w.owner = me.id WHERE ${AT_PEACE}
  ORDER BY friend = 'sim' DESC, w.at DESC LIMIT 100`,
);
const see = sql<[number]>('UPDATE visits SET seen = 1 WHERE owner = ?');

const like = sql<[number, number, number]>('INSERT OR IGNORE INTO likes VALUES (?, ?, ?)');
const likedToday = sql<[number, number, number]>(
  'SELECT 1 FROM likes WHERE owner = ? AND by = ? AND day = ?',
);
const likes = sql<[number], { n: number }>('SELECT count(*) AS n FROM likes WHERE owner = ?');

interface Ranked {
  id: number;
  value: number;
}
const FARMS = '(SELECT * FROM people WHERE house > 0) f';
const rank = (from: string) =>
  sql<[number], Ranked>(`WITH week (since) AS (VALUES (?)) SELECT f.account AS id, ${from}
    ORDER BY value DESC, f.played DESC LIMIT 1000`);
const RANKS = {
  nivel: rank(`f.lvl AS value FROM week, ${FARMS}`),
  curtidas: rank(`count(*) AS value FROM week, likes JOIN ${FARMS} ON f.account = owner
    GROUP BY owner`),
  // counts help that the owner has received
  ajudas: rank(`count(*) AS value FROM week, helps JOIN ${FARMS} ON f.account = helper
    WHERE done AND at > since GROUP BY helper`),
} as const;
type Rank = keyof typeof RANKS;

/** Maximum age of a ranking, in ms: the first count after a start is slow, and would be kept too long. */
const STANDS = 10 * 60_000;
/** Rankings that were counted already. Each is kept a thousand times as long as it took to count. */
const ranked: Partial<Record<Rank, { until: number; all: Ranked[] }>> = {};
function ranking(kind: Rank): Ranked[] {
  const begun = performance.now();
  const known = ranked[kind];
  if (known && begun < known.until) return known.all;
  const all = RANKS[kind].all(Date.now() - 7 * DAY);
  const end = performance.now();
  ranked[kind] = { until: end + Math.min(1000 * (end - begun), STANDS), all };
  return all;
}
const TOP = 50;

const number = (text: string | undefined, most: number) =>
  Math.min(most, Math.max(1, Math.trunc(Number(text)) || most));

/** Limits visits by account: each one sends a whole farm. */
const visitings = pace(0.2, 10);

export function mayVisit(me: number, owner: number): boolean {
  const farm = known.one(owner);
  return owner !== me && farm?.open === 1 && farm.house > 0 && !atOdds(me, owner);
}

/** Hours after which a visit is over. */
const STAYS = 12;

/** True if a player is still visiting a farm. */
export const wasThere = (me: number, owner: number) =>
  came.one(owner, me, Date.now() - STAYS * 3600_000) !== undefined;

export const worldRoutes = new Hono<SignedIn>()
  .use('/mundo/*', signedIn)
  .get('/mundo', (c) => {
    const { id: me } = c.var.account;
    const n = number(c.req.query('n'), 200);
    const q = nameOf((c.req.query('q') ?? '').trim().slice(0, 16));
    if (q) return c.json({ gente: named.all(me, q, n).map(personOf) });
    const mine = personFor(me, me);
    const eu = {
      visitasNovas: news.one(me)?.n ?? 0,
      pedidos: requestsTo(me),
      curtidas: likes.one(me)?.n ?? 0,
      aberta: known.one(me)?.open !== 0,
    };
    const gente = farmsFor(me, n).map(personOf);
    return c.json({ eu, ...(mine?.casa && { minha: { ...mine, eu: true } }), gente });
  })
  .get('/mundo/novidades', (c) => {
    const { id: me } = c.var.account;
    return c.json({ visitasNovas: news.one(me)?.n ?? 0, pedidos: requestsTo(me) });
  })
  .get('/mundo/visitas', (c) => {
    const { id: me } = c.var.account;
    const latest = visitors.all(me).sort((a, b) => b.at - a.at);
    const visitas = latest.map((row) => ({
      ...personOf(row),
      em: row.at,
      curtiu: row.liked === 1,
      novo: !row.seen,
    }));
    see.note(me);
    return c.json({ curtidas: likes.one(me)?.n ?? 0, visitas });
  })
  .get('/mundo/ranking', (c) => {
    const { id: me } = c.var.account;
    const kind = c.req.query('tipo') as Rank;
    if (!Object.hasOwn(RANKS, kind)) refuse(400, 'Essa lista não existe.');
    const others = oddsOf(me);
    const all = ranking(kind).filter(({ id }) => !others.has(id));
    const first = all.slice(0, TOP);
    const people = peopleFor(me, new Set(first.map(({ id }) => id)));
    const top = first.flatMap(({ id, value }) => {
      const who = people[id];
      return who ? { ...who, valor: value, eu: id === me } : [];
    });
    return c.json({ eu: { pos: all.findIndex(({ id }) => id === me) + 1 }, top });
  })
  .put('/mundo/privacidade', body(v.object({ aberta: v.boolean() })), (c) => {
    const { aberta } = c.req.valid('json');
    setOpen.run(c.var.account.id, aberta ? 1 : 0);
    return c.json({ aberta });
  })
  .get('/mundo/fazenda/:id{[0-9]+}', (c) => {
    const { id: me } = c.var.account;
    const owner = Number(c.req.param('id'));
    if (!visitings(me)) refuse(429, 'Muitas visitas. Descanse um pouco.');
    const farm = mayVisit(me, owner) ? farmOf.one(owner) : undefined;
    const dono = personFor(me, owner);
    if (!farm || !dono) refuse(404, 'Essa fazenda está fechada para visitas.');
    visit.note(owner, me, Date.now());
    const curti = likedToday.one(owner, me, today()) !== undefined;
    return withFarm(c, farm.data, { dono: { ...dono, curti } });
  })
  .post('/mundo/curtir/:id{[0-9]+}', (c) => {
    const { id: me } = c.var.account;
    const owner = Number(c.req.param('id'));
    if (!mayVisit(me, owner)) refuse(404, 'Essa fazenda está fechada para visitas.');
    if (!wasThere(me, owner)) refuse(403, 'Para curtir, visite a fazenda primeiro.');
    like.run(owner, me, today());
    return c.json({ curtidas: likes.one(owner)?.n ?? 0 });
  });
