import { randomUUID } from 'node:crypto';
import { Hono } from 'hono';
import * as v from 'valibot';
import type { CloudCopy } from '../../src/online/wire';
import { signedIn } from '../account/signed-in';
import { sql, tables } from '../core/database';
import { headingOf, savedFarm } from '../core/farm';
import { body, refuse } from '../core/http';

tables(
  'saves',
  `CREATE TABLE solo_farms (
    account INTEGER PRIMARY KEY REFERENCES accounts ON DELETE CASCADE,
    rev TEXT NOT NULL,
    saved_at INTEGER NOT NULL,
    data TEXT NOT NULL
  )`,
);

const kept = sql<[number], { rev: string; saved_at: number; data: string }>(
  'SELECT rev, saved_at, data FROM solo_farms WHERE account = ?',
);
const revOf = sql<[number], { rev: string }>('SELECT rev FROM solo_farms WHERE account = ?');
const keep = sql<[number, string, number, string]>(
  'INSERT OR REPLACE INTO solo_farms (account, rev, saved_at, data) VALUES (?, ?, ?, ?)',
);

const upload = v.object({
  data: savedFarm,
  baseRev: v.nullish(v.union([v.string(), v.number()]), null),
  force: v.optional(v.boolean(), false),
});

export const saveRoutes = new Hono()
  .get('/save/solo', signedIn, (c) => {
    const copy = kept.one(c.var.account.id);
    if (!copy) refuse(404, 'Ainda não há fazenda na nuvem.');
    const { rev, saved_at: savedAt, data } = copy;
    return c.json({ data: JSON.parse(data), rev, savedAt } satisfies CloudCopy);
  })
  .put('/save/solo', signedIn, body(upload), (c) => {
    const { data, baseRev, force } = c.req.valid('json');
    const { id } = c.var.account;
    const now = revOf.one(id);
    if (now && now.rev !== baseRev && !force) {
      refuse(409, 'A fazenda da nuvem mudou em outro aparelho.');
    }
    const rev = randomUUID();
    keep.run(id, rev, headingOf(data).savedAt, JSON.stringify(data));
    return c.json({ rev });
  });
