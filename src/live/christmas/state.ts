import * as v from 'valibot';
import { storedValue } from '../../shell/device';
import { testSwitch } from '../test-switch';

// The server begins and ends Christmas. The device remembers its last answer.

export const lastAnswer = storedValue('trv-eventos', v.object({ natal: v.boolean() }), {
  natal: false,
});
/** Christmas is shown on this device as a test, whatever the server says. */
export const natalTeste = testSwitch('natal', { teste: '1' }) !== null;

export const NATAL = {
  /** Christmas should be shown */
  quer: natalTeste || lastAnswer.read().natal,
  /** Christmas is being shown */
  on: false,
};
