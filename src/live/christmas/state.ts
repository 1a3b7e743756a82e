import * as v from 'valibot';
import { or } from '../../engine/core/outside';
import { lsGet } from '../../online/account/state';
import { readText, removeText, writeText } from '../../shell/device';

// Whoever runs the server begins Christmas and ends it; this device remembers the last word.

export const KEPT = 'trv-eventos';
const TEST = 'trv-natal-teste';

/** ?natal=teste shows it on this device alone, until ?natal=nao. */
function wished(): boolean {
  const asked = new URLSearchParams(location.search).get('natal');
  if (asked === 'teste') writeText(TEST, '1');
  if (asked === 'nao') removeText(TEST);
  return readText(TEST) === '1';
}
export const natalTeste = wished();

const kept = v.safeParse(v.object({ natal: or(v.boolean(), false) }), lsGet(KEPT));

export const NATAL = {
  /** it is to be shown, and it shows */
  quer: natalTeste || (kept.success && kept.output.natal),
  on: false,
};
