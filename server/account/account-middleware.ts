import type { Context } from 'hono';
import { createMiddleware } from 'hono/factory';
import { limitFactorForNetwork, refuse, refuseWithDelay, requestHousehold } from '../core/http';
import { burstLimit } from '../core/limits';
import { type Account, findAccountByToken } from './accounts';

/** Variables in Hono's context of a request with an account. */
export interface AccountEnv {
  Variables: { account: Account };
}
/** Variables in Hono's context of a request with or without an account. */
export interface OptionalAccountEnv {
  Variables: { account: Account | undefined };
}

export const readToken = (context: Context) =>
  context.req.header('authorization')?.match(/^Bearer ([\w-]{1,100})$/)?.[1] ?? '';

/** Limits an account's requests: their average per second, and the most in one burst. The game sends far fewer. */
const canSendRequest = burstLimit(5, 40);
/**
 * Limits a household's requests without an account: their average per second, and the most in one burst. The limit is
 * high, because a whole school may share an address.
 */
const canSendAnonymously = burstLimit(30, 600);

/** Middleware that finds the account of a request, and refuses accounts and households that send too many requests. */
export const identifyAccount = createMiddleware<OptionalAccountEnv>(async (context, next) => {
  const account = findAccountByToken(readToken(context));
  const household = requestHousehold(context);
  if (
    !(account
      ? canSendRequest(account.id)
      : canSendAnonymously(household, 1 / limitFactorForNetwork(household)))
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
