import { sql, tables } from '../core/database';
import { hashed } from './accounts';

// The addresses from which each account was used lately. Whoever signs in from one of them isn't held up by strangers'
// wrong passwords, neither those from the same address nor those for his account.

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

/** Days after which an address is forgotten, since it may belong to somebody else by then. */
const KEPT = 90;

const placeOf = (account: number, address: string) => hashed(`${account} ${address}`);

/** Remembers that somebody who is signed in has used the account from this address. */
export function atHome(account: number, address: string): void {
  forget.note(Date.now() - KEPT * 24 * 3600_000);
  keep.note(account, placeOf(account, address), Date.now());
}

export const isAtHome = (account: number, address: string) =>
  known.one(account, placeOf(account, address)) !== undefined;
