import { randomUUID } from 'node:crypto';
import { Hono } from 'hono';
import { createMiddleware } from 'hono/factory';
import * as v from 'valibot';
import { hook } from '../../src/engine/core/hook';
import type { CloudCopy, CloudRev } from '../../src/online/wire';
import { comesAfter } from '../../src/shell/turns';
import { type SignedIn, signedIn } from '../account/signed-in';
import { sql, tables } from '../core/database';
import { headingOf, savedFarm, written } from '../core/farm';
import { body, FARM_MOST, refuse, withFarm } from '../core/http';
import { limit } from '../core/limits';
import { bytes } from '../core/players';
import { settings } from '../core/settings';

tables(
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

const kept = sql<[number], { rev: string; data: string }>(
  'SELECT rev, data FROM solo_farms WHERE account = ?',
);
const revOf = sql<[number], CloudRev>('SELECT rev FROM solo_farms WHERE account = ?');
const keep = sql<[number, string, number, string]>(
  'INSERT OR REPLACE INTO solo_farms (account, rev, saved_at, data) VALUES (?, ?, ?, ?)',
);

/** Called when a player's farm was stored. */
export const farmKept = hook((_account: number, _farm: unknown): void => {});

const upload = v.object({
  data: savedFarm,
  /** older pages send the revision that the player has chosen to overwrite */
  baseRev: v.nullish(v.union([v.string(), v.number()])),
});

/** Downloads in a minute, by one account. */
const reads = limit(20, 60);
/** Uploads in a minute, by one account. */
const uploads = limit(20, 60);
const SLOWLY = 'Espere um pouco: a nuvem acabou de atender você.';

/** Counts an upload before its body is read. */
const mayUpload = createMiddleware<SignedIn>(async (c, next) => {
  const { id } = c.var.account;
  const size = Math.min(FARM_MOST, Number(c.req.header('content-length') ?? FARM_MOST));
  if (!uploads.take(id) || !bytes(id, size)) refuse(429, SLOWLY);
  await next();
});

export const saveRoutes = new Hono()
  .get('/save/solo', signedIn, (c) => {
    if (!reads.take(c.var.account.id)) refuse(429, SLOWLY);
    const copy = kept.one(c.var.account.id);
    if (!copy) refuse(404, 'Ainda não há fazenda na nuvem.');
    const { rev, data } = copy;
    const { build } = settings;
    return withFarm(c, data, { rev, build } satisfies Omit<CloudCopy, 'data'>);
  })
  .get('/save/solo/rev', signedIn, (c) =>
    c.json(revOf.one(c.var.account.id) ?? ({ rev: null } satisfies CloudRev)),
  )
  .put('/save/solo', signedIn, mayUpload, body(upload, FARM_MOST), (c) => {
    const { data, baseRev } = c.req.valid('json');
    const { id } = c.var.account;
    const now = kept.one(id);
    if (now && now.rev !== `${baseRev}` && !comesAfter(data, JSON.parse(now.data))) {
      refuse(409, 'A fazenda da nuvem mudou em outro aparelho.');
    }
    const rev = randomUUID();
    keep.run(id, rev, headingOf(data).savedAt, written(data));
    farmKept(id, data);
    return c.json({ rev });
  });
