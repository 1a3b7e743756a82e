import { game } from '../../engine/core/game';
import { saveGame, toast } from '../../farm/page';
import { SAVE_KEY } from '../../farm/saved';
import { cameBack } from '../../production/away';
import { readText, removeText, writeText } from '../../shell/device';
import { goOnWith } from '../../shell/go-on';
import { gameBegun } from '../../shell/home/begin';
import { homeMsg, renderHome } from '../../shell/home/home';
import { farmIn, keptFarm, putFarm, summaryOf } from '../../shell/save-file';
import { net } from '../net';
import { type CloudCopy, cloudCopy, cloudRev } from '../wire';
import { api, readReply } from './api';
import { cloudPush, cloudRefused, redraw, timeOf } from './cloud';
import { acct, cloud } from './state';
import {
  nthOf,
  revOf,
  SENT_KEY,
  SYNC_KEY,
  sentGet,
  sentSet,
  syncGet,
  syncSet,
} from './sync-record';
import { whichFarm } from './which-farm';

type Farm = Record<string, unknown>;

/** The player is in the middle of the farm that he plays alone. */
const playsAlone = () => !net.mode && (game.state === 'playing' || game.state === 'panel');

const say = (text: string) => (game.state === 'menu' ? homeMsg(text) : toast(text));

// --- the other farm: the one that was not chosen ---

/** With an account's id behind it; alone it is from before players were asked. */
const OTHER_KEY = 'trv-save-bak';

const otherText = () => readText(`${OTHER_KEY}-${acct.user?.id}`) ?? readText(OTHER_KEY);

/** The farm of this account that waits on this device, until another one gives way. */
export const otherFarm = (): Farm | null => (acct.user ? farmIn(otherText()) : null);

/** False when there is no room, and all stays. */
function putAside(farm: Farm): boolean {
  const old = readText(OTHER_KEY);
  removeText(OTHER_KEY); // makes room
  if (writeText(`${OTHER_KEY}-${acct.user?.id}`, JSON.stringify(farm))) return true;
  if (old !== null) writeText(OTHER_KEY, old);
  return false;
}

/** Another farm takes the place of this device's, which waits from now on; false when there is no room. */
function swap(farm: Farm): boolean {
  const here = keptFarm();
  const before = otherFarm();
  if (here && !putAside(here)) return false;
  if (putFarm(SAVE_KEY, JSON.stringify(farm))) return true;
  if (before) putAside(before);
  return false;
}

const NO_ROOM = 'Este aparelho não tem espaço para guardar a outra fazenda. Nada mudou.';

/** Lets the player go back to the farm that waits. */
export async function offerOther(): Promise<void> {
  if (playsAlone()) saveGame();
  const farm = keptFarm();
  const other = otherFarm();
  if (!farm || !other) return;
  const chosen = await whichFarm(
    'Você tem outra fazenda guardada neste aparelho. Quer trocar?',
    { farm, where: 'A que você está jogando' },
    { farm: other, where: 'A que está guardada' },
  );
  if (chosen?.farm !== other) return;
  if (!swap(other)) return say(NO_ROOM);
  const { rev } = syncGet();
  if (rev !== undefined) syncSet(rev, 0);
  if (playsAlone()) goOnWith(other);
  else renderHome();
  await cloud.pushing;
  await cloudPush();
}

// --- how the two stand to each other ---

/** Nothing of a farm would be missed in another. */
function holds(copy: Farm, farm: Farm): boolean {
  const there = summaryOf(copy);
  const here = summaryOf(farm);
  return (
    timeOf(copy) > timeOf(farm) &&
    there.day >= here.day &&
    (there.profile?.lvl ?? 1) >= (here.profile?.lvl ?? 1)
  );
}

/**
 * The copy is one that this device had; it goes on from the farm that is here; or both have gone on.
 * `here`: when this device's farm was saved, as the player left it.
 */
function standing(copy: CloudCopy, farm: Farm, here: number): 'ours' | 'newer' | 'apart' {
  const { rev, at } = syncGet();
  const sent = sentGet();
  const own = nthOf(copy.rev);
  // a browser that falls may forget the last minutes: the server has them
  if (sent && own !== undefined && own > sent.nth) return 'newer';
  const times = [here, sent?.at];
  if (rev === copy.rev || own !== undefined || times.includes(copy.savedAt || -1)) return 'ours';
  if (rev !== undefined && here === at) return 'newer';
  if (!sent || here !== sent.at) return 'apart';
  // its last upload was never answered: the server knows if it came
  if (copy.yours === revOf(sent)) return 'newer';
  return !sent.device && holds(copy.data, farm) ? 'newer' : 'apart';
}

/** Makes the copy this device's farm, from which it goes on; false when there is no room, and all stays. */
export function takeCloud({ data, rev, savedAt }: CloudCopy): boolean {
  if (!putFarm(SAVE_KEY, JSON.stringify(data))) {
    cloud.status = 'erro';
    return false;
  }
  agreed(rev, timeOf(data) || savedAt);
  return true;
}

function agreed(rev: string | number, at: number) {
  syncSet(rev, at);
  const sent = sentGet();
  const nth = nthOf(rev) ?? 0;
  if (sent && nth > sent.nth) sentSet({ ...sent, nth, at });
  Object.assign(cloud, { conflict: false, status: 'ok' });
}

/** Brings the farm of this device and the copy together; only who has gone on with both is asked. */
async function meet(copy: CloudCopy, here: number): Promise<void> {
  const farm = keptFarm();
  if (!farm) {
    if (takeCloud(copy)) say('Sua fazenda veio da nuvem.');
    return;
  }
  const { rev, at = 0 } = syncGet();
  switch (standing(copy, farm, here)) {
    case 'ours':
      agreed(copy.rev, rev === copy.rev ? at : copy.savedAt);
      await cloudPush();
      return;
    case 'newer':
      // from before uploads had a name: what was lost then can be fetched back
      if (!sentGet()?.device && here !== at) putAside(farm);
      if (!takeCloud(copy)) return;
      if (playsAlone()) goOnWith(copy.data);
      say('Fazenda atualizada com a da nuvem.');
      return;
    case 'apart':
      Object.assign(cloud, { conflict: true, status: 'conflito' });
      if (game.state === 'menu' || playsAlone()) await choose(copy, farm);
  }
}

async function choose(copy: CloudCopy, farm: Farm) {
  const id = acct.user?.id;
  const here = { farm, where: 'Deste aparelho' };
  const there = { farm: copy.data, where: 'Do outro aparelho' };
  const chosen = await whichFarm(
    'Você jogou em dois aparelhos, e agora tem duas fazendas.',
    here,
    there,
  );
  if (!chosen || acct.user?.id !== id) return;
  if (!(chosen === here ? putAside(copy.data) : swap(copy.data))) return say(NO_ROOM);
  agreed(copy.rev, chosen === here ? 0 : timeOf(copy.data) || copy.savedAt);
  if (chosen === here) await cloudPush();
  else if (playsAlone()) goOnWith(copy.data);
}

/** The server's copy; null: it has none, and nothing when it didn't answer. */
async function askCopy(): Promise<CloudCopy | null | undefined> {
  const reply = await api('GET', '/save/solo');
  const copy = reply.status === 404 ? null : readReply(reply, cloudCopy);
  if (copy === undefined) cloud.status = reply.status ? 'erro' : 'offline';
  return copy;
}

// --- on the start screen ---

/** Brings the farm of this device and its copy together. */
export async function cloudSync(): Promise<void> {
  const id = acct.user?.id;
  if (!id || cloud.busy || game.state !== 'menu') return;
  cloud.busy = true;
  redraw();
  let copy: CloudCopy | null | undefined;
  try {
    if (ownFarm(id)) {
      await cloud.pushing;
      copy = await askCopy();
    } else cloud.status = 'erro';
  } finally {
    Object.assign(cloud, { busy: false, compared: Date.now() });
  }
  if (acct.user?.id !== id) return redraw();
  if (copy) await meet(copy, timeOf(keptFarm()));
  else if (copy === null) await first();
  if (game.state === 'menu') renderHome();
}

/** The server has no farm of this account yet. */
async function first() {
  Object.assign(cloud, { conflict: false, status: 'ok' });
  await cloudPush({ always: true });
  if (keptFarm() && cloud.status === 'ok') say('Sua fazenda foi guardada na nuvem.');
}

/** What this device keeps for one account. */
const OWN = [SAVE_KEY, SYNC_KEY, SENT_KEY];

/**
 * The farm of another account, with what is known of its copy, waits aside until he is back. False
 * when there is no room for it.
 */
function ownFarm(id: number): boolean {
  const { userId } = syncGet();
  if (userId && userId !== id && !move('', `-${userId}`)) return false;
  return !!keptFarm() || readText(`${SAVE_KEY}-${id}`) === null || move(`-${id}`, '');
}

/** Nothing is removed before all of it is written. */
function move(from: string, to: string): boolean {
  const all = OWN.map((key) => ({ key, text: readText(key + from) }));
  if (!all.every(({ key, text }) => text === null || writeText(key + to, text))) return false;
  for (const { key } of all) removeText(key + from);
  return true;
}

// a new game begun while nobody is signed in is no account's: it never replaces what one has in the cloud
gameBegun.after((_, fresh) => {
  if (fresh && !acct.user) for (const key of [SYNC_KEY, SENT_KEY]) removeText(key);
});

// --- in play ---

/** The player goes on here after the copy has gone on elsewhere: false when the server doesn't answer. */
export async function cloudMeet(): Promise<boolean> {
  saveGame();
  const copy = await askCopy();
  if (copy) await meet(copy, timeOf(keptFarm()));
  else if (copy === null) await first();
  return copy !== undefined;
}

/**
 * The player is back at a page that was left open: he may have gone on elsewhere meanwhile. `left`: when
 * this device's farm was saved, as he left it.
 */
export async function cloudReturned(left: number): Promise<void> {
  const { user } = acct;
  if (!user || !left || cloud.conflict || cloud.busy || !playsAlone()) return;
  cloud.busy = true; // nothing goes up meanwhile
  try {
    const rev = readReply(await api('GET', '/save/solo/rev'), cloudRev)?.rev ?? null;
    if (rev === null || rev === syncGet().rev || nthOf(rev) !== undefined) return;
    const copy = await askCopy();
    const farm = keptFarm();
    if (!copy || !farm || acct.user !== user || !playsAlone()) return;
    if (standing(copy, farm, left) === 'newer') await meet(copy, left);
    else cloudRefused();
  } finally {
    cloud.busy = false;
  }
}
cameBack.answer(() => void cloudReturned(timeOf(keptFarm())));
