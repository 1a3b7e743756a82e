import { Hono } from 'hono';
import { createMiddleware } from 'hono/factory';
import * as v from 'valibot';
import { integer, text } from '../../src/engine/core/outside';
import type { MaybeSignedIn } from '../account/signed-in';
import { defineTables, newIdSql, sql } from '../core/database';
import { jsonBody, queryNumber, refuse, requestHousehold } from '../core/http';
import { rateLimit } from '../core/limits';

// Players' suggestions and requests for help, and notices to players. Neither needs an account.

defineTables(
  'letters',
  `CREATE TABLE notices (
    id INTEGER PRIMARY KEY AUTOINCREMENT,
    -- none: to everybody
    account INTEGER REFERENCES accounts ON DELETE CASCADE,
    title TEXT NOT NULL,
    text TEXT NOT NULL,
    at INTEGER NOT NULL
  );
  CREATE INDEX notices_account ON notices (account);
  CREATE TABLE notices_seen (
    notice INTEGER NOT NULL REFERENCES notices ON DELETE CASCADE,
    account INTEGER NOT NULL REFERENCES accounts ON DELETE CASCADE,
    PRIMARY KEY (notice, account)
  );
  CREATE TABLE suggestions (
    id INTEGER PRIMARY KEY AUTOINCREMENT,
    account INTEGER REFERENCES accounts ON DELETE CASCADE,
    -- sugestao, suporte
    kind TEXT NOT NULL,
    title TEXT NOT NULL,
    text TEXT NOT NULL,
    -- a JPEG, in base 64
    photo TEXT,
    client TEXT NOT NULL,
    at INTEGER NOT NULL
  )`,
  'CREATE INDEX suggestions_photos ON suggestions (at) WHERE photo IS NOT NULL',
  'CREATE INDEX notices_seen_account ON notices_seen (account, notice)',
);

interface Notice {
  id: number;
  title: string;
  text: string;
}
/** Days for which a notice to everybody is shown. */
const NOTICE_DAYS = 30;
/** Notices that an account hasn't seen yet; of those to everybody, only the ones written since the account exists. */
const unseenNotices = sql<[number, number], Notice>(
  `SELECT n.id, title, text FROM accounts me, notices n
  WHERE me.id = ? AND (account = me.id OR (account IS NULL AND at > max(?, since)))
  AND n.id NOT IN (SELECT notice FROM notices_seen WHERE account = me.id) ORDER BY n.id LIMIT 20`,
);
const noticesAfter = sql<[number, number], Notice>(
  `SELECT id, title, text FROM notices WHERE account IS NULL AND id > ? AND at > ?
  ORDER BY id LIMIT 20`,
);
const newestNotice = sql<[], { id: number | null }>('SELECT max(id) AS id FROM notices');
const markNoticeSeen = sql<[number, number, number]>(
  `INSERT OR IGNORE INTO notices_seen (notice, account)
  SELECT id, ? FROM notices WHERE id = ? AND (account IS NULL OR account = ?)`,
);
const insertNotice = sql<[number | null, string, string, number]>(
  `INSERT INTO notices (id, account, title, text, at) VALUES (${newIdSql('notices')}, ?, ?, ?, ?)`,
);
/** Writes a notice to one player, or to everybody if `account` is null. */
export const sendNotice = (account: number | null, text: string, title = '') =>
  void insertNotice.run(account, title, text, Date.now());

const insertLetter = sql<[number | null, string, string, string, string | null, string, number]>(
  `INSERT INTO suggestions (account, kind, title, text, photo, client, at)
  VALUES (?, ?, ?, ?, ?, ?, ?)`,
);

const photoCount = sql<[number], { n: number }>(
  'SELECT count(*) AS n FROM suggestions WHERE photo IS NOT NULL AND at > ?',
);
/** Photos that are accepted in a day, from all players together: about 80 MB. */
const MAX_PHOTOS_PER_DAY = 100;
/**
 * Photos in a day from one household. It can't send more than are left for everybody else, so that nobody with many
 * accounts uses all of them up.
 */
const photoLimit = rateLimit(MAX_PHOTOS_PER_DAY, 24 * 3600);

/** Letters in a day, from one account, or from one household without an account. */
const letterLimit = rateLimit(5, 24 * 3600);
/** Attempts in an hour. Letters that are refused don't count for the limit above, but they, too, cost time. */
const attemptLimit = rateLimit(30, 3600);

/** Counts a letter before its body is read. */
const countLetter = createMiddleware<MaybeSignedIn>(async (c, next) => {
  const sender = c.var.account?.id ?? requestHousehold(c);
  if (!attemptLimit.take(sender) || !letterLimit.take(sender)) {
    refuse(429, 'Você já mandou bastante por hoje. Obrigado! Amanhã tem mais.');
  }
  await next();
  if (!c.res.ok) letterLimit.giveBack(sender);
});

/** Maximum size of a letter with its photo, in bytes. */
const MAX_LETTER_BYTES = 800 * 1024;
const photoSchema = v.pipe(v.string(), v.regex(/^data:image\/jpeg;base64,[\w+/]+=*$/));
const letterSchema = v.object({
  tipo: v.picklist(['sugestao', 'suporte']),
  // longer than the page allows: it counts an emoji as one character, and `maxLength` counts several
  titulo: v.pipe(v.string(), v.trim(), v.minLength(3), v.maxLength(240)),
  texto: v.pipe(v.string(), v.trim(), v.minLength(5), v.maxLength(8000)),
  foto: v.optional(photoSchema),
  plataforma: v.optional(text(20), ''),
  build: v.optional(integer(), 0),
});

export const letterRoutes = new Hono<MaybeSignedIn>()
  .get('/mensagens', (c) => {
    const me = c.var.account;
    const since = Date.now() - NOTICE_DAYS * 24 * 3600_000;
    // without an account only the device knows what it has shown; a new device begins with the next notice
    const last = newestNotice.one()?.id ?? 0;
    const rows = me
      ? unseenNotices.all(me.id, since)
      : noticesAfter.all(queryNumber(c, 'apos', last), since);
    return c.json({
      mensagens: rows.map(({ id, title, text }) => ({ id, titulo: title, texto: text })),
      ultima: last,
    });
  })
  .post('/mensagens/vista', jsonBody(v.object({ id: integer(1) })), (c) => {
    const me = c.var.account;
    if (me) markNoticeSeen.run(me.id, c.req.valid('json').id, me.id);
    return c.json({});
  })
  .post('/sugestao', countLetter, jsonBody(letterSchema, MAX_LETTER_BYTES), (c) => {
    const { tipo, titulo, texto, foto, plataforma, build } = c.req.valid('json');
    const me = c.var.account?.id ?? null;
    const now = Date.now();
    const left = MAX_PHOTOS_PER_DAY - (photoCount.one(now - 24 * 3600_000)?.n ?? 0);
    if (foto && !photoLimit.take(requestHousehold(c), 1, left)) {
      refuse(429, 'Chegaram muitas fotos hoje. Mande sem a foto, ou amanhã.');
    }
    const image = foto?.slice(foto.indexOf(',') + 1) ?? null;
    insertLetter.run(me, tipo, titulo, texto, image, `${plataforma} ${build}`, now);
    return c.json({});
  });
