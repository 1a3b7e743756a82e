import * as v from 'valibot';
import { or } from '../../engine/core/outside';
import { lsGet } from '../../online/account/state';
import { testSwitch } from '../test-switch';

// Whoever runs the server begins Christmas and ends it; this device remembers the last word.

export const KEPT = 'trv-eventos';
/** Shown on this device, whatever the server says. */
export const natalTeste = testSwitch('natal', { teste: '1' }) !== null;

const kept = v.safeParse(v.object({ natal: or(v.boolean(), false) }), lsGet(KEPT));

export const NATAL = {
  /** it is to be shown, and it shows */
  quer: natalTeste || (kept.success && kept.output.natal),
  on: false,
};
