import { sfx } from '../../engine/sound/sfx';
import { give } from '../bag';
import { soundsFrom } from '../hearing';
import { countOf, itemOf } from '../items';
import { farmText } from '../news';
import type { Worker } from './helper';
import { JOB_INFO } from './jobs';

declare module '../items' {
  interface ItemDef {
    /** the kind of goods as which a helper carries it; a kind of its own if absent */
    load?: 'madeira' | 'pedra' | 'peixe' | 'carne' | 'minerio';
  }
}

/** Carrying that much of a kind, he goes home; the last thing he did may give him more. */
const BAG_MAX: Record<string, number> = { madeira: 8, pedra: 6, peixe: 3, carne: 2, minerio: 3 };

export const bagKind = (k: string): string => itemOf(k)?.load ?? k;

/** How much he carries, of one kind or altogether. */
export function wBagCount({ bag }: Worker, kind?: string): number {
  let n = 0;
  for (const k in bag) if (!kind || bagKind(k) === kind) n += bag[k] ?? 0;
  return n;
}

export const wBagFull = (w: Worker) =>
  Object.keys(BAG_MAX).some((kind) => wBagCount(w, kind) >= (BAG_MAX[kind] as number));

/** He must go home first: he carries enough, or goods that aren't of his job. */
export function mustStore(w: Worker): boolean {
  const all = wBagCount(w);
  const { goods } = JOB_INFO[w.job];
  return all > 0 && (!goods || wBagCount(w, goods) < all || wBagFull(w));
}

export function load({ bag }: Worker, k: string, n: number): void {
  bag[k] = (bag[k] ?? 0) + n;
}

/** The first thing in his arms; none when they are empty. */
export function firstLoad({ bag }: Worker): string | undefined {
  for (const k in bag) if ((bag[k] ?? 0) > 0) return k;
  return undefined;
}

/** Puts all that he carries into the farm's stock. */
export function stashBag(w: Worker): void {
  const got: string[] = [];
  for (const [k, n] of Object.entries(w.bag)) {
    if (n <= 0) continue;
    give(k, n);
    got.push(`+${countOf(n, k)}`);
  }
  w.bag = {};
  if (!got.length) return;
  farmText(w.pos, 2.2, got.join(' · '), 'gold');
  soundsFrom(w.pos, 14, () => sfx.pickup());
}
