import * as v from 'valibot';
import { or, text, whole } from '../../engine/core/outside';
import { remembered } from '../../shell/device';
import { type Farm, lineOf, timeOf } from '../../shell/turns';
import { acct } from './state';

export const SYNC_KEY = 'trv-sync';

const record = v.object({
  /** whose farm it is */
  userId: whole(1),
  /** of the copy on the server */
  rev: v.union([text(80), v.number()]),
  /** when that farm was saved, in ms since the epoch; 0: another one is on its way there */
  at: or(whole(), 0),
  /** in which turn it had been played last */
  vez: or(text(20), ''),
});
type SyncRecord = v.InferOutput<typeof record>;

/** Each account has its own. */
const recordOf = (id = 0) => remembered(`${SYNC_KEY}-${id}`, v.nullable(record), null);

/** What the server had last of this account, as far as this device knows; empty when it had nothing. */
export const syncGet = (): Partial<SyncRecord> => recordOf(acct.user?.id).read() ?? {};

/** The server has a farm under that revision; none: nobody knows which. */
export function syncSet(rev: string | number, farm: Farm | null, userId = acct.user?.id): void {
  if (userId) recordOf(userId).keep({ userId, rev, at: timeOf(farm), vez: lineOf(farm).vez });
}

/** The server is asked to change what it has, and its answer may be lost. */
export function syncUnsure(): void {
  const { rev } = syncGet();
  if (rev !== undefined) syncSet(rev, null);
}

/** The server has a farm of an account as it stands here. */
export function isSent(farm: Farm | null, id = acct.user?.id): boolean {
  const { at, vez } = recordOf(id).read() ?? {};
  return !!at && at === timeOf(farm) && vez === lineOf(farm).vez;
}
