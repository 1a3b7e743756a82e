import { Hono } from 'hono';
import * as v from 'valibot';
import { normalizeNick } from '../account/accounts';
import { requireAccount, type SignedIn } from '../account/signed-in';
import { defineTables, sql } from '../core/database';
import { farmResponse, jsonBody, refuse } from '../core/http';
import { burstLimit } from '../core/limits';
import { countRequests } from '../friends/routes';
import {
  blockedAccountsOf,
  DAY_MS,
  FROM_PEOPLE,
  findPeople,
  findPerson,
  hasBlockBetween,
  IS_KNOWN_SQL,
  NOT_BLOCKED_SQL,
  type PersonRow,
  SELECT_PERSON,
  today,
  toPerson,
} from '../people/people';

defineTables(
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
const OPEN_FARMS_SQL = `f.open = 1 AND f.house > 0 AND p.id <> me.id AND ${NOT_BLOCKED_SQL} ORDER BY f.played DESC LIMIT ?`;
const friendsFarms = sql<[number, number], PersonRow>(
  `${SELECT_PERSON} ${FROM_PEOPLE} WHERE ${IS_KNOWN_SQL} AND friend = 'sim' AND ${OPEN_FARMS_SQL}`,
);
// in this order SQLite reads the index of who has played last, and stops when there are enough
const latestFarms = sql<[number, number], PersonRow>(
  `${SELECT_PERSON} FROM people f CROSS JOIN me CROSS JOIN accounts p ON p.id = f.account WHERE ${OPEN_FARMS_SQL}`,
);
function findFarms(me: number, n: number): PersonRow[] {
  const friends = friendsFarms.all(me, n);
  const known = new Set(friends.map(({ id }) => id));
  const others = latestFarms.all(me, n + known.size).filter(({ id }) => !known.has(id));
  return [...friends, ...others].slice(0, n);
}
const peopleByName = sql<[number, string, number], PersonRow>(
  `${SELECT_PERSON} ${FROM_PEOPLE} WHERE p.id IN (
    SELECT id FROM accounts WHERE instr(name, ?) > 0 ORDER BY length(name) LIMIT 200
  ) AND p.id <> me.id AND ${NOT_BLOCKED_SQL}
  ORDER BY friend = 'sim' DESC, length(p.nick), f.played DESC LIMIT ?`,
);
const farmAccess = sql<[number], { open: number; house: number }>(
  'SELECT open, house FROM people WHERE account = ?',
);
const updateOpen = sql<[number, number]>(
  `INSERT INTO people (account, lvl, house, played, open) VALUES (?, 0, 0, 0, ?)
  ON CONFLICT (account) DO UPDATE SET open = excluded.open`,
);
/** A farm without its owner's profile: a visitor keeps his own, and the owner's purchases are private. */
const farmForVisitor = sql<[number], { data: string }>(
  "SELECT json_remove(data, '$.profile') AS data FROM solo_farms WHERE account = ?",
);

const saveVisit = sql<[number, number, number]>(
  `INSERT INTO visits (owner, visitor, at) VALUES (?, ?, ?)
  ON CONFLICT (owner, visitor) DO UPDATE SET at = excluded.at, seen = 0`,
);
const visitSince = sql<[number, number, number]>(
  'SELECT 1 FROM visits WHERE owner = ? AND visitor = ? AND at > ?',
);
const newVisitCount = sql<[number], { n: number }>(
  'SELECT count(*) AS n FROM visits WHERE owner = ? AND NOT seen',
);
interface VisitRow extends PersonRow {
  at: number;
  seen: number;
  liked: number;
}
const visitors = sql<[number], VisitRow>(
  `${SELECT_PERSON}, w.at, w.seen, EXISTS (SELECT 1 FROM likes WHERE owner = me.id AND by = p.id) AS liked
  ${FROM_PEOPLE} JOIN visits w ON w.visitor = p.id AND w.owner = me.id WHERE ${NOT_BLOCKED_SQL}
  ORDER BY friend = 'sim' DESC, w.at DESC LIMIT 100`,
);
const markVisitsSeen = sql<[number]>('UPDATE visits SET seen = 1 WHERE owner = ?');

const insertLike = sql<[number, number, number]>('INSERT OR IGNORE INTO likes VALUES (?, ?, ?)');
const likedToday = sql<[number, number, number]>(
  'SELECT 1 FROM likes WHERE owner = ? AND by = ? AND day = ?',
);
const likeCount = sql<[number], { n: number }>('SELECT count(*) AS n FROM likes WHERE owner = ?');

interface Ranked {
  id: number;
  value: number;
}
const FARMS_SQL = '(SELECT * FROM people WHERE house > 0) f';
const rankingQuery = (from: string) =>
  sql<[number], Ranked>(`WITH week (since) AS (VALUES (?)) SELECT f.account AS id, ${from}
    ORDER BY value DESC, f.played DESC LIMIT 1000`);
const RANKINGS = {
  nivel: rankingQuery(`f.lvl AS value FROM week, ${FARMS_SQL}`),
  curtidas: rankingQuery(`count(*) AS value FROM week, likes JOIN ${FARMS_SQL} ON f.account = owner
    GROUP BY owner`),
  // counts help that the owner has received
  ajudas: rankingQuery(`count(*) AS value FROM week, helps JOIN ${FARMS_SQL} ON f.account = helper
    WHERE done AND at > since GROUP BY helper`),
} as const;
type RankingKind = keyof typeof RANKINGS;

/** Maximum age of a ranking, in ms: the first count after a start is slow, and would be kept too long. */
const MAX_RANKING_AGE = 10 * 60_000;
/** Rankings that were counted already. Each is kept a thousand times as long as it took to count. */
const rankingCache: Partial<Record<RankingKind, { until: number; all: Ranked[] }>> = {};
function getRanking(kind: RankingKind): Ranked[] {
  const begun = performance.now();
  const known = rankingCache[kind];
  if (known && begun < known.until) return known.all;
  const all = RANKINGS[kind].all(Date.now() - 7 * DAY_MS);
  const end = performance.now();
  rankingCache[kind] = { until: end + Math.min(1000 * (end - begun), MAX_RANKING_AGE), all };
  return all;
}
const TOP_COUNT = 50;

const limitedNumber = (text: string | undefined, most: number) =>
  Math.min(most, Math.max(1, Math.trunc(Number(text)) || most));

/** Limits visits by account: each one sends a whole farm. */
const canFetchFarm = burstLimit(0.2, 10);

export function canVisit(me: number, owner: number): boolean {
  const farm = farmAccess.one(owner);
  return owner !== me && farm?.open === 1 && farm.house > 0 && !hasBlockBetween(me, owner);
}

/** Hours after which a visit is over. */
const VISIT_HOURS = 12;

/** True if a player is still visiting a farm. */
export const isVisiting = (me: number, owner: number) =>
  visitSince.one(owner, me, Date.now() - VISIT_HOURS * 3600_000) !== undefined;

export const worldRoutes = new Hono<SignedIn>()
  .use('/mundo/*', requireAccount)
  .get('/mundo', (c) => {
    const { id: me } = c.var.account;
    const n = limitedNumber(c.req.query('n'), 200);
    const q = normalizeNick((c.req.query('q') ?? '').trim().slice(0, 16));
    if (q) return c.json({ gente: peopleByName.all(me, q, n).map(toPerson) });
    const mine = findPerson(me, me);
    const eu = {
      visitasNovas: newVisitCount.one(me)?.n ?? 0,
      pedidos: countRequests(me),
      curtidas: likeCount.one(me)?.n ?? 0,
      aberta: farmAccess.one(me)?.open !== 0,
    };
    const gente = findFarms(me, n).map(toPerson);
    return c.json({ eu, ...(mine?.casa && { minha: { ...mine, eu: true } }), gente });
  })
  .get('/mundo/novidades', (c) => {
    const { id: me } = c.var.account;
    return c.json({ visitasNovas: newVisitCount.one(me)?.n ?? 0, pedidos: countRequests(me) });
  })
  .get('/mundo/visitas', (c) => {
    const { id: me } = c.var.account;
    const latest = visitors.all(me).sort((a, b) => b.at - a.at);
    const visitas = latest.map((row) => ({
      ...toPerson(row),
      em: row.at,
      curtiu: row.liked === 1,
      novo: !row.seen,
    }));
    markVisitsSeen.note(me);
    return c.json({ curtidas: likeCount.one(me)?.n ?? 0, visitas });
  })
  .get('/mundo/ranking', (c) => {
    const { id: me } = c.var.account;
    const kind = c.req.query('tipo') as RankingKind;
    if (!Object.hasOwn(RANKINGS, kind)) refuse(400, 'Essa lista não existe.');
    const others = blockedAccountsOf(me);
    const all = getRanking(kind).filter(({ id }) => !others.has(id));
    const first = all.slice(0, TOP_COUNT);
    const people = findPeople(me, new Set(first.map(({ id }) => id)));
    const top = first.flatMap(({ id, value }) => {
      const who = people[id];
      return who ? { ...who, valor: value, eu: id === me } : [];
    });
    return c.json({ eu: { pos: all.findIndex(({ id }) => id === me) + 1 }, top });
  })
  .put('/mundo/privacidade', jsonBody(v.object({ aberta: v.boolean() })), (c) => {
    const { aberta } = c.req.valid('json');
    updateOpen.run(c.var.account.id, aberta ? 1 : 0);
    return c.json({ aberta });
  })
  .get('/mundo/fazenda/:id{[0-9]+}', (c) => {
    const { id: me } = c.var.account;
    const owner = Number(c.req.param('id'));
    if (!canFetchFarm(me)) refuse(429, 'Muitas visitas. Descanse um pouco.');
    const farm = canVisit(me, owner) ? farmForVisitor.one(owner) : undefined;
    const dono = findPerson(me, owner);
    if (!farm || !dono) refuse(404, 'Essa fazenda está fechada para visitas.');
    saveVisit.note(owner, me, Date.now());
    const curti = likedToday.one(owner, me, today()) !== undefined;
    return farmResponse(c, farm.data, { dono: { ...dono, curti } });
  })
  .post('/mundo/curtir/:id{[0-9]+}', (c) => {
    const { id: me } = c.var.account;
    const owner = Number(c.req.param('id'));
    if (!canVisit(me, owner)) refuse(404, 'Essa fazenda está fechada para visitas.');
    if (!isVisiting(me, owner)) refuse(403, 'Para curtir, visite a fazenda primeiro.');
    insertLike.run(owner, me, today());
    return c.json({ curtidas: likeCount.one(owner)?.n ?? 0 });
  });
