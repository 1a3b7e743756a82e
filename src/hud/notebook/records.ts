import * as v from 'valibot';
import { game } from '../../engine/core/game';
import { counts, may, or, whole } from '../../engine/core/outside';
import { SAVED, section } from '../../engine/core/section';
import { set } from '../../engine/core/set';
import { have } from '../../farm/bag';
import { netMode } from '../../farm/deed';
import { earn } from '../../farm/money';
import { SHARED, shared } from '../../farm/shared';
import { acting } from '../../online/coop/acting';
import { chestMove } from '../../online/together/chest';
import { vizBuy } from '../../places/neighbours/trade';
import { shopBuy } from '../../shell/market/trade';
import { pageOf, type Tally } from './pages';

const best = or(v.tuple([whole(), whole()]), [0, 0]);

const savedBook = v.object({
  /** how many of each item were produced; missing if there was none */
  n: or(counts, {}),
  /** pages whose prize was taken */
  prem: or(counts, {}),
  /** today's totals, and the day's number */
  dia: or(
    v.object({
      d: or(whole(), 0),
      colheita: or(whole(), 0),
      pesca: or(whole(), 0),
      moedas: or(whole(), 0),
    }),
    { d: 0, colheita: 0, pesca: 0, moedas: 0 },
  ),
  /** the highest total of a day, and that day's number */
  rec: or(v.object({ colheita: best, pesca: best, moedas: best }), {
    colheita: [0, 0],
    pesca: [0, 0],
    moedas: [0, 0],
  }),
  /** coins earned since the notebook was begun */
  ganho: or(whole(), 0),
});
type Book = v.InferOutput<typeof savedBook>;

const blank = (): Book => v.parse(savedBook, { dia: {}, rec: {} });

/** The farmer's notebook. */
export const caderno = blank();

/** Items found for the first time that are still to be announced. */
export const news: string[] = [];

/** Adds to today's total, and keeps the best day. */
function tally(kind: Tally, n: number): void {
  if (caderno.dia.d !== game.day) caderno.dia = { d: game.day, colheita: 0, pesca: 0, moedas: 0 };
  caderno.dia[kind] += n;
  if (caderno.dia[kind] > caderno.rec[kind][0]) caderno.rec[kind] = [caderno.dia[kind], game.day];
}

/** Adds n of an item to the notebook. */
function note(k: string, n: number): void {
  if (!caderno.n[k]) news.push(k);
  caderno.n[k] = (caderno.n[k] ?? 0) + n;
  const kind = pageOf().get(k)?.tally;
  if (kind) tally(kind, n);
}

// --- items produced: whatever there is more of than at the last check ---

let before: Map<string, number> | undefined;

/** Remembers the current amounts: only what is added later counts as produced. */
function begin(): void {
  before = new Map([...pageOf().keys()].map((k) => [k, have(k)]));
}

/**
 * False for guests, who can only read the notebook. What a guest produces goes into the guest's own backpack, so it
 * isn't counted on the host either.
 */
const watches = () => netMode() !== 'guest' && game.state !== 'menu';

/** Adds everything produced since the last check to the notebook. */
export function cadernoConta(): void {
  if (!watches()) {
    before = undefined;
    return;
  }
  if (!before) {
    begin();
    return;
  }
  for (const [k, was] of before) {
    const is = have(k);
    if (is === was) continue;
    if (is > was) note(k, is - was);
    before.set(k, is);
  }
}

// Items that were bought, or taken out of the shared chest, don't count as produced.
const notProduced =
  <G>(inner: (given: G) => boolean) =>
  (given: G) => {
    if (acting.who || !before) return inner(given);
    cadernoConta();
    const sent = inner(given);
    begin();
    return sent;
  };
shopBuy.wrap(notProduced);
vizBuy.wrap(notProduced);
chestMove.wrap(notProduced);

earn.after((_told, n) => {
  if (n <= 0 || netMode() === 'guest') return;
  caderno.ganho += Math.round(n);
  tally('moedas', Math.round(n));
});

// --- saving and loading ---

SAVED.caderno = section({
  read: may(savedBook),
  write: () => {
    if (before && !acting.who) cadernoConta(); // include what was produced since the last check
    return caderno;
  },
  load: (saved) => {
    Object.assign(caderno, blank(), structuredClone(saved));
    news.length = 0;
    before = undefined;
    // on a farm without a notebook, the items that it has count as found
    if (!saved) for (const k of pageOf().keys()) if (have(k) > 0) caderno.n[k] = have(k);
  },
});

// guests see the farm's notebook
SHARED.cd = shared({
  now: () => caderno,
  read: savedBook,
  take: (saved) => void set(caderno, saved),
});
