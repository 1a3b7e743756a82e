import * as v from 'valibot';
import { hook } from '../../src/engine/core/hook';
import { settings } from '../core/settings';

/** What a store says of a purchase: paid for, not, or nothing for now. */
export type Verdict = 'paid' | 'refused' | 'unknown';

const answer = v.object({ pago: v.boolean(), conta: v.optional(v.string()) });

/**
 * Asks the store's checker whether somebody paid for a thing. Without a checker nothing is believed:
 * the purchase waits in the store, which gives the money back after some days.
 */
export const askStore = hook(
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
      const { pago, conta } = v.parse(answer, await reply.json());
      // bought by somebody else: what the page gave the store with the purchase
      return pago && (conta ?? `u${account}`) === `u${account}` ? 'paid' : 'refused';
    } catch (error) {
      console.error('The store did not answer.', error);
      return 'unknown';
    }
  },
);
