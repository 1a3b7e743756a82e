import { randomBytes, type ScryptOptions, scrypt, timingSafeEqual } from 'node:crypto';

/** Work and memory (32 MB) that one guess costs. */
const COST = { N: 2 ** 15, r: 8, p: 2, maxmem: 64 * 1024 * 1024 };
const LENGTH = 32;

/** Passwords worked out at the same time; the threads that are left read the page's files. */
const AT_ONCE = 2;
let working = 0;
/** Those who wait, by who asked, in the order in which their turns come. */
const waiting = new Map<string | number, (() => void)[]>();

/** Whoever asks for many delays himself: after each one the next asker has his turn. */
async function inTurn<T>(who: string | number, work: () => Promise<T>): Promise<T> {
  if (working < AT_ONCE) working++;
  else {
    await new Promise<void>((go) => {
      const own = waiting.get(who);
      if (own) own.push(go);
      else waiting.set(who, [go]);
    });
  }
  try {
    return await work();
  } finally {
    callNext();
  }
}

/** Whoever is called takes the place that has become free. */
function callNext() {
  const [next] = waiting;
  if (!next) return void working--;
  const [who, [go, ...others]] = next;
  waiting.delete(who);
  if (others.length) waiting.set(who, others); // behind everybody else
  go?.();
}

const derive = (password: string, salt: Buffer, cost: ScryptOptions) =>
  new Promise<Buffer>((done, fail) => {
    // the same letters may be written in two ways, by another keyboard
    scrypt(
      password.normalize('NFKC'),
      salt,
      LENGTH,
      { ...cost, maxmem: COST.maxmem },
      (error, key) => (error ? fail(error) : done(key)),
    );
  });

/**
 * What is kept of a password: its cost, its salt and what scrypt makes of them. `who` asks for it (an
 * address or an account): those of one asker wait for one another.
 */
export async function hashPassword(password: string, who: string | number = ''): Promise<string> {
  const salt = randomBytes(16);
  const key = await inTurn(who, () => derive(password, salt, COST));
  return [COST.N, COST.r, COST.p, salt.toString('base64'), key.toString('base64')].join(':');
}

/** Against nothing, a password takes as long as against one that is wrong. */
const nothing = hashPassword(randomBytes(16).toString('hex'));

export async function isPassword(
  password: string,
  kept: string | undefined,
  who: string | number = '',
): Promise<boolean> {
  const [N, r, p, salt = '', key = ''] = (kept ?? (await nothing)).split(':');
  const cost = { N: Number(N), r: Number(r), p: Number(p) };
  const given = await inTurn(who, () => derive(password, Buffer.from(salt, 'base64'), cost));
  return timingSafeEqual(given, Buffer.from(key, 'base64')) && kept !== undefined;
}
