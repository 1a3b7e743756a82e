import * as v from 'valibot';
import { integer, orDefault, text } from '../../engine/core/schemas';
import { storedValue } from '../../shell/device';
import { playSessionsOf, type SavedFarm, saveTimeOf } from '../../shell/play-sessions';
import { acct } from './state';

export const SYNC_KEY = 'trv-sync';

const recordSchema = v.object({
  /** id of the account */
  userId: integer(1),
  /** revision of the copy on the server */
  rev: v.union([text(80), v.number()]),
  /** when the farm of that copy was saved, in ms since the epoch; 0: an upload may have replaced it */
  at: orDefault(integer(), 0),
  /** id of the copy's latest play session */
  vez: orDefault(text(20), ''),
});
type SyncRecord = v.InferOutput<typeof recordSchema>;

/** Returns the stored sync record of an account. */
const syncRecordOf = (id = 0) => storedValue(`${SYNC_KEY}-${id}`, v.nullable(recordSchema), null);

/** Returns what this device knows of the account's farm on the server; an empty object if there was none. */
export const syncGet = (): Partial<SyncRecord> => syncRecordOf(acct.user?.id).read() ?? {};

/** Records which farm the server has under a revision; null if that is unknown. */
export function syncSet(
  rev: string | number,
  farm: SavedFarm | null,
  userId = acct.user?.id,
): void {
  if (userId)
    syncRecordOf(userId).write({
      userId,
      rev,
      at: saveTimeOf(farm),
      vez: playSessionsOf(farm).vez,
    });
}

/** Records that the server's farm is unknown: called before a request that changes it, whose response may get lost. */
export function markServerCopyUnknown(): void {
  const { rev } = syncGet();
  if (rev !== undefined) syncSet(rev, null);
}

/** True if the server has exactly this version of an account's farm. */
export function isUploaded(farm: SavedFarm | null, id = acct.user?.id): boolean {
  const { at, vez } = syncRecordOf(id).read() ?? {};
  return !!at && at === saveTimeOf(farm) && vez === playSessionsOf(farm).vez;
}
