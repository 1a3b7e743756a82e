import { Hono } from 'hono';
import * as v from 'valibot';
import { type AccountEnv, requireAccount } from '../account/account-middleware';
import { normalizeNick } from '../account/accounts';
import { defineTables, sql } from '../core/database';
import { farmResponse, jsonBody, refuse } from '../core/http';
import { burstLimit } from '../core/limits';
import { countReceivedFriendRequests } from '../friends/routes';
import {
  currentDayNumber,
  DAY_MS,
  FROM_PEOPLE_SQL,
  findPeople,
  findPerson,
  IS_FRIEND_OR_REQUESTED_SQL,
  idsBlockedEitherWay,
  isBlockedEitherWay,
  NOT_BLOCKED_SQL,
  type PersonRow,
  SELECT_PERSON_SQL,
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

// In the SQL below, `me` is the viewer, `p` a person (a row of `accounts`), and `f` that person's farm (a row of
// `people`).

/** End of a query for farms that can be visited. `house` is 0 for players who have never uploaded a farm. */
const OPEN_FARMS_SQL = `f.open = 1 AND f.house > 0 AND p.id <> me.id AND ${NOT_BLOCKED_SQL} ORDER BY f.played DESC LIMIT ?`;
const selectFriendsFarms = sql<[number, number], PersonRow>(
  `${SELECT_PERSON_SQL} ${FROM_PEOPLE_SQL} WHERE ${IS_FRIEND_OR_REQUESTED_SQL} AND friend = 'sim' AND ${OPEN_FARMS_SQL}`,
);
// With this order of tables, SQLite reads the index of the last played farms, and stops as soon as it has enough.
const selectLatestFarms = sql<[number, number], PersonRow>(
  `${SELECT_PERSON_SQL} FROM people f CROSS JOIN me CROSS JOIN accounts p ON p.id = f.account WHERE ${OPEN_FARMS_SQL}`,
);
/**
 * Returns players whose farms can be visited: first friends, then all others. Both are sorted by when they last played.
 */
function findPlayersToVisit(accountId: number, maxCount: number): PersonRow[] {
  const friendsToVisit = selectFriendsFarms.all(accountId, maxCount);
  const friendIds = new Set(friendsToVisit.map(({ id }) => id));
  const strangers = selectLatestFarms
    .all(accountId, maxCount + friendIds.size)
    .filter(({ id }) => !friendIds.has(id));
  return [...friendsToVisit, ...strangers].slice(0, maxCount);
}
const selectPeopleByName = sql<[number, string, number], PersonRow>(
  `${SELECT_PERSON_SQL} ${FROM_PEOPLE_SQL} WHERE p.id IN (
    SELECT id FROM accounts WHERE instr(name, ?) > 0 ORDER BY length(name) LIMIT 200
  ) AND p.id <> me.id AND ${NOT_BLOCKED_SQL}
  ORDER BY friend = 'sim' DESC, length(p.nick), f.played DESC LIMIT ?`,
);
const selectFarmAccess = sql<[number], { open: number; house: number }>(
  'SELECT open, house FROM people WHERE account = ?',
);
const updateFarmAccess = sql<[number, number]>(
  `INSERT INTO people (account, lvl, house, played, open) VALUES (?, 0, 0, 0, ?)
  ON CONFLICT (account) DO UPDATE SET open = excluded.open`,
);
/** Selects a farm without its owner's profile, because that contains the owner's purchases, which are private. */
const selectFarmForVisitor = sql<[number], { data: string }>(
  "SELECT json_remove(data, '$.profile') AS data FROM solo_farms WHERE account = ?",
);

const upsertVisit = sql<[number, number, number]>(
  `INSERT INTO visits (owner, visitor, at) VALUES (?, ?, ?)
  ON CONFLICT (owner, visitor) DO UPDATE SET at = excluded.at, seen = 0`,
);
const selectVisitAfter = sql<[number, number, number]>(
  'SELECT 1 FROM visits WHERE owner = ? AND visitor = ? AND at > ?',
);
const selectNewVisitCount = sql<[number], { n: number }>(
  'SELECT count(*) AS n FROM visits WHERE owner = ? AND NOT seen',
);
interface VisitRow extends PersonRow {
  /** when the visitor last loaded the farm, in ms */
  at: number;
  /** 1 if the owner has already seen the visit in the list */
  seen: number;
  /** 1 if the visitor has ever liked the farm */
  liked: number;
}
const selectVisitors = sql<[number], VisitRow>(
  `${SELECT_PERSON_SQL}, w.at, w.seen, EXISTS (SELECT 1 FROM likes WHERE owner = me.id AND by = p.id) AS liked
  ${FROM_PEOPLE_SQL} JOIN visits w ON w.visitor = p.id AND w.owner = me.id WHERE ${NOT_BLOCKED_SQL}
  ORDER BY friend = 'sim' DESC, w.at DESC LIMIT 100`,
);
const markVisitsSeen = sql<[number]>('UPDATE visits SET seen = 1 WHERE owner = ?');

const insertLike = sql<[number, number, number]>('INSERT OR IGNORE INTO likes VALUES (?, ?, ?)');
const selectLikeOfDay = sql<[number, number, number]>(
  'SELECT 1 FROM likes WHERE owner = ? AND by = ? AND day = ?',
);
const selectLikeCount = sql<[number], { n: number }>(
  'SELECT count(*) AS n FROM likes WHERE owner = ?',
);

/** A player's account id, and the value by which the ranking is sorted, such as the player's level. */
interface RankingEntry {
  id: number;
  value: number;
}
const UPLOADED_FARMS_SQL = '(SELECT * FROM people WHERE house > 0) f';
/** Creates a ranking's query. `valueAndTablesSql` is its part from the column `value` to the end of `GROUP BY`. */
const createRankingQuery = (valueAndTablesSql: string) =>
  sql<
    [number],
    RankingEntry
  >(`WITH week (since) AS (VALUES (?)) SELECT f.account AS id, ${valueAndTablesSql}
    ORDER BY value DESC, f.played DESC LIMIT 1000`);
/**
 * Queries of the rankings: by player level (`nivel`), by likes (`curtidas`), and by how often a player has helped on
 * other players' farms in the last week (`ajudas`).
 */
const RANKING_QUERIES = {
  nivel: createRankingQuery(`f.lvl AS value FROM week, ${UPLOADED_FARMS_SQL}`),
  curtidas:
    createRankingQuery(`count(*) AS value FROM week, likes JOIN ${UPLOADED_FARMS_SQL} ON f.account = owner
    GROUP BY owner`),
  // counts only help that has arrived on the owner's farm
  ajudas:
    createRankingQuery(`count(*) AS value FROM week, helps JOIN ${UPLOADED_FARMS_SQL} ON f.account = helper
    WHERE done AND at > since GROUP BY helper`),
} as const;
type RankingKind = keyof typeof RANKING_QUERIES;

/**
 * Maximum time for which a ranking stays cached, in ms. Without it, a ranking whose query was slow once, such as the
 * first one, would stay cached for too long.
 */
const MAX_RANKING_AGE = 10 * 60_000;
/** Cached rankings. Each stays cached for a thousand times as long as its query took. */
const rankingCache: Partial<Record<RankingKind, { expiryTime: number; ranking: RankingEntry[] }>> =
  {};
function getRanking(rankingKind: RankingKind): RankingEntry[] {
  const startTime = performance.now();
  const cachedRanking = rankingCache[rankingKind];
  if (cachedRanking && startTime < cachedRanking.expiryTime) return cachedRanking.ranking;
  const ranking = RANKING_QUERIES[rankingKind].all(Date.now() - 7 * DAY_MS);
  const endTime = performance.now();
  rankingCache[rankingKind] = {
    expiryTime: endTime + Math.min(1000 * (endTime - startTime), MAX_RANKING_AGE),
    ranking,
  };
  return ranking;
}
const MAX_SHOWN_IN_RANKING = 50;

const parseLimitedNumber = (text: string | undefined, maxNumber: number) =>
  Math.min(maxNumber, Math.max(1, Math.trunc(Number(text)) || maxNumber));

/** Counts a visit of an account. Returns false if there were too many: each visit sends a whole farm. */
const isWithinVisitLimit = burstLimit(0.2, 10);

export function canVisit(accountId: number, ownerId: number): boolean {
  const farm = selectFarmAccess.get(ownerId);
  return (
    ownerId !== accountId &&
    farm?.open === 1 &&
    farm.house > 0 &&
    !isBlockedEitherWay(accountId, ownerId)
  );
}

/** Hours after which a visit ends. */
const MAX_VISIT_HOURS = 12;

/** True if a player's visit to a farm hasn't ended yet. */
export const isVisiting = (accountId: number, ownerId: number) =>
  selectVisitAfter.get(ownerId, accountId, Date.now() - MAX_VISIT_HOURS * 3600_000) !== undefined;

export const worldRoutes = new Hono<AccountEnv>()
  .use('/mundo/*', requireAccount)
  // Returns up to `n` farms that can be visited, and the player's own farm with its numbers of new visits, friend
  // requests and likes. With the text `q`, searches players by nick instead.
  .get('/mundo', (context) => {
    const { id: accountId } = context.var.account;
    const maxCount = parseLimitedNumber(context.req.query('n'), 200);
    const searchText = normalizeNick((context.req.query('q') ?? '').trim().slice(0, 16));
    if (searchText)
      return context.json({
        gente: selectPeopleByName.all(accountId, searchText, maxCount).map(toPerson),
      });
    const ownPerson = findPerson(accountId, accountId);
    const ownStatus = {
      visitasNovas: selectNewVisitCount.get(accountId)?.n ?? 0,
      pedidos: countReceivedFriendRequests(accountId),
      curtidas: selectLikeCount.get(accountId)?.n ?? 0,
      aberta: selectFarmAccess.get(accountId)?.open !== 0,
    };
    const people = findPlayersToVisit(accountId, maxCount).map(toPerson);
    return context.json({
      eu: ownStatus,
      ...(ownPerson?.casa && { minha: { ...ownPerson, eu: true } }),
      gente: people,
    });
  })
  // numbers of new visits and friend requests
  .get('/mundo/novidades', (context) => {
    const { id: accountId } = context.var.account;
    return context.json({
      visitasNovas: selectNewVisitCount.get(accountId)?.n ?? 0,
      pedidos: countReceivedFriendRequests(accountId),
    });
  })
  // players who have visited the farm, with the time (`em`), whether they have liked it, and whether the visit is new
  .get('/mundo/visitas', (context) => {
    const { id: accountId } = context.var.account;
    const latestVisits = selectVisitors.all(accountId).sort((a, b) => b.at - a.at);
    const visits = latestVisits.map((row) => ({
      ...toPerson(row),
      em: row.at,
      curtiu: row.liked === 1,
      novo: !row.seen,
    }));
    markVisitsSeen.runOrLogError(accountId);
    return context.json({ curtidas: selectLikeCount.get(accountId)?.n ?? 0, visitas: visits });
  })
  // the first players of a ranking, and the player's own position (`eu.pos`), or 0 if the player isn't in the ranking
  .get('/mundo/ranking', (context) => {
    const { id: accountId } = context.var.account;
    const rankingKind = context.req.query('tipo') as RankingKind;
    if (!Object.hasOwn(RANKING_QUERIES, rankingKind)) refuse(400, 'Essa lista não existe.');
    const blockedIds = idsBlockedEitherWay(accountId);
    const visibleRanking = getRanking(rankingKind).filter(({ id }) => !blockedIds.has(id));
    const topEntries = visibleRanking.slice(0, MAX_SHOWN_IN_RANKING);
    const people = findPeople(accountId, new Set(topEntries.map(({ id }) => id)));
    const topPeople = topEntries.flatMap(({ id, value }) => {
      const person = people[id];
      return person ? { ...person, valor: value, eu: id === accountId } : [];
    });
    return context.json({
      eu: { pos: visibleRanking.findIndex(({ id }) => id === accountId) + 1 },
      top: topPeople,
    });
  })
  // opens the farm to visitors, or closes it
  .put('/mundo/privacidade', jsonBody(v.object({ aberta: v.boolean() })), (context) => {
    const { aberta: isOpenToVisitors } = context.req.valid('json');
    updateFarmAccess.run(context.var.account.id, isOpenToVisitors ? 1 : 0);
    return context.json({ aberta: isOpenToVisitors });
  })
  // visits a farm: returns it with its owner (`dono`), and whether the player has liked it today (`curti`)
  .get('/mundo/fazenda/:id{[0-9]+}', (context) => {
    const { id: accountId } = context.var.account;
    const ownerId = Number(context.req.param('id'));
    if (!isWithinVisitLimit(accountId)) refuse(429, 'Muitas visitas. Descanse um pouco.');
    const farm = canVisit(accountId, ownerId) ? selectFarmForVisitor.get(ownerId) : undefined;
    const owner = findPerson(accountId, ownerId);
    if (!farm || !owner) refuse(404, 'Essa fazenda está fechada para visitas.');
    upsertVisit.runOrLogError(ownerId, accountId, Date.now());
    const hasLikedToday = selectLikeOfDay.get(ownerId, accountId, currentDayNumber()) !== undefined;
    return farmResponse(context, farm.data, { dono: { ...owner, curti: hasLikedToday } });
  })
  // likes a farm, and returns its number of likes
  .post('/mundo/curtir/:id{[0-9]+}', (context) => {
    const { id: accountId } = context.var.account;
    const ownerId = Number(context.req.param('id'));
    if (!canVisit(accountId, ownerId)) refuse(404, 'Essa fazenda está fechada para visitas.');
    if (!isVisiting(accountId, ownerId)) refuse(403, 'Para curtir, visite a fazenda primeiro.');
    insertLike.run(ownerId, accountId, currentDayNumber());
    return context.json({ curtidas: selectLikeCount.get(ownerId)?.n ?? 0 });
  });
