import { defineTables, sql } from '../core/database';
import { sha256 } from './accounts';

// The addresses from which each account was used lately. Whoever signs in from one of them isn't held up by strangers'
// wrong passwords, neither those from the same address nor those for his account.

defineTables(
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

const saveAddress = sql<[number, string, number]>('INSERT OR REPLACE INTO places VALUES (?, ?, ?)');
const deleteOldAddresses = sql<[number]>('DELETE FROM places WHERE used < ?');
const knownAddress = sql<[number, string], unknown>(
  'SELECT 1 FROM places WHERE account = ? AND place = ?',
);

/** Days after which an address is forgotten, since it may belong to somebody else by then. */
const ADDRESS_DAYS = 90;

const hashAddress = (account: number, address: string) => sha256(`${account} ${address}`);

/** Remembers that somebody who is signed in has used the account from this address. */
export function rememberAddress(account: number, address: string): void {
  deleteOldAddresses.note(Date.now() - ADDRESS_DAYS * 24 * 3600_000);
  saveAddress.note(account, hashAddress(account, address), Date.now());
}

export const isKnownAddress = (account: number, address: string) =>
  knownAddress.one(account, hashAddress(account, address)) !== undefined;
