import * as v from 'valibot';
import { storedValue } from '../../shell/device';
import { readTestSwitch } from '../test-switch';

// The server decides when Christmas begins and ends.

/** The server's last reply to the question whether it is Christmas, stored on this device. */
export const storedChristmasReply = storedValue('trv-eventos', v.object({ natal: v.boolean() }), {
  natal: false,
});
/** Christmas is shown on this device as a test, whatever the server says. */
export const isChristmasTest = readTestSwitch('natal', { teste: '1' }) !== null;

/** Whether it is Christmas on the farm. */
export const NATAL = {
  /** true if the server says that it is Christmas, or if this is a test */
  isChristmas: isChristmasTest || storedChristmasReply.read().natal,
  /** true while the decorations are on the farm */
  hasDecorations: false,
};
