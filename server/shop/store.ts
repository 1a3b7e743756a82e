import * as v from 'valibot';
import { hook } from '../../src/engine/core/hook';
import { settings } from '../core/settings';

/** Whether a purchase is paid; `unknown` if that can't be found out now. */
export type Verdict = 'paid' | 'refused' | 'unknown';

const answerSchema = v.object({ pago: v.boolean(), conta: v.optional(v.string()) });

/**
 * Asks the service that checks purchases whether an account has paid for a product. Without such a service no purchase
 * is accepted, and the store refunds it after some days.
 */
export const checkPurchase = hook(
  async (product: string, token: string, account: number): Promise<Verdict> => {
    if (!settings.store) return 'unknown';
    try {
      const reply = await fetch(settings.store, {
        method: 'POST',
        headers: {
          'content-type': 'application/json',
          authorization: `Bearer ${settings.storeSecret}`,
        },
        body: JSON.stringify({ produto: product, token }),
        signal: AbortSignal.timeout(10_000),
      });
      if (!reply.ok) return 'unknown';
      const { pago, conta } = v.parse(answerSchema, await reply.json());
      // `conta` is the account that the page named to the store when it bought this
      return pago && (conta ?? `u${account}`) === `u${account}` ? 'paid' : 'refused';
    } catch (error) {
      console.error('The store did not answer.', error);
      return 'unknown';
    }
  },
);
