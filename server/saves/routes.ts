import { randomUUID } from 'node:crypto';
import { Hono } from 'hono';
import { createMiddleware } from 'hono/factory';
import * as v from 'valibot';
import { hook } from '../../src/engine/core/hook';
import { text, whole } from '../../src/engine/core/outside';
import type { CloudCopy, CloudRev } from '../../src/online/wire';
import { hashed } from '../account/accounts';
import { type SignedIn, signedIn, tokenOf } from '../account/signed-in';
import { atOnce, sql, tables } from '../core/database';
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
  // what the upload was made from, and by which sign-in
  'ALTER TABLE solo_farms ADD COLUMN base TEXT',
  'ALTER TABLE solo_farms ADD COLUMN sender TEXT',
  'ALTER TABLE solo_farms ADD COLUMN nth INTEGER NOT NULL DEFAULT 0',
  // the last upload of each device that was taken: whatever is kept now continues from it
  `CREATE TABLE solo_uploads (
    sender TEXT PRIMARY KEY REFERENCES sessions ON DELETE CASCADE,
    rev TEXT NOT NULL
  )`,
);

const kept = sql<[number], { rev: string; saved_at: number; data: string }>(
  'SELECT rev, saved_at, data FROM solo_farms WHERE account = ?',
);
interface Kept {
  rev: string;
  base: string | null;
  sender: string | null;
  nth: number;
}
const last = sql<[number], Kept>('SELECT rev, base, sender, nth FROM solo_farms WHERE account = ?');
const keep = sql<[number, string, number, string, string | null, string, number]>(
  `INSERT OR REPLACE INTO solo_farms (account, rev, saved_at, data, base, sender, nth)
  VALUES (?, ?, ?, ?, ?, ?, ?)`,
);
const take = sql<[string, string]>(
  'INSERT OR REPLACE INTO solo_uploads (sender, rev) VALUES (?, ?)',
);
const taken = sql<[string], { rev: string }>('SELECT rev FROM solo_uploads WHERE sender = ?');

/** A player's farm was kept: others tell of it. */
export const farmKept = hook((_account: number, _farm: unknown): void => {});

const upload = v.object({
  data: savedFarm,
  baseRev: v.nullish(v.union([v.string(), v.number()]), null),
  force: v.optional(v.boolean(), false),
  /** which upload of that device it is: its clock may be set back */
  nth: whole(1),
  /** what it is called from now on: the device knows it even if the answer is lost */
  rev: v.optional(text(80)),
});

/** In a minute, by one account. */
const reads = limit(20, 60);
const uploads = limit(20, 60);
const SLOWLY = 'Espere um pouco: a nuvem acabou de atender você.';

/** Counts an upload before anything of the farm is read. */
export const mayUpload = createMiddleware<SignedIn>(async (c, next) => {
  if (c.req.method !== 'PUT') return next();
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
    const { rev, saved_at: savedAt, data } = copy;
    const yours = taken.one(hashed(tokenOf(c)))?.rev ?? null;
    const { build } = settings;
    return withFarm(c, data, { rev, savedAt, yours, build } satisfies Omit<CloudCopy, 'data'>);
  })
  .get('/save/solo/rev', signedIn, (c) =>
    c.json({ rev: last.one(c.var.account.id)?.rev ?? null } satisfies CloudRev),
  )
  .put('/save/solo', signedIn, body(upload), (c) => {
    const { data, baseRev, force, nth, rev = randomUUID() } = c.req.valid('json');
    const { id } = c.var.account;
    const base = baseRev === null ? null : String(baseRev);
    const sender = hashed(tokenOf(c));
    const now = last.one(id);
    if (now && now.rev !== base && !force) {
      // a page that closes sends its farm while an earlier upload is still on its way
      if (now.base !== base || now.sender !== sender) {
        refuse(409, 'A fazenda da nuvem mudou em outro aparelho.');
      }
      if (nth <= now.nth) return c.json({ rev: now.rev }); // it has been overtaken
    }
    atOnce(() => {
      take.run(sender, rev);
      keep.run(id, rev, headingOf(data).savedAt, written(data), base, sender, nth);
    });
    farmKept(id, data);
    return c.json({ rev });
  });
