import type { Context } from 'hono';
import { createMiddleware } from 'hono/factory';
import { refuse } from '../core/http';
import { pace } from '../core/limits';
import { type Account, whoHas } from './accounts';

export interface SignedIn {
  Variables: { account: Account };
}

export const tokenOf = (c: Context) =>
  c.req.header('authorization')?.match(/^Bearer ([\w-]{1,100})$/)?.[1] ?? '';

/** What one account may ask, many times what its pages do. */
const asks = pace(5, 40);
/** ms that a refusal takes: given at once, refusals alone would keep the server busy. */
const REFUSING = 1000;

/** Lets only players with an account through, who is then `c.var.account`. */
export const signedIn = createMiddleware<SignedIn>(async (c, next) => {
  if (c.get('account')) return next(); // the rule of a whole family has let him through
  const account = whoHas(tokenOf(c));
  if (!account) refuse(401, 'Sua sessão expirou. Entre de novo na conta.', 'sessao');
  if (!asks(account.id)) {
    await new Promise((over) => setTimeout(over, REFUSING));
    refuse(429, 'Calma! Espere um pouquinho.');
  }
  c.set('account', account);
  await next();
});
