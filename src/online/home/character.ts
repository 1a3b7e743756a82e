import { $ } from '../../engine/core/page';
import { readLook } from '../../farm/looks';
import { openAccountCreator } from '../../shell/creator/creator';
import { readCurrentFarm } from '../../shell/save-file';
import { acctSetLook } from '../account/account';
import { acct } from '../account/state';

/**
 * Makes sure that the account has a character. If possible, takes the one of the current farm; otherwise opens the
 * character creator, calls `onCreated` afterwards, and returns true.
 */
export function ensureCharacter(onCreated: () => void): boolean {
  if (!acct.user || readLook(acct.user.look)) return false;
  const { profile } = (readCurrentFarm().farm ?? {}) as { profile?: { look?: unknown } };
  const farmLook = readLook(profile?.look);
  if (farmLook) {
    acctSetLook({ ...farmLook });
    return false;
  }
  openAccountCreator(onCreated);
  return true;
}

/** True while the character creator is open. */
export const isCharacterCreatorOpen = () => $('creator')?.hidden === false;
