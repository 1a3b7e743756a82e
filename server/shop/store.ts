import * as v from 'valibot';
import { hook } from '../../src/engine/core/hook';
import { settings } from '../core/settings';

/** Whether a purchase is paid; 'unknown' if the server can't find it out now. */
export type PurchaseStatus = 'paid' | 'refused' | 'unknown';

/** Response of the service that checks purchases: whether one is paid (`pago`), and the buyer's id (`conta`). */
const purchaseCheckSchema = v.object({ pago: v.boolean(), conta: v.optional(v.string()) });

/**
 * Asks the service that checks purchases whether an account has paid for a product. Without such a service, the server
 * accepts no purchases, and the store refunds them after some days.
 */
export const checkPurchase = hook(
  async (product: string, token: string, accountId: number): Promise<PurchaseStatus> => {
    if (!settings.purchaseCheckUrl) return 'unknown';
    try {
      const response = await fetch(settings.purchaseCheckUrl, {
        method: 'POST',
        headers: {
          'content-type': 'application/json',
          authorization: `Bearer ${settings.purchaseCheckSecret}`,
        },
        body: JSON.stringify({ produto: product, token }),
        signal: AbortSignal.timeout(10_000),
      });
      if (!response.ok) return 'unknown';
      const { pago: isPaid, conta: buyerId } = v.parse(purchaseCheckSchema, await response.json());
      // Refuse purchases of other accounts. The page has given the buyer's account to the store: `u12` has the id 12.
      return isPaid && (buyerId ?? `u${accountId}`) === `u${accountId}` ? 'paid' : 'refused';
    } catch (error) {
      console.error('The store did not answer.', error);
      return 'unknown';
    }
  },
);
