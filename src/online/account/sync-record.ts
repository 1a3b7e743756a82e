import * as v from 'valibot';
import { or, text, whole } from '../../engine/core/outside';
import { remembered } from '../../shell/device';
import { acct } from './state';

export const SYNC_KEY = 'trv-sync';

const record = v.object({
  /** whose farm it is */
  userId: whole(1),
  /** of the copy on the server */
  rev: v.union([text(80), v.number()]),
  /** when that farm was saved, in ms since the epoch; 0: another one is on its way there */
  at: or(whole(), 0),
});
type SyncRecord = v.InferOutput<typeof record>;

/** Each account has its own. */
const recordOf = (id = 0) => remembered(`${SYNC_KEY}-${id}`, v.nullable(record), null);

/** What the server had last of an account, as far as this device knows; empty when it had nothing. */
export const syncGet = (id = acct.user?.id): Partial<SyncRecord> => recordOf(id).read() ?? {};

export function syncSet(rev: string | number, at: number, userId = acct.user?.id): void {
  if (userId) recordOf(userId).keep({ userId, rev, at });
}
