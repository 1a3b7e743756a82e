import { Hono } from 'hono';
import { createMiddleware } from 'hono/factory';
import * as v from 'valibot';
import { integer, text } from '../../src/engine/core/schemas';
import type { OptionalAccountEnv } from '../account/account-middleware';
import { defineTables, newIdSql, sql } from '../core/database';
import { jsonBody, queryNumber, refuse, requestHousehold } from '../core/http';
import { rateLimit } from '../core/limits';

// Letters (players' suggestions and requests for help), and notices to players. Both work without an account.

defineTables(
  'letters',
  `CREATE TABLE notices (
    id INTEGER PRIMARY KEY AUTOINCREMENT,
    -- null for a notice to everybody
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
  -- all letters, not only suggestions
  CREATE TABLE suggestions (
    id INTEGER PRIMARY KEY AUTOINCREMENT,
    account INTEGER REFERENCES accounts ON DELETE CASCADE,
    -- sugestao (a suggestion) or suporte (a request for help)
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
/**
 * Selects notices that an account hasn't seen yet: first those to this player, then the newest to everybody, as far as
 * they are newer than the account. The page may hide older ones, which another player has closed on the same device.
 */
const selectUnseenNotices = sql<[number, number], Notice>(
  `SELECT n.id, title, text FROM accounts me, notices n
  WHERE me.id = ? AND (account = me.id OR (account IS NULL AND at > max(?, since)))
  AND n.id NOT IN (SELECT notice FROM notices_seen WHERE account = me.id) ORDER BY account IS NULL, n.id DESC
  LIMIT 20`,
);
const selectNoticesToEverybody = sql<[number, number], Notice>(
  `SELECT id, title, text FROM notices WHERE account IS NULL AND id > ? AND at > ?
  ORDER BY id LIMIT 20`,
);
const selectNewestNotice = sql<[], { id: number | null }>('SELECT max(id) AS id FROM notices');
const markNoticeSeen = sql<[number, number, number]>(
  `INSERT OR IGNORE INTO notices_seen (notice, account)
  SELECT id, ? FROM notices WHERE id = ? AND (account IS NULL OR account = ?)`,
);
const insertNotice = sql<[number | null, string, string, number]>(
  `INSERT INTO notices (id, account, title, text, at) VALUES (${newIdSql('notices')}, ?, ?, ?, ?)`,
);
/** Sends a notice to one player, or to everybody if `accountId` is null. */
export const sendNotice = (accountId: number | null, text: string, title = '') =>
  void insertNotice.run(accountId, title, text, Date.now());

/** Inserts a letter. The table `suggestions` holds all kinds of letters. */
const insertLetter = sql<[number | null, string, string, string, string | null, string, number]>(
  `INSERT INTO suggestions (account, kind, title, text, photo, client, at)
  VALUES (?, ?, ?, ?, ?, ?, ?)`,
);

const selectPhotoCount = sql<[number], { n: number }>(
  'SELECT count(*) AS n FROM suggestions WHERE photo IS NOT NULL AND at > ?',
);
/** Maximum number of photos that the server accepts in a day from all players together. They need about 80 MB. */
const MAX_PHOTOS_PER_DAY = 100;
/**
 * Photos in a day from one household. For each new photo, the maximum is lowered to the number that the server still
 * accepts from all players. So one household can use up only half of MAX_PHOTOS_PER_DAY, even with many accounts.
 */
const householdPhotoLimit = rateLimit(MAX_PHOTOS_PER_DAY, 24 * 3600);

/** Letters in a day: of one account or, if the senders have none, of one household. */
const letterLimit = rateLimit(5, 24 * 3600);
/**
 * Letters that one sender may try to send in an hour. Refused letters count, too, unlike for `letterLimit`, because the
 * server has the work of reading them.
 */
const letterAttemptLimit = rateLimit(30, 3600);

/** Middleware that counts a letter before the server reads its body. */
const limitLetters = createMiddleware<OptionalAccountEnv>(async (context, next) => {
  const senderKey = context.var.account?.id ?? requestHousehold(context);
  if (!letterAttemptLimit.take(senderKey) || !letterLimit.take(senderKey)) {
    refuse(429, 'Você já mandou bastante por hoje. Obrigado! Amanhã tem mais.');
  }
  await next();
  if (!context.res.ok) letterLimit.giveBack(senderKey);
});

/** Maximum size of a letter with its photo, in bytes. */
const MAX_LETTER_BYTES = 800 * 1024;
const photoSchema = v.pipe(v.string(), v.regex(/^data:image\/jpeg;base64,[\w+/]+=*$/));
const letterSchema = v.object({
  /** kind of letter: a suggestion or a request for help */
  tipo: v.picklist(['sugestao', 'suporte']),
  // The maximum lengths of title and text are higher than on the page, because `maxLength` counts an emoji as several
  // characters, and the page as one.
  titulo: v.pipe(v.string(), v.trim(), v.minLength(3), v.maxLength(240)),
  texto: v.pipe(v.string(), v.trim(), v.minLength(5), v.maxLength(8000)),
  /** photo, as a data URL */
  foto: v.optional(photoSchema),
  plataforma: v.optional(text(20), ''),
  build: v.optional(integer(), 0),
});

export const letterRoutes = new Hono<OptionalAccountEnv>()
  // notices that the player hasn't seen yet, and the id of the newest notice (`ultima`)
  .get('/mensagens', (context) => {
    const account = context.var.account;
    const earliestTime = Date.now() - NOTICE_DAYS * 24 * 3600_000;
    // Without an account, only the device knows which notices it has shown: `apos` is the last one's id. Without that
    // parameter, the device is new, and shows only later notices.
    const newestNoticeId = selectNewestNotice.get()?.id ?? 0;
    const notices = account
      ? selectUnseenNotices.all(account.id, earliestTime).sort((a, b) => a.id - b.id)
      : selectNoticesToEverybody.all(queryNumber(context, 'apos', newestNoticeId), earliestTime);
    return context.json({
      mensagens: notices.map(({ id, title, text }) => ({ id, titulo: title, texto: text })),
      ultima: newestNoticeId,
    });
  })
  // marks a notice as seen
  .post('/mensagens/vista', jsonBody(v.object({ id: integer(1) })), (context) => {
    const account = context.var.account;
    if (account) markNoticeSeen.run(account.id, context.req.valid('json').id, account.id);
    return context.json({});
  })
  // stores a letter
  .post('/sugestao', limitLetters, jsonBody(letterSchema, MAX_LETTER_BYTES), (context) => {
    const {
      tipo: kind,
      titulo: title,
      texto: letterText,
      foto: photoUrl,
      plataforma: platform,
      build,
    } = context.req.valid('json');
    const accountId = context.var.account?.id ?? null;
    const now = Date.now();
    const remainingPhotos =
      MAX_PHOTOS_PER_DAY - (selectPhotoCount.get(now - 24 * 3600_000)?.n ?? 0);
    if (photoUrl && !householdPhotoLimit.take(requestHousehold(context), 1, remainingPhotos)) {
      refuse(429, 'Chegaram muitas fotos hoje. Mande sem a foto, ou amanhã.');
    }
    const photoBase64 = photoUrl?.slice(photoUrl.indexOf(',') + 1) ?? null;
    insertLetter.run(accountId, kind, title, letterText, photoBase64, `${platform} ${build}`, now);
    return context.json({});
  });
