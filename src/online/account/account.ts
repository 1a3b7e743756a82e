import * as v from 'valibot';
import { game } from '../../engine/core/game';
import { integer, text } from '../../engine/core/schemas';
import type { Look } from '../../engine/models/look';
import { readLook } from '../../farm/looks';
import { accountFarmer, accountNick, saveAccountLook } from '../../shell/creator/creator';
import { storedValue } from '../../shell/device';
import { currentFarm, ownerIdOf, peekCurrentFarm } from '../../shell/save-file';
import { accountUserSchema } from '../wire';
import { api, errorMessageOf, holdRequestsDuring, readReply } from './api';
import {
  chooseAccountFarm,
  chooseFarmAfterSignOut,
  copyFarmToAccount,
  detachFarms,
  farmKeysWithButton,
} from './farms';
import { acct, acctSet, acctUpdate, cloud } from './state';
import { markServerCopyUnknown } from './sync-record';

const signInReplySchema = v.object({
  token: v.pipe(text(200), v.minLength(1)),
  user: accountUserSchema,
});

/** Nickname of an account whose creation the server hasn't confirmed; the account may exist all the same. */
let unconfirmedNick = '';

/**
 * Creates an account or signs in. Resolves to an error message, or to null. A new account gets a copy of the current
 * farm. If that farm may be somebody else's, the first sync lets the player choose: a new farm, or a copy of another.
 * `waitToRetry` waits before another attempt if the server is overloaded.
 */
export async function acctLogin(
  nick: string,
  password: string,
  isNewAccount: boolean,
  waitToRetry?: (seconds: number) => Promise<boolean>,
): Promise<string | null> {
  // Decided before the request, because another tab may start a farm before the response arrives. The farm isn't copied
  // if several people play on this device (each has a button on the start screen): it may be somebody else's.
  const shouldCopyFarm =
    isNewAccount &&
    !ownerIdOf(currentFarm.key) &&
    !farmKeysWithButton().length &&
    peekCurrentFarm() !== null;
  const sendSignIn = (path: string) =>
    api('POST', path, { nick, password }, { noAuth: true, waitToRetry });
  let reply = await sendSignIn(isNewAccount ? '/register' : '/login');
  if (isNewAccount && (!reply.status || reply.status >= 500)) unconfirmedNick = nick;
  else if (reply.status === 409 && nick === unconfirmedNick) {
    const loginReply = await sendSignIn('/login');
    // without a response, the account may still be this player's: don't report that the nickname is taken
    if (loginReply.ok || !loginReply.status) reply = loginReply;
  }
  const account = readReply(reply, signInReplySchema);
  if (!account) return errorMessageOf(reply);
  if (game.state !== 'menu') return 'Você já está jogando.'; // no change of account during a game
  const { id } = account.user;
  acctSet(account);
  unsentLookAccountId.remove(); // no look is left to upload: the last sign-out has deleted it
  if (isNewAccount) cloud.status = 'ok'; // a new account has no farm on the server that could be missing here
  // The account gets a copy of the farm. The original stays, because a brother may play it without an account.
  if (shouldCopyFarm && copyFarmToAccount(currentFarm.key, id)) return null;
  cloud.isNewAccount = isNewAccount;
  chooseAccountFarm(id);
  return null;
}

/** Signs out; the account's farm stays on this device. */
export function acctLogout(): void {
  if (!acct.user) return;
  api('POST', '/logout');
  acctSet(null);
  chooseFarmAfterSignOut();
}

/** Deletes the account. Resolves to an error message, or to null. */
export const acctDelete = (password: string): Promise<string | null> =>
  holdRequestsDuring(deleteAccount(password));

async function deleteAccount(password: string) {
  const { token, user } = acct;
  // When a device is full, it deletes farms that are also on the server. The server is about to delete its copy of this
  // farm, so the device must keep its own.
  markServerCopyUnknown();
  const reply = await api('DELETE', '/account', { password }, { mayEndSession: true });
  if (reply.status !== 204) return errorMessageOf(reply);
  if (acct.token === token) {
    acctSet(null);
    if (game.state === 'menu') chooseFarmAfterSignOut(); // a game that has started meanwhile keeps its farm
  }
  if (user) detachFarms(user.id);
  return null;
}

/** Id of the account whose new look isn't on the server yet; 0 if there is none. */
const unsentLookAccountId = storedValue('trv-visual', integer(), 0);

/** Changes the look of the account's character, here and on the server. */
export async function acctSetLook(look?: Look): Promise<void> {
  const { user } = acct;
  if (!user || !look) return;
  acctUpdate({ look });
  unsentLookAccountId.write(user.id);
  const { status } = await api('PUT', '/me', { look });
  if (status && status < 500) unsentLookAccountId.remove();
}

/** Loads the account's nickname and look from the server: another device may have changed them. */
export async function acctRefresh(): Promise<void> {
  const { token, user } = acct;
  if (!token) return;
  const isLookUnsent = () => unsentLookAccountId.read() === user?.id;
  if (isLookUnsent()) await acctSetLook(readLook(user?.look)); // otherwise the server's older look would replace it
  const profileReply = readReply(await api('GET', '/me'), v.object({ user: accountUserSchema }));
  if (!profileReply || acct.token !== token) return;
  const { nick, look } = profileReply.user;
  acctUpdate({ nick, ...(look !== undefined && !isLookUnsent() && { look }) });
}

/** Returns how long ago `timestamp` (ms since the epoch) was, such as "há 5 min", or '' without a timestamp. */
export function agoText(timestamp?: number): string {
  if (!timestamp) return '';
  const seconds = Math.max(0, (Date.now() - timestamp) / 1000);
  if (seconds < 90) return 'agora há pouco';
  if (seconds < 3600) return `há ${Math.round(seconds / 60)} min`;
  if (seconds < 2 * 86_400) return `há ${Math.round(seconds / 3600)} h`;
  return `há ${Math.round(seconds / 86_400)} dias`;
}

// --- the account's character ---

accountNick.answer(() => acct.user?.nick ?? '');
saveAccountLook.answer(acctSetLook);
accountFarmer.answer(() => {
  const look = readLook(acct.user?.look);
  return acct.user && look ? { name: acct.user.nick, look } : null;
});
