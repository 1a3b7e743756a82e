import { give } from '../../farm/bag';
import { helpOf } from '../../farm/help';
import { type HelpItem, unpacked } from '../wire';

/** What somebody gains, by item. */
export type Gains = Record<string, number>;

/**
 * Lays one thing that a visitor did on the farm as it is now; how much came of it. With `gains` the
 * player owns the farm and gets the goods, which are counted there.
 */
export function ajAplica(item: HelpItem, gains?: Gains): number {
  const [kind = '', key = ''] = unpacked(item) ?? [];
  const gain = (k: string, n: number) => {
    if (!gains) return;
    give(k, n);
    gains[k] = (gains[k] ?? 0) + n;
  };
  try {
    return helpOf(kind)?.apply(key, gain, item.d ?? {}) ?? 0;
  } catch (error) {
    console.error(`Ajuda que não coube na fazenda: ${kind}`, error);
    return 0;
  }
}
