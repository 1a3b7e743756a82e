import { game } from '../../engine/core/game';
import { hook } from '../../engine/core/hook';
import { bag, give, have } from '../../farm/bag';
import { netMode } from '../../farm/deed';
import { goodsText } from '../../farm/items';
import { toast } from '../../farm/page';
import { toolDoFix, type Workshop } from './jobs';
import { toolFixCost } from './prices';
import { toolDurOf, toolMax, type WearTool } from './wear';

/** True if this device can show rewarded ads. Upper layers answer this. */
export const adExiste = hook((): boolean => false);
/**
 * Shows a rewarded ad. Calls `prize` if the player watched it to the end. Otherwise it calls `failed` with a short code
 * and a sentence for the player; without `failed`, a toast shows that sentence.
 */
export const adVer = hook(
  (_kind: string, _prize: () => void, _failed?: (why: string, says: string) => void): void => {},
);

/**
 * True if the player can watch an ad to get the missing part of a price. Guests can't, because the host keeps their
 * goods.
 */
export const toolAdPode = () => adExiste() && netMode() !== 'guest';

const canBeRepaired = (tool: WearTool) =>
  !bag.toolDur.jobs[tool] && toolDurOf(tool) < toolMax(tool);

/** Repairs a tool after the player has watched an ad, which gives what is missing of the price. */
export function toolFixAd(tool: WearTool, at: Workshop): void {
  if (!canBeRepaired(tool)) return;
  adVer('ferramenta', () => {
    if (!canBeRepaired(tool)) return;
    const { cost, coins } = toolFixCost(tool, at.where);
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
    toolDoFix({ t: tool, ...at });
  });
}
