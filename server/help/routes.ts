import { Hono } from 'hono';
import * as v from 'valibot';
import { integer } from '../../src/engine/core/outside';
import { decodeHelp, helpItemSchema } from '../../src/social/wire';
import { requireAccount, type SignedIn } from '../account/signed-in';
import { defineTables, inTransaction, newIdSql, sql } from '../core/database';
import { jsonBody, refuse } from '../core/http';
import { rateLimit } from '../core/limits';
import { DAY_MS } from '../people/people';
import { canVisit, isVisiting } from '../world/routes';

defineTables(
  'help',
  `CREATE TABLE helps (
    id INTEGER PRIMARY KEY AUTOINCREMENT,
    owner INTEGER NOT NULL REFERENCES accounts ON DELETE CASCADE,
    helper INTEGER NOT NULL REFERENCES accounts ON DELETE CASCADE,
    kind TEXT NOT NULL,
    key TEXT NOT NULL,
    detail TEXT,
    at INTEGER NOT NULL,
    -- the owner's farm has it, and is stored
    done INTEGER NOT NULL DEFAULT 0
  );
  CREATE INDEX helps_owner ON helps (owner, done);
  CREATE INDEX helps_helper ON helps (helper, at);
  -- the same thing is helped with once until the owner has it
  CREATE UNIQUE INDEX helps_once ON helps (owner, kind, key) WHERE NOT done`,
  // every fish has a unique key: sent again after the owner has received it, it is still the same fish
  `CREATE UNIQUE INDEX helps_fish ON helps (owner, key) WHERE kind = 'peixe'`,
  // several players may speed up the same building work
  `DROP INDEX helps_once;
  CREATE UNIQUE INDEX helps_once ON helps (owner, kind, key) WHERE NOT done AND kind <> 'obra';
  CREATE UNIQUE INDEX helps_work ON helps (owner, key, helper) WHERE NOT done AND kind = 'obra'`,
  'CREATE INDEX helps_done ON helps (at, helper) WHERE done',
);

interface Row {
  id: number;
  kind: string;
  key: string;
  detail: string | null;
  helper: number;
  nick: string;
}
const pendingHelp = sql<[number], Row>(
  `SELECT helps.id, kind, key, detail, helper, nick FROM helps JOIN accounts ON accounts.id = helper
  WHERE owner = ? AND NOT done ORDER BY helps.id LIMIT 400`,
);
const insertHelp = sql<[number, number, string, string, string | null, number]>(
  `INSERT OR IGNORE INTO helps (id, owner, helper, kind, key, detail, at)
  VALUES (${newIdSql('helps')}, ?, ?, ?, ?, ?, ?)`,
);
const markDelivered = sql<[number, number]>('UPDATE helps SET done = 1 WHERE id = ? AND owner = ?');
const helpCount = sql<[number, number, number], { n: number }>(
  'SELECT count(*) AS n FROM helps WHERE helper = ? AND owner = ? AND at > ?',
);
const deleteOldHelp = sql<[number]>('DELETE FROM helps WHERE done AND at < ?');

/** How often one player may help another in a day. */
const MAX_HELP_PER_DAY = 300;
/** Days after which delivered help is deleted. */
const DELIVERED_HELP_DAYS = 30;

/** Limits the fish that one player catches in ten minutes: the fastest one bites after twelve seconds. */
const fishLimit = rateLimit(50, 600);

const itemOf = ({ kind, key, detail }: Row) => ({
  t: kind,
  k: key,
  d: detail === null ? null : JSON.parse(detail),
});
const itemsSchema = v.object({
  itens: v.pipe(v.array(helpItemSchema), v.minLength(1), v.maxLength(40)),
});
const idsSchema = v.object({ ids: v.pipe(v.array(integer(1)), v.maxLength(400)) });

export const helpRoutes = new Hono<SignedIn>()
  .use('/ajuda/*', requireAccount)
  .get('/ajuda/pendentes', (c) => {
    const itens = pendingHelp
      .all(c.var.account.id)
      .map((row) => ({ id: row.id, ...itemOf(row), de: row.helper, nick: row.nick }));
    return c.json({ itens });
  })
  .get('/ajuda/de/:id{[0-9]+}', (c) => {
    const { id: me } = c.var.account;
    const owner = Number(c.req.param('id'));
    if (!canVisit(me, owner)) refuse(404, 'Essa fazenda está fechada para visitas.');
    const itens = pendingHelp.all(owner).map((row) => ({ ...itemOf(row), meu: row.helper === me }));
    return c.json({ itens });
  })
  .post('/ajuda/entregue', jsonBody(idsSchema), (c) => {
    const { ids } = c.req.valid('json');
    inTransaction(() => {
      for (const id of ids) markDelivered.run(id, c.var.account.id);
      deleteOldHelp.run(Date.now() - DELIVERED_HELP_DAYS * DAY_MS);
    });
    return c.json({});
  })
  .post('/ajuda/:id{[0-9]+}', jsonBody(itemsSchema), (c) => {
    const { id: me } = c.var.account;
    const owner = Number(c.req.param('id'));
    const { itens } = c.req.valid('json');
    if (!canVisit(me, owner)) refuse(403, 'Essa fazenda está fechada para visitas.');
    if (!isVisiting(me, owner)) refuse(403, 'Para ajudar, visite a fazenda primeiro.');
    const now = Date.now();
    let left = MAX_HELP_PER_DAY - (helpCount.one(me, owner, now - DAY_MS)?.n ?? 0);
    if (left <= 0) refuse(429, 'Você já ajudou muito essa fazenda hoje.');
    inTransaction(() => {
      for (const item of itens) {
        const { t, k, d } = item;
        if (left <= 0) break;
        if (!decodeHelp(item) || (t === 'peixe' && !fishLimit.take(me))) continue;
        left -= insertHelp.run(owner, me, t, k, d && JSON.stringify(d), now).changes;
      }
    });
    return c.json({});
  });
