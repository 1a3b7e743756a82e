import { randomBytes, type ScryptOptions, scrypt, timingSafeEqual } from 'node:crypto';
import type { Caller } from '../core/http';
import { inTurn } from '../core/turns';

/** Parameters of scrypt: each guess at a password costs 32 MB of memory. */
const COST = { N: 2 ** 15, r: 8, p: 2, maxmem: 64 * 1024 * 1024 };
const LENGTH = 32;

const derive = (password: string, salt: Buffer, cost: ScryptOptions) =>
  new Promise<Buffer>((done, fail) => {
    // keyboards may write the same letter as different characters
    scrypt(
      password.normalize('NFKC'),
      salt,
      LENGTH,
      { ...cost, maxmem: COST.maxmem },
      (error, key) => (error ? fail(error) : done(key)),
    );
  });

const NOBODY: Caller = { place: '', gone: () => false };

/** Returns what is stored of a password: scrypt's parameters, the salt and the hash. */
export async function hashPassword(password: string, caller = NOBODY): Promise<string> {
  const salt = randomBytes(16);
  const key = await inTurn(caller, () => derive(password, salt, COST));
  return [COST.N, COST.r, COST.p, salt.toString('base64'), key.toString('base64')].join(':');
}

/** Is compared with the password when there is no account, so that this takes as long as with a wrong password. */
const nothing = hashPassword(randomBytes(16).toString('hex'));

export async function isPassword(
  password: string,
  kept: string | undefined,
  caller = NOBODY,
): Promise<boolean> {
  const [N, r, p, salt = '', key = ''] = (kept ?? (await nothing)).split(':');
  const cost = { N: Number(N), r: Number(r), p: Number(p) };
  const given = await inTurn(caller, () => derive(password, Buffer.from(salt, 'base64'), cost));
  return timingSafeEqual(given, Buffer.from(key, 'base64')) && kept !== undefined;
}
