import { game } from '../../engine/core/game';
import { hook } from '../../engine/core/hook';
import { bag, give, have } from '../../farm/bag';
import { netMode } from '../../farm/deed';
import { goodsText } from '../../farm/items';
import { toast } from '../../farm/page';
import { toolDoFix, type Workshop } from './jobs';
import { toolFixCost } from './prices';
import { toolDurOf, toolMax, type WearTool } from './wear';

/** Whether this device can show ads that are rewarded. */
export const adExiste = hook((): boolean => false);
/**
 * Shows one; `prize` runs if it was watched to its end. Otherwise `failed` hears why, in a word and
 * in a sentence for the player; without it he is told by a toast.
 */
export const adVer = hook(
  (_kind: string, _prize: () => void, _failed?: (why: string, says: string) => void): void => {},
);

/** Who lacks the price may watch an ad that gives it; never a guest, whose goods the host keeps. */
export const toolAdPode = () => adExiste() && netMode() !== 'guest';

const canBeMended = (t: WearTool) => !bag.toolDur.jobs[t] && toolDurOf(t) < toolMax(t);

export function toolFixAd(t: WearTool, at: Workshop): void {
  if (!canBeMended(t)) return;
  adVer('ferramenta', () => {
    if (!canBeMended(t)) return;
    const { cost, coins } = toolFixCost(t, at.where);
    const gifts: [string, number][] = [];
    for (const [k, n] of Object.entries(cost)) {
      const lack = n - have(k);
      if (lack <= 0) continue;
      give(k, lack);
      gifts.push([k, lack]);
    }
    if (game.coins < coins) {
      gifts.push(['moeda', coins - game.coins]);
      game.coins = coins;
    }
    if (gifts.length) toast(`O anúncio deu ${goodsText(gifts)}.`);
    toolDoFix({ t, ...at });
  });
}
