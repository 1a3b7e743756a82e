import * as v from 'valibot';
import { or, text, whole } from '../../engine/core/outside';
import { acct, lsGet, lsSet } from './state';

export const SYNC_KEY = 'trv-sync';

const record = v.object({
  /** whose farm it is */
  userId: whole(1),
  /** of the copy on the server */
  rev: v.union([text(80), v.number()]),
  /** when that farm was saved, in ms since the epoch */
  at: or(whole(), 0),
});
type SyncRecord = v.InferOutput<typeof record>;

/** The last farm on which this device and the server agreed; empty when there is none. */
export function syncGet(): Partial<SyncRecord> {
  const read = v.safeParse(record, lsGet(SYNC_KEY));
  return read.success ? read.output : {};
}

/** Both have the farm of that moment, under that revision. */
export function syncSet(rev: string | number, at: number, userId = acct.user?.id): void {
  if (userId) lsSet(SYNC_KEY, { userId, rev, at });
}
