import { randomBytes, type ScryptOptions, scrypt, timingSafeEqual } from 'node:crypto';
import type { Client } from '../core/http';
import { runInTurn } from '../core/turns';

/** Parameters of scrypt: each guess at a password costs 32 MB of memory. */
const SCRYPT_COST = { N: 2 ** 15, r: 8, p: 2, maxmem: 64 * 1024 * 1024 };
const HASH_LENGTH = 32;

const deriveKey = (password: string, salt: Buffer, cost: ScryptOptions) =>
  new Promise<Buffer>((done, fail) => {
    // keyboards may write the same letter as different characters
    scrypt(
      password.normalize('NFKC'),
      salt,
      HASH_LENGTH,
      { ...cost, maxmem: SCRYPT_COST.maxmem },
      (error, key) => (error ? fail(error) : done(key)),
    );
  });

const NO_CLIENT: Client = { place: '', gone: () => false };

/** Returns what is stored of a password: scrypt's parameters, the salt and the hash. */
export async function hashPassword(password: string, client = NO_CLIENT): Promise<string> {
  const salt = randomBytes(16);
  const key = await runInTurn(client, () => deriveKey(password, salt, SCRYPT_COST));
  return [
    SCRYPT_COST.N,
    SCRYPT_COST.r,
    SCRYPT_COST.p,
    salt.toString('base64'),
    key.toString('base64'),
  ].join(':');
}

/** Is compared with the password when there is no account, so that this takes as long as with a wrong password. */
const dummyHash = hashPassword(randomBytes(16).toString('hex'));

export async function isCorrectPassword(
  password: string,
  storedHash: string | undefined,
  client = NO_CLIENT,
): Promise<boolean> {
  const [N, r, p, salt = '', key = ''] = (storedHash ?? (await dummyHash)).split(':');
  const cost = { N: Number(N), r: Number(r), p: Number(p) };
  const given = await runInTurn(client, () =>
    deriveKey(password, Buffer.from(salt, 'base64'), cost),
  );
  return timingSafeEqual(given, Buffer.from(key, 'base64')) && storedHash !== undefined;
}
