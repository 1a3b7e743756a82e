import * as v from 'valibot';
import { may, or, text, whole } from '../../engine/core/outside';
import { acct, lsGet, lsSet } from './state';

export const SYNC_KEY = 'trv-sync';
/** The upload that went out last: its answer may come when the page is closed. */
export const SENT_KEY = 'trv-sync-pend';

const rev = v.union([text(80), v.number()]);

const record = v.object({
  /** whose farm it is */
  userId: whole(1),
  /** of the copy on the server */
  rev,
  /** when that farm was saved, in ms since the epoch; 0: this device's farm has gone another way */
  at: or(whole(), 0),
});
type SyncRecord = v.InferOutput<typeof record>;

/** What found no room on this device: without it the server would refuse each upload anew. */
const unkept = new Map<string, unknown>();

/** Each account has its own. */
const keyOf = (key: string, id = acct.user?.id) => `${key}-${id}`;
const get = (key: string) => unkept.get(keyOf(key)) ?? lsGet(keyOf(key));
function set(key: string, value: SyncRecord | Upload): void {
  const own = keyOf(key, value.userId);
  if (lsSet(own, value)) unkept.delete(own);
  else unkept.set(own, value);
}

/** The last farm on which this device and the server agreed; empty when there is none. */
export function syncGet(): Partial<SyncRecord> {
  const read = v.safeParse(record, get(SYNC_KEY));
  return read.success ? read.output : {};
}

/** Both have the farm of that moment, under that revision. */
export function syncSet(rev: string | number, at: number, userId = acct.user?.id): void {
  if (userId) set(SYNC_KEY, { userId, rev, at });
}

const upload = v.object({
  userId: whole(1),
  /** when the farm in it was saved, in ms since the epoch */
  at: whole(1),
  /** how many this device had begun by then */
  nth: or(whole(), 0),
  /** what tells its uploads from those of others; older versions of the game had nothing */
  device: may(v.pipe(text(40), v.minLength(1))),
});
type Upload = v.InferOutput<typeof upload>;

/** What this device sent last for this account. */
export function sentGet(): Upload | null {
  const read = v.safeParse(upload, get(SENT_KEY));
  return read.success && read.output.userId === acct.user?.id ? read.output : null;
}

export const sentSet = (sent: Upload) => set(SENT_KEY, sent);

/**
 * What the server calls the farm in an upload once it has come. The device knows it before it sends,
 * so that it knows its own farm again when the answer was lost.
 */
export const revOf = ({ device, nth }: Pick<Upload, 'device' | 'nth'>) => `${device}.${nth}`;

/** Which of this device's uploads is called that; none when it came from another one. */
export function nthOf(rev: string | number): number | undefined {
  const { device } = sentGet() ?? {};
  const own = device !== undefined && `${rev}`.startsWith(`${device}.`);
  return own ? Number(`${rev}`.slice(device.length + 1)) : undefined;
}
