import { sql, tables } from '../core/database';

tables(
  'chat',
  `CREATE TABLE messages (
    id INTEGER PRIMARY KEY AUTOINCREMENT,
    -- mundo, amigos, priv
    channel TEXT NOT NULL,
    author INTEGER NOT NULL REFERENCES accounts ON DELETE CASCADE,
    -- of a private one
    receiver INTEGER REFERENCES accounts ON DELETE CASCADE,
    text TEXT NOT NULL,
    at INTEGER NOT NULL,
    seen INTEGER NOT NULL DEFAULT 0
  );
  CREATE INDEX messages_channel ON messages (channel, id);
  CREATE INDEX messages_receiver ON messages (receiver, seen);
  CREATE TABLE reports (
    id INTEGER PRIMARY KEY AUTOINCREMENT,
    by INTEGER NOT NULL REFERENCES accounts ON DELETE CASCADE,
    author INTEGER NOT NULL REFERENCES accounts ON DELETE CASCADE,
    message INTEGER NOT NULL,
    reason TEXT NOT NULL,
    text TEXT NOT NULL,
    -- what was said around it, as it was then
    around TEXT NOT NULL,
    client TEXT NOT NULL,
    at INTEGER NOT NULL,
    UNIQUE (by, message)
  );
  -- set by who looks after the server: silent until then, or for good without an end
  CREATE TABLE silenced (
    account INTEGER PRIMARY KEY REFERENCES accounts ON DELETE CASCADE,
    until INTEGER
  )`,
);

export interface Message {
  id: number;
  channel: string;
  author: number;
  receiver: number | null;
  text: string;
  at: number;
}

const FRIENDS = `(SELECT asked FROM friends WHERE asker = me.id AND agreed
  UNION SELECT asker FROM friends WHERE asked = me.id AND agreed)`;
const UNBLOCKED = `NOT EXISTS (SELECT 1 FROM blocks WHERE account = me.id AND other = m.author)`;
const SEEN = {
  mundo: `channel = 'mundo' AND ${UNBLOCKED}`,
  amigos: `channel = 'amigos' AND (m.author = me.id OR m.author IN ${FRIENDS}) AND ${UNBLOCKED}`,
} as const;
export type Channel = keyof typeof SEEN;

const latest = (where: string) =>
  sql<[number], Message>(`WITH me (id) AS (VALUES (?))
    SELECT m.* FROM me, messages m WHERE ${where} ORDER BY m.id DESC LIMIT 60`);
const lists = { mundo: latest(SEEN.mundo), amigos: latest(SEEN.amigos) };
/** The last messages of a channel that a player may read, oldest first. */
export const read = (channel: Channel, me: number) => lists[channel].all(me).reverse();

const since = (where: string) =>
  sql<[number, number], { n: number }>(`WITH me (id) AS (VALUES (?))
    SELECT count(*) AS n FROM me, messages m
    WHERE ${where} AND m.author <> me.id AND m.id > ? LIMIT 1`);
const counts = { mundo: since(SEEN.mundo), amigos: since(SEEN.amigos) };
export const newer = (channel: Channel, me: number, id: number) =>
  counts[channel].one(me, id)?.n ?? 0;

const between = sql<[number, number, number, number], Message>(
  `SELECT * FROM messages WHERE channel = 'priv' AND ((author = ? AND receiver = ?)
  OR (author = ? AND receiver = ?)) ORDER BY id DESC LIMIT 60`,
);
export const talk = (me: number, other: number) => between.all(me, other, other, me).reverse();

const see = sql<[number, number]>(
  'UPDATE messages SET seen = 1 WHERE receiver = ? AND author = ? AND NOT seen',
);
export const seen = (me: number, other: number) => void see.run(me, other);
const unread = sql<[number], { author: number; n: number }>(
  `SELECT author, count(*) AS n FROM messages WHERE receiver = ? AND NOT seen GROUP BY author`,
);
export const unreadOf = (me: number) =>
  new Map(unread.all(me).map(({ author, n }) => [author, n] as const));
const lastTo = sql<[number], Message>(
  'SELECT * FROM messages WHERE receiver = ? AND NOT seen ORDER BY id DESC LIMIT 1',
);
export const lastPrivate = (me: number) => lastTo.one(me);

const add = sql<[string, number, number | null, string, number]>(
  'INSERT INTO messages (channel, author, receiver, text, at) VALUES (?, ?, ?, ?, ?)',
);
const drop = sql<[number]>("DELETE FROM messages WHERE at < ? AND channel <> 'priv'");
/** Days for which what everybody reads is kept. */
const KEPT = 14;
export function say(channel: string, author: number, receiver: number | null, text: string): void {
  add.run(channel, author, receiver, text, Date.now());
  if (Math.random() < 0.01) drop.run(Date.now() - KEPT * 24 * 3600_000);
}

const byId = sql<[number], Message>('SELECT * FROM messages WHERE id = ?');
export const messageOf = (id: number) => byId.one(id);
const before = sql<[string, number, number], Message>(
  `SELECT * FROM messages WHERE channel = ? AND id BETWEEN ? AND ? ORDER BY id LIMIT 40`,
);
/** What was said around a message, for who reads a report. */
export const around = ({ id, channel, author, receiver }: Message) =>
  receiver === null ? before.all(channel, id - 20, id + 10) : talk(author, receiver);

const report = sql<[number, number, number, string, string, string, string, number]>(
  `INSERT OR IGNORE INTO reports (by, author, message, reason, text, around, client, at)
  VALUES (?, ?, ?, ?, ?, ?, ?, ?)`,
);
export const keepReport = (
  by: number,
  about: Message,
  reason: string,
  text: string,
  client: string,
): void => {
  const said = JSON.stringify(around(about));
  report.run(by, about.author, about.id, reason, text, said, client, Date.now());
};

const setSilence = sql<[number, number | null]>('INSERT OR REPLACE INTO silenced VALUES (?, ?)');
const endSilence = sql<[number]>('DELETE FROM silenced WHERE account = ?');
/** Takes the chat from somebody until then, or for good. */
export const silence = (account: number, until: number | null) =>
  void setSilence.run(account, until);
export const speak = (account: number) => void endSilence.run(account);

const silentUntil = sql<[number], { until: number | null }>(
  'SELECT until FROM silenced WHERE account = ?',
);
/** Whether somebody may write: banned for good, or silent until then. */
export function silenceOf(me: number): { ban: boolean; ate: number } {
  const row = silentUntil.one(me);
  return { ban: !!row && row.until === null, ate: Math.max(0, row?.until ?? 0) };
}
