import { randomBytes, type ScryptOptions, scrypt, timingSafeEqual } from 'node:crypto';

/** Work and memory (32 MB) that one guess costs. */
const COST = { N: 2 ** 15, r: 8, p: 2, maxmem: 64 * 1024 * 1024 };
const LENGTH = 32;

/** Passwords worked out at the same time; the threads that are left read the page's files. */
const AT_ONCE = 2;
let working = 0;
/** Those who wait, by the place from which they ask, in the order in which their turns come. */
const waiting = new Map<string, (() => void)[]>();

/** Whoever asks for many delays himself: after each one the next place has its turn. */
async function inTurn<T>(place: string, work: () => Promise<T>): Promise<T> {
  if (working < AT_ONCE) working++;
  else {
    await new Promise<void>((go) => {
      const own = waiting.get(place);
      if (own) own.push(go);
      else waiting.set(place, [go]);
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
  const [place, [go, ...others]] = next;
  waiting.delete(place);
  if (others.length) waiting.set(place, others); // behind everybody else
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
 * What is kept of a password: its cost, its salt and what scrypt makes of them. Those who ask from one
 * place wait for one another, and not by their accounts, which are quickly made.
 */
export async function hashPassword(password: string, place = ''): Promise<string> {
  const salt = randomBytes(16);
  const key = await inTurn(place, () => derive(password, salt, COST));
  return [COST.N, COST.r, COST.p, salt.toString('base64'), key.toString('base64')].join(':');
}

/** Against nothing, a password takes as long as against one that is wrong. */
const nothing = hashPassword(randomBytes(16).toString('hex'));

export async function isPassword(
  password: string,
  kept: string | undefined,
  place = '',
): Promise<boolean> {
  const [N, r, p, salt = '', key = ''] = (kept ?? (await nothing)).split(':');
  const cost = { N: Number(N), r: Number(r), p: Number(p) };
  const given = await inTurn(place, () => derive(password, Buffer.from(salt, 'base64'), cost));
  return timingSafeEqual(given, Buffer.from(key, 'base64')) && kept !== undefined;
}
