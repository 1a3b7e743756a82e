import { $ } from '../../engine/core/page';
import { readLook } from '../../farm/looks';
import { openAccountCreator } from '../../shell/creator/creator';
import { lookForSave } from '../../shell/save-file';
import { acctSetLook } from '../account/account';
import { acct } from '../account/state';

/** Lets an account that has no farmer make one, and then goes on; false when it has one. */
export function ensureCharacter(goOn: () => void): boolean {
  if (!acct.user || readLook(acct.user.look)) return false;
  const { profile } = (lookForSave().farm ?? {}) as { profile?: { look?: unknown } };
  const alone = readLook(profile?.look);
  if (alone) {
    acctSetLook({ ...alone });
    return false;
  }
  const menu = $('menu');
  if (menu) menu.inert = true;
  openAccountCreator(() => {
    if (menu) menu.inert = false;
    goOn();
  });
  return true;
}

/** The farmer is being made: the start screen waits. */
export const makingFarmer = () => $('creator')?.hidden === false;
