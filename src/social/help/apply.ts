import { give } from '../../farm/bag';
import { findVisitorHelp } from '../../farm/help';
import { decodeHelp, type HelpItem } from '../wire';

/** Gained amounts by item key. */
export type GainedGoods = Record<string, number>;

/**
 * Repeats on this farm what a visitor has done for its owner, such as harvesting a bed. Returns the amount, such as the
 * number of harvested crops; 0 if the farm has changed, and the work is no longer possible.
 *
 * The owner's device passes `gains`: the goods then go to the owner's backpack, and are added up in `gains`.
 */
export function ajAplica(help: HelpItem, gains?: GainedGoods): number {
  const [helpKind = '', targetKey = ''] = decodeHelp(help) ?? [];
  const gain = (itemKey: string, amount: number) => {
    if (!gains) return;
    give(itemKey, amount);
    gains[itemKey] = (gains[itemKey] ?? 0) + amount;
  };
  try {
    return findVisitorHelp(helpKind)?.apply(targetKey, gain, help.d ?? {}) ?? 0;
  } catch (error) {
    console.error(`Ajuda que não coube na fazenda: ${helpKind}`, error);
    return 0;
  }
}
