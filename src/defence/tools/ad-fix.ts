import { game } from '../../engine/core/game';
import { hook } from '../../engine/core/hook';
import { bag, give, have } from '../../farm/bag';
import { multiplayerRole } from '../../farm/deed';
import { goodsText } from '../../farm/items';
import { toast } from '../../farm/page';
import { toolDoFix, type Workshop } from './jobs';
import { toolFixCost } from './prices';
import { type BreakableTool, toolDurOf, toolMax } from './wear';

/** True if this device can show ads that reward the player for watching. */
export const adExiste = hook((): boolean => false);
/**
 * Shows an ad. Calls `_onReward` if the player has watched it to the end. Otherwise calls `_onFailure` with a
 * short code and a message for the player; without `_onFailure`, a toast shows the message.
 */
export const adVer = hook(
  (
    _kind: string,
    _onReward: () => void,
    _onFailure?: (_code: string, _message: string) => void,
  ): void => {},
);

/**
 * True if the player can watch an ad to get the missing part of a price. Guests can't, because their goods are stored
 * on the host's device.
 */
export const toolAdPode = () => adExiste() && multiplayerRole() !== 'guest';

const canBeRepaired = (tool: BreakableTool) =>
  !bag.toolDur.jobs[tool] && toolDurOf(tool) < toolMax(tool);

/** Shows an ad, and then repairs a tool. The ad gives the player the materials and coins that they lack for it. */
export function toolFixAd(tool: BreakableTool, workshop: Workshop): void {
  if (!canBeRepaired(tool)) return;
  adVer('ferramenta', () => {
    if (!canBeRepaired(tool)) return;
    const { cost, coins } = toolFixCost(tool, workshop.where);
    const gifts: [string, number][] = [];
    for (const [item, count] of Object.entries(cost)) {
      const missingCount = count - have(item);
      if (missingCount <= 0) continue;
      give(item, missingCount);
      gifts.push([item, missingCount]);
    }
    if (game.coins < coins) {
      gifts.push(['moeda', coins - game.coins]);
      game.coins = coins;
    }
    if (gifts.length) toast(`O anúncio deu ${goodsText(gifts)}.`);
    toolDoFix({ t: tool, ...workshop });
  });
}
