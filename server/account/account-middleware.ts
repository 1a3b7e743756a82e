import type { Context } from 'hono';
import { createMiddleware } from 'hono/factory';
import { refuse, refuseWithDelay, requestHousehold, sharedNetworkFactor } from '../core/http';
import { burstLimit } from '../core/limits';
import { type Account, findAccountByToken } from './accounts';

/** Type of Hono's context for requests with an account. */
export interface AccountEnv {
  Variables: { account: Account };
}
/** Type of Hono's context for requests with or without an account. */
export interface OptionalAccountEnv {
  Variables: { account: Account | undefined };
}

export const readToken = (context: Context) =>
  context.req.header('authorization')?.match(/^Bearer ([\w-]{1,100})$/)?.[1] ?? '';

/** Limits an account's requests, per second and at once. The game sends far fewer. */
const canSendRequest = burstLimit(5, 40);
/**
 * Limits a household's requests without an account, per second and at once. The limit is high, because a whole school
 * may share an address.
 */
const canSendAnonymously = burstLimit(30, 600);

/** Middleware that finds the account of a request, and refuses accounts and households that send too many requests. */
export const identifyAccount = createMiddleware<OptionalAccountEnv>(async (context, next) => {
  const account = findAccountByToken(readToken(context));
  const household = requestHousehold(context);
  if (
    !(account
      ? canSendRequest(account.id)
      : canSendAnonymously(household, 1 / sharedNetworkFactor(household)))
  ) {
    await refuseWithDelay('Calma! Espere um pouquinho.');
  }
  context.set('account', account);
  await next();
});

/**
 * Middleware that refuses requests without an account. The routes after it find the account in `context.var.account`.
 */
export const requireAccount = createMiddleware<AccountEnv>(async (context, next) => {
  if (context.get('account')) return next();
  // pages send these requests only with a token, so a proxy or filter in the player's network has removed it
  if (!readToken(context)) refuse(401, 'Esta rede não deixa sua conta passar. Tente por outra.');
  refuse(401, 'Sua sessão expirou. Entre de novo na conta.', 'sessao');
});
