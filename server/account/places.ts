import { sql, tables } from '../core/database';
import { hashed } from './accounts';

// Where each account has been at home lately. Whoever comes from there may try his password, whatever
// strangers have tried at the same address or at his account.

tables(
  'places',
  `CREATE TABLE places (
    account INTEGER NOT NULL REFERENCES accounts ON DELETE CASCADE,
    -- only what the address hashes to
    place TEXT NOT NULL,
    used INTEGER NOT NULL,
    PRIMARY KEY (account, place)
  );
  CREATE INDEX places_used ON places (used)`,
);

const keep = sql<[number, string, number]>('INSERT OR REPLACE INTO places VALUES (?, ?, ?)');
const forget = sql<[number]>('DELETE FROM places WHERE used < ?');
const known = sql<[number, string], unknown>(
  'SELECT 1 FROM places WHERE account = ? AND place = ?',
);

/** Days after which an address may belong to somebody else. */
const KEPT = 90;

const placeOf = (account: number, address: string) => hashed(`${account} ${address}`);

/** The account was used here, by somebody who is signed in. */
export function atHome(account: number, address: string): void {
  forget.note(Date.now() - KEPT * 24 * 3600_000);
  keep.note(account, placeOf(account, address), Date.now());
}

export const isAtHome = (account: number, address: string) =>
  known.one(account, placeOf(account, address)) !== undefined;
