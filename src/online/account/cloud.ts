import * as v from 'valibot';
import { game } from '../../engine/core/game';
import { or, text, whole } from '../../engine/core/outside';
import { SAVE_KEY, saved } from '../../farm/saved';
import { readText, removeText, writeText } from '../../shell/device';
import { drawHome, homeMsg, renderHome } from '../../shell/home/home';
import { lookForSave, putFarm } from '../../shell/save-file';
import { net } from '../net';
import { type CloudCopy, cloudCopy } from '../wire';
import { api, readReply } from './api';
import { acct, cloud, lsGet, lsSet } from './state';
import { SYNC_KEY, syncGet, syncSet } from './sync-record';

/** The least time between two ordinary uploads, in ms. */
export const CLOUD_EVERY = 120_000;
/** The upload that went out last: its answer may come when the page is closed. */
const PEND_KEY = 'trv-sync-pend';
/** The farm of this device before another took its place; with an account's id behind it, his. */
export const BAK_KEY = 'trv-save-bak';

const pending = v.object({ userId: whole(1), at: whole(1), nth: or(whole(), 0) });

/** What this device sent last, to whose account, and how many uploads it had begun by then. */
function pendGet() {
  const read = v.safeParse(pending, lsGet(PEND_KEY));
  return read.success ? read.output : null;
}

const timeOf = (farm: unknown) => {
  const read = v.safeParse(v.object({ savedAt: whole(1) }), farm);
  return read.success ? read.output.savedAt : 0;
};

const redraw = () => {
  if (game.state === 'menu') drawHome();
};

// --- uploading ---

interface PushOptions {
  /** also when the server has this farm already */
  always?: boolean;
  /** the page is closing */
  keepalive?: boolean;
}

const uploaded = v.object({ rev: v.union([text(80), v.number()]) });

/** Sends the farm of this device to the server; null when there is nothing to send. */
export function cloudPush({ always, keepalive }: PushOptions = {}): Promise<void> | null {
  const id = acct.user?.id;
  // whatever is under way ends with the page, so the last state goes out all the same
  if (!id || cloud.conflict || (cloud.pushing && !keepalive)) return cloud.pushing;
  const { farm } = lookForSave();
  const { userId, rev, at = 0 } = syncGet();
  if (!farm || (userId && userId !== id)) return null;
  const savedAt = timeOf(farm);
  if (!always && userId && savedAt === at) return null;
  cloud.lastPush = Date.now();
  const nth = Math.max(cloud.sent, pendGet()?.nth ?? 0) + 1;
  cloud.sent = nth;
  lsSet(PEND_KEY, { userId: id, at: savedAt, nth });
  const body = { data: farm, baseRev: userId ? rev : null, force: false, nth };
  const push = api('PUT', '/save/solo', body, { keepalive }).then((reply) => {
    const news = readReply(reply, uploaded);
    const late = nth < cloud.answered; // a later upload was answered before
    if (news && !late) {
      cloud.answered = nth;
      syncSet(news.rev, savedAt, id);
    }
    if (cloud.pushing === push) cloud.pushing = null;
    if (acct.user?.id === id) {
      cloud.conflict = reply.status === 409;
      cloud.status = news ? 'ok' : cloud.conflict ? 'conflito' : reply.status ? 'erro' : 'offline';
    }
    redraw();
  });
  cloud.pushing = push;
  redraw();
  return push;
}

/** The farm of this device was saved: now and then the copy follows. */
export function cloudSaved(): void {
  const passed = Date.now() - cloud.lastPush; // below 0: the clock was set back
  if (net.mode || cloud.fechando || (passed >= 0 && passed < CLOUD_EVERY)) return;
  cloudPush();
}

saved.wrap((inner) => () => {
  inner();
  cloudSaved();
});

/** Sends what is new when the page is hidden or closed, once the farm itself is saved. */
export function cloudOnLeaving(): void {
  for (const leaving of ['visibilitychange', 'pagehide']) {
    // heard before the saving, which then starts no upload of its own
    window.addEventListener(leaving, () => Object.assign(cloud, { fechando: true }), true);
    window.addEventListener(leaving, () => {
      cloud.fechando = false;
      if (document.hidden || leaving === 'pagehide') cloudPush({ keepalive: true });
    });
  }
}

// --- the copy takes the place of this device's farm ---

/** Keeps the farm of this device aside; an older one there gives way when there is no room. */
function backUp(key: string): boolean {
  const farm = readText(SAVE_KEY);
  if (farm === null || writeText(key, farm)) return true;
  removeText(key);
  return writeText(key, farm);
}

/** Makes a copy from the server this device's farm; false when there is no room, and all stays. */
export function takeCloud({ data, rev, savedAt }: CloudCopy): boolean {
  if (!backUp(BAK_KEY) || !putFarm(SAVE_KEY, JSON.stringify(data))) {
    cloud.status = 'erro';
    return false;
  }
  syncSet(rev, timeOf(data) || savedAt);
  Object.assign(cloud, { conflict: false, status: 'ok' });
  return true;
}

// --- comparing ---

/** On the start screen: brings the farm of this device and its copy together. */
export async function cloudSync(): Promise<void> {
  if (!acct.user || cloud.busy || game.state !== 'menu') return;
  cloud.busy = true;
  redraw();
  let upload: PushOptions | null = null;
  try {
    upload = await compare(acct.user.id);
  } finally {
    cloud.busy = false;
  }
  if (upload) {
    const first = upload.always;
    await cloudPush(upload);
    if (first && cloud.status === 'ok' && game.state === 'menu') {
      homeMsg('Sua fazenda foi guardada na nuvem.');
    }
  }
  if (game.state === 'menu') renderHome();
}

/** Returns the upload that is left to do. */
async function compare(id: number): Promise<PushOptions | null> {
  if (!putStrangerAside(id)) {
    cloud.status = 'erro';
    return null;
  }
  await cloud.pushing;
  const reply = await api('GET', '/save/solo');
  if (acct.user?.id !== id) return null;
  const { farm } = lookForSave();
  if (reply.status === 404) {
    Object.assign(cloud, { conflict: false, status: 'ok' });
    return farm ? { always: true } : null;
  }
  const copy = readReply(reply, cloudCopy);
  if (!copy) {
    cloud.status = reply.status ? 'erro' : 'offline';
    return null;
  }
  const { rev, at = 0 } = syncGet();
  const local = timeOf(farm);
  const take = (message: string) => {
    if (takeCloud(copy)) homeMsg(message);
    return null;
  };
  /** The copy is the farm that this device had at that moment. */
  const agree = (then: number) => {
    syncSet(copy.rev, then);
    Object.assign(cloud, { conflict: false, status: 'ok' });
    return local !== then ? {} : null;
  };
  if (!farm) return take('Sua fazenda veio da nuvem.');
  const sent = pendGet();
  if (sent?.userId === id && sent.at === copy.savedAt) {
    return agree(copy.savedAt);
  }
  if (rev === copy.rev) return agree(at);
  if (rev !== undefined && local === at) return take('Fazenda atualizada com a da nuvem.');
  if (local && local === copy.savedAt) return agree(local);
  return take('Sua fazenda foi baixada da nuvem.');
}

/** A farm of another account waits aside until he is back; false when there is no room for it. */
function putStrangerAside(id: number): boolean {
  const { userId } = syncGet();
  if (!userId || userId === id) return true;
  if (!backUp(`${BAK_KEY}-${userId}`)) return false;
  removeText(SAVE_KEY);
  lsSet(SYNC_KEY, null);
  return true;
}
