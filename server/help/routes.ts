import { Hono } from 'hono';
import * as v from 'valibot';
import { integer } from '../../src/engine/core/schemas';
import { decodeHelp, helpItemSchema } from '../../src/social/wire';
import { type AccountEnv, requireAccount } from '../account/account-middleware';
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
    -- the thing that was helped with, such as a bed
    key TEXT NOT NULL,
    detail TEXT,
    at INTEGER NOT NULL,
    -- 1 when the help has arrived on the owner's farm
    done INTEGER NOT NULL DEFAULT 0
  );
  CREATE INDEX helps_owner ON helps (owner, done);
  CREATE INDEX helps_helper ON helps (helper, at);
  -- nobody can help with the same thing again before the help has arrived on the owner's farm
  CREATE UNIQUE INDEX helps_once ON helps (owner, kind, key) WHERE NOT done`,
  // Visitors can catch fish for the owner. If the visitor's page gets no response, it sends a fish again. Each fish has
  // a unique key, so it isn't counted twice, even if the owner has received it meanwhile.
  `CREATE UNIQUE INDEX helps_fish ON helps (owner, key) WHERE kind = 'peixe'`,
  // several players may speed up the same construction work, but each only once
  `DROP INDEX helps_once;
  CREATE UNIQUE INDEX helps_once ON helps (owner, kind, key) WHERE NOT done AND kind <> 'obra';
  CREATE UNIQUE INDEX helps_work ON helps (owner, key, helper) WHERE NOT done AND kind = 'obra'`,
  'CREATE INDEX helps_done ON helps (at, helper) WHERE done',
);

/** What a visitor has done to help on a farm, such as watering a bed. The owner's farm hasn't received it yet. */
interface HelpRow {
  id: number;
  kind: string;
  key: string;
  /** what else describes the help, such as the kind of fish, as JSON */
  detail: string | null;
  /** account id */
  helper: number;
  /** the helper's nick */
  nick: string;
}
const selectUndeliveredHelp = sql<[number], HelpRow>(
  `SELECT helps.id, kind, key, detail, helper, nick FROM helps JOIN accounts ON accounts.id = helper
  WHERE owner = ? AND NOT done ORDER BY helps.id LIMIT 400`,
);
const insertHelp = sql<[number, number, string, string, string | null, number]>(
  `INSERT OR IGNORE INTO helps (id, owner, helper, kind, key, detail, at)
  VALUES (${newIdSql('helps')}, ?, ?, ?, ?, ?, ?)`,
);
const markHelpDelivered = sql<[number, number]>(
  'UPDATE helps SET done = 1 WHERE id = ? AND owner = ?',
);
const selectHelpCount = sql<[number, number, number], { n: number }>(
  'SELECT count(*) AS n FROM helps WHERE helper = ? AND owner = ? AND at > ?',
);
const deleteOldHelp = sql<[number]>('DELETE FROM helps WHERE done AND at < ?');

/** Maximum number of things that one player may help with on another's farm in a day. */
const MAX_HELP_PER_DAY = 300;
/** Days after which the server deletes help that has arrived on the owner's farm. */
const DELIVERED_HELP_DAYS = 30;

/** Fish that one player may catch for others in ten minutes. The fastest fish bites after twelve seconds. */
const fishLimit = rateLimit(50, 600);

/** Returns help as pages receive it: `t` is its kind, `k` its key, and `d` its detail. */
const toHelpItem = ({ kind, key, detail }: HelpRow) => ({
  t: kind,
  k: key,
  d: detail === null ? null : JSON.parse(detail),
});
const helpItemsSchema = v.object({
  itens: v.pipe(v.array(helpItemSchema), v.minLength(1), v.maxLength(40)),
});
const helpIdsSchema = v.object({ ids: v.pipe(v.array(integer(1)), v.maxLength(400)) });

export const helpRoutes = new Hono<AccountEnv>()
  .use('/ajuda/*', requireAccount)
  // what visitors have done on the player's farm, such as watering beds, and the farm hasn't received yet; `de` is the
  // visitor's account id
  .get('/ajuda/pendentes', (context) => {
    const helpItems = selectUndeliveredHelp
      .all(context.var.account.id)
      .map((row) => ({ id: row.id, ...toHelpItem(row), de: row.helper, nick: row.nick }));
    return context.json({ itens: helpItems });
  })
  // help that a visited farm hasn't received yet; `meu` says whether it is the player's own
  .get('/ajuda/de/:id{[0-9]+}', (context) => {
    const { id: accountId } = context.var.account;
    const ownerId = Number(context.req.param('id'));
    if (!canVisit(accountId, ownerId)) refuse(404, 'Essa fazenda está fechada para visitas.');
    const helpItems = selectUndeliveredHelp
      .all(ownerId)
      .map((row) => ({ ...toHelpItem(row), meu: row.helper === accountId }));
    return context.json({ itens: helpItems });
  })
  // marks visitors' help, such as watered beds, as delivered; the owner's page sends this after it has applied the help
  // to the farm, and uploaded the farm
  .post('/ajuda/entregue', jsonBody(helpIdsSchema), (context) => {
    const { ids } = context.req.valid('json');
    inTransaction(() => {
      for (const id of ids) markHelpDelivered.run(id, context.var.account.id);
      deleteOldHelp.run(Date.now() - DELIVERED_HELP_DAYS * DAY_MS);
    });
    return context.json({});
  })
  // stores how a visitor has helped on a farm, for example by watering beds, until the owner's page fetches it
  .post('/ajuda/:id{[0-9]+}', jsonBody(helpItemsSchema), (context) => {
    const { id: accountId } = context.var.account;
    const ownerId = Number(context.req.param('id'));
    const { itens: helpItems } = context.req.valid('json');
    if (!canVisit(accountId, ownerId)) refuse(403, 'Essa fazenda está fechada para visitas.');
    if (!isVisiting(accountId, ownerId)) refuse(403, 'Para ajudar, visite a fazenda primeiro.');
    const now = Date.now();
    let remainingHelp =
      MAX_HELP_PER_DAY - (selectHelpCount.get(accountId, ownerId, now - DAY_MS)?.n ?? 0);
    if (remainingHelp <= 0) refuse(429, 'Você já ajudou muito essa fazenda hoje.');
    inTransaction(() => {
      for (const item of helpItems) {
        const { t: kind, k: key, d: detail } = item;
        if (remainingHelp <= 0) break;
        if (!decodeHelp(item) || (kind === 'peixe' && !fishLimit.take(accountId))) continue;
        remainingHelp -= insertHelp.run(
          ownerId,
          accountId,
          kind,
          key,
          detail && JSON.stringify(detail),
          now,
        ).changes;
      }
    });
    return context.json({});
  });
