import { Socket } from 'node:dgram';
import { expect, test, vi } from 'vitest';
import { settings } from '../core/settings';
import { findNetworkAddress } from './network-address';

test('with too many open files, the search for the network address fails, but the server keeps running', async () => {
  settings.host = '0.0.0.0';
  vi.spyOn(Socket.prototype, 'bind').mockImplementation(function (this: Socket) {
    setImmediate(() => this.emit('error', new Error('EMFILE')));
    return this;
  });
  await expect(findNetworkAddress()).rejects.toThrow('EMFILE');
});
