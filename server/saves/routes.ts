import { randomUUID } from 'node:crypto';
import { Hono } from 'hono';
import { createMiddleware } from 'hono/factory';
import * as v from 'valibot';
import { hook } from '../../src/engine/core/hook';
import type { CloudCopy, CloudRev } from '../../src/online/wire';
import { isReplacementFor } from '../../src/shell/turns';
import { requireAccount, type SignedIn } from '../account/signed-in';
import { defineTables, sql } from '../core/database';
import { farmToJson, readSummary, savedFarmSchema } from '../core/farm';
import { farmResponse, jsonBody, MAX_FARM_BYTES, refuse } from '../core/http';
import { rateLimit } from '../core/limits';
import { canSendBytes } from '../core/players';
import { settings } from '../core/settings';

defineTables(
  'saves',
  `CREATE TABLE solo_farms (
    account INTEGER PRIMARY KEY REFERENCES accounts ON DELETE CASCADE,
    rev TEXT NOT NULL,
    saved_at INTEGER NOT NULL,
    data TEXT NOT NULL
  )`,
  // the revision from which the player went on, and the session that sent the farm
  'ALTER TABLE solo_farms ADD COLUMN base TEXT',
  'ALTER TABLE solo_farms ADD COLUMN sender TEXT',
  'ALTER TABLE solo_farms ADD COLUMN nth INTEGER NOT NULL DEFAULT 0',
  // the last accepted upload of each session: the farm that is stored now continues it
  `CREATE TABLE solo_uploads (
    sender TEXT PRIMARY KEY REFERENCES sessions ON DELETE CASCADE,
    rev TEXT NOT NULL
  )`,
  // a farm itself contains what tells which of two is newer
  `DROP TABLE solo_uploads;
  ALTER TABLE solo_farms DROP COLUMN base;
  ALTER TABLE solo_farms DROP COLUMN sender;
  ALTER TABLE solo_farms DROP COLUMN nth`,
);

const storedFarm = sql<[number], { rev: string; data: string }>(
  'SELECT rev, data FROM solo_farms WHERE account = ?',
);
const revOf = sql<[number], CloudRev>('SELECT rev FROM solo_farms WHERE account = ?');
const updateFarm = sql<[number, string, number, string]>(
  'INSERT OR REPLACE INTO solo_farms (account, rev, saved_at, data) VALUES (?, ?, ?, ?)',
);

/** Called when a player's farm was stored. */
export const farmStored = hook((_account: number, _farm: unknown): void => {});

const uploadSchema = v.object({
  data: savedFarmSchema,
  /** older pages send the revision that the player has chosen to overwrite */
  baseRev: v.nullish(v.union([v.string(), v.number()])),
});

/** Downloads in a minute, by one account. */
const downloadLimit = rateLimit(20, 60);
/** Uploads in a minute, by one account. */
const uploadLimit = rateLimit(20, 60);
const TOO_OFTEN_TEXT = 'Espere um pouco: a nuvem acabou de atender você.';

/** Counts an upload before its body is read. */
const countUpload = createMiddleware<SignedIn>(async (c, next) => {
  const { id } = c.var.account;
  const size = Math.min(MAX_FARM_BYTES, Number(c.req.header('content-length') ?? MAX_FARM_BYTES));
  if (!uploadLimit.take(id) || !canSendBytes(id, size)) refuse(429, TOO_OFTEN_TEXT);
  await next();
});

export const saveRoutes = new Hono()
  .get('/save/solo', requireAccount, (c) => {
    if (!downloadLimit.take(c.var.account.id)) refuse(429, TOO_OFTEN_TEXT);
    const copy = storedFarm.one(c.var.account.id);
    if (!copy) refuse(404, 'Ainda não há fazenda na nuvem.');
    const { rev, data } = copy;
    const { build } = settings;
    return farmResponse(c, data, { rev, build } satisfies Omit<CloudCopy, 'data'>);
  })
  .get('/save/solo/rev', requireAccount, (c) =>
    c.json(revOf.one(c.var.account.id) ?? ({ rev: null } satisfies CloudRev)),
  )
  .put('/save/solo', requireAccount, countUpload, jsonBody(uploadSchema, MAX_FARM_BYTES), (c) => {
    const { data, baseRev } = c.req.valid('json');
    const { id } = c.var.account;
    const current = storedFarm.one(id);
    if (
      current &&
      current.rev !== `${baseRev}` &&
      !isReplacementFor(data, JSON.parse(current.data))
    ) {
      refuse(409, 'A fazenda da nuvem mudou em outro aparelho.');
    }
    const rev = randomUUID();
    updateFarm.run(id, rev, readSummary(data).savedAt, farmToJson(data));
    farmStored(id, data);
    return c.json({ rev });
  });
