import type { Context } from 'hono';
import { createMiddleware } from 'hono/factory';
import { refuse } from '../core/http';
import { type Account, whoHas } from './accounts';

export interface SignedIn {
  Variables: { account: Account };
}

export const tokenOf = (c: Context) =>
  c.req.header('authorization')?.match(/^Bearer ([\w-]{1,100})$/)?.[1] ?? '';

/** Lets only players with an account through, who is then `c.var.account`. */
export const signedIn = createMiddleware<SignedIn>(async (c, next) => {
  const account = whoHas(tokenOf(c));
  if (!account) refuse(401, 'Sua sessão expirou. Entre de novo na conta.', 'sessao');
  c.set('account', account);
  await next();
});
