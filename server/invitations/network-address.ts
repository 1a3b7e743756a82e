import { createSocket } from 'node:dgram';
import { networkInterfaces } from 'node:os';
import { settings } from '../core/settings';

/**
 * Returns the address at which friends in the same network reach this computer; undefined if they can't. Virtual
 * machines have networks, too, so the address that this computer uses for the internet comes first.
 */
export async function findNetworkAddress(): Promise<string | undefined> {
  if (settings.host !== '0.0.0.0') return undefined;
  const socket = createSocket('udp4');
  // connecting sends nothing: it only makes the system choose one of its addresses
  const chosenAddress = await new Promise<string>((done, fail) => {
    // without a listener, an error such as too many open files would end the server
    socket.once('error', fail);
    socket.connect(9, '198.51.100.1', () => done(socket.address().address));
  }).finally(() => socket.close());
  const addresses = Object.values(networkInterfaces())
    .flatMap((networkInterface) => networkInterface ?? [])
    .flatMap(({ family, internal, address }) => (family === 'IPv4' && !internal ? address : []));
  return addresses.find((address) => address === chosenAddress) ?? addresses[0];
}
