import * as v from 'valibot';
import { remembered } from '../../shell/device';
import { testSwitch } from '../test-switch';

// Whoever runs the server begins Christmas and ends it; this device remembers the last word.

export const lastWord = remembered('trv-eventos', v.object({ natal: v.boolean() }), {
  natal: false,
});
/** Shown on this device, whatever the server says. */
export const natalTeste = testSwitch('natal', { teste: '1' }) !== null;

export const NATAL = {
  /** it is to be shown, and it shows */
  quer: natalTeste || lastWord.read().natal,
  on: false,
};
