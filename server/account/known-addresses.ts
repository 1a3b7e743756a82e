import { defineTables, sql } from '../core/database';
import { sha256 } from './accounts';

// The table `places` holds the addresses from which each account was used lately. From these addresses, the player can
// sign in even if strangers have tried too many wrong passwords, for other accounts or from other households.

defineTables(
  'places',
  `CREATE TABLE places (
    account INTEGER NOT NULL REFERENCES accounts ON DELETE CASCADE,
    -- hash of the account's id and the address
    place TEXT NOT NULL,
    used INTEGER NOT NULL,
    PRIMARY KEY (account, place)
  );
  CREATE INDEX places_used ON places (used)`,
);

const upsertAddress = sql<[number, string, number]>(
  'INSERT OR REPLACE INTO places VALUES (?, ?, ?)',
);
const deleteOldAddresses = sql<[number]>('DELETE FROM places WHERE used < ?');
const selectAddress = sql<[number, string], unknown>(
  'SELECT 1 FROM places WHERE account = ? AND place = ?',
);

/** Days after which an unused address is forgotten, because it may belong to somebody else by then. */
const ADDRESS_DAYS = 90;

const hashAddress = (accountId: number, address: string) => sha256(`${accountId} ${address}`);

/** Remembers that a signed-in player has used the account from this address. */
export function rememberAddress(accountId: number, address: string): void {
  deleteOldAddresses.runOrLogError(Date.now() - ADDRESS_DAYS * 24 * 3600_000);
  upsertAddress.runOrLogError(accountId, hashAddress(accountId, address), Date.now());
}

export const isKnownAddress = (accountId: number, address: string) =>
  selectAddress.get(accountId, hashAddress(accountId, address)) !== undefined;
