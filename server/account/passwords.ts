import { randomBytes, type ScryptOptions, scrypt, timingSafeEqual } from 'node:crypto';
import { runInTurn } from '../core/expensive-tasks';
import type { Client } from '../core/http';

/** Parameters of scrypt: each guess at a password costs 32 MB of memory. */
const SCRYPT_OPTIONS = { N: 2 ** 15, r: 8, p: 2, maxmem: 64 * 1024 * 1024 };
const HASH_BYTES = 32;

const deriveKey = (password: string, salt: Buffer, options: ScryptOptions) =>
  new Promise<Buffer>((resolve, reject) => {
    // keyboards may encode the same letter in different ways
    scrypt(
      password.normalize('NFKC'),
      salt,
      HASH_BYTES,
      { ...options, maxmem: SCRYPT_OPTIONS.maxmem },
      (error, key) => (error ? reject(error) : resolve(key)),
    );
  });

/** The client to use when the server hashes a password for itself, as at its start, and not for a request. */
const SERVER_AS_CLIENT: Client = { address: '', hasDisconnected: () => false };

/** Returns the text that is stored for a password: scrypt's parameters, the salt and the hash. */
export async function hashPassword(password: string, client = SERVER_AS_CLIENT): Promise<string> {
  const salt = randomBytes(16);
  const key = await runInTurn(client, () => deriveKey(password, salt, SCRYPT_OPTIONS));
  return [
    SCRYPT_OPTIONS.N,
    SCRYPT_OPTIONS.r,
    SCRYPT_OPTIONS.p,
    salt.toString('base64'),
    key.toString('base64'),
  ].join(':');
}

/** Hash for sign-ins to accounts that don't exist, so that these take as long as sign-ins with a wrong password. */
const dummyHash = hashPassword(randomBytes(16).toString('hex'));

export async function isCorrectPassword(
  password: string,
  storedHash: string | undefined,
  client = SERVER_AS_CLIENT,
): Promise<boolean> {
  const [costFactor, blockSize, parallelization, salt = '', storedKey = ''] = (
    storedHash ?? (await dummyHash)
  ).split(':');
  const options = { N: Number(costFactor), r: Number(blockSize), p: Number(parallelization) };
  const enteredKey = await runInTurn(client, () =>
    deriveKey(password, Buffer.from(salt, 'base64'), options),
  );
  return timingSafeEqual(enteredKey, Buffer.from(storedKey, 'base64')) && storedHash !== undefined;
}
