import * as v from 'valibot';
import { game } from '../../engine/core/game';
import { counts, integer, optionalField, orDefault } from '../../engine/core/outside';
import { SAVED_SECTIONS, section } from '../../engine/core/section';
import { set } from '../../engine/core/set';
import { have } from '../../farm/bag';
import { netMode } from '../../farm/deed';
import { earn } from '../../farm/money';
import { SHARED, shared } from '../../farm/shared';
import { acting } from '../../online/coop/acting';
import { chestMove } from '../../online/together/chest';
import { vizBuy } from '../../places/neighbours/trade';
import { shopBuy } from '../../shell/market/trade';
import { type DailyTotal, pagesByItem } from './pages';

const bestDaySchema = orDefault(v.tuple([integer(), integer()]), [0, 0]);

const bookSchema = v.object({
  /** how many of each item were produced; missing if there was none */
  n: orDefault(counts, {}),
  /** pages whose prize was taken */
  prem: orDefault(counts, {}),
  /** today's totals, and the day's number */
  dia: orDefault(
    v.object({
      d: orDefault(integer(), 0),
      colheita: orDefault(integer(), 0),
      pesca: orDefault(integer(), 0),
      moedas: orDefault(integer(), 0),
    }),
    { d: 0, colheita: 0, pesca: 0, moedas: 0 },
  ),
  /** the highest total of a day, and that day's number */
  rec: orDefault(
    v.object({ colheita: bestDaySchema, pesca: bestDaySchema, moedas: bestDaySchema }),
    {
      colheita: [0, 0],
      pesca: [0, 0],
      moedas: [0, 0],
    },
  ),
  /** coins earned since the notebook was begun */
  ganho: orDefault(integer(), 0),
});
type Book = v.InferOutput<typeof bookSchema>;

const emptyBook = (): Book => v.parse(bookSchema, { dia: {}, rec: {} });

/** The farmer's notebook. */
export const caderno = emptyBook();

/** Items found for the first time that are still to be announced. */
export const newItems: string[] = [];

/** Adds to today's total, and keeps the best day. */
function addToTotal(kind: DailyTotal, n: number): void {
  if (caderno.dia.d !== game.day) caderno.dia = { d: game.day, colheita: 0, pesca: 0, moedas: 0 };
  caderno.dia[kind] += n;
  if (caderno.dia[kind] > caderno.rec[kind][0]) caderno.rec[kind] = [caderno.dia[kind], game.day];
}

/** Adds n of an item to the notebook. */
function addToNotebook(k: string, n: number): void {
  if (!caderno.n[k]) newItems.push(k);
  caderno.n[k] = (caderno.n[k] ?? 0) + n;
  const kind = pagesByItem().get(k)?.tally;
  if (kind) addToTotal(kind, n);
}

// --- items produced: whatever there is more of than at the last check ---

let lastAmounts: Map<string, number> | undefined;

/** Remembers the current amounts: only what is added later counts as produced. */
function rememberAmounts(): void {
  lastAmounts = new Map([...pagesByItem().keys()].map((k) => [k, have(k)]));
}

/**
 * False for guests, who can only read the notebook. What a guest produces goes into the guest's own backpack, so it
 * isn't counted on the host either.
 */
const isCounting = () => netMode() !== 'guest' && game.state !== 'menu';

/** Adds everything produced since the last check to the notebook. */
export function cadernoConta(): void {
  if (!isCounting()) {
    lastAmounts = undefined;
    return;
  }
  if (!lastAmounts) {
    rememberAmounts();
    return;
  }
  for (const [k, was] of lastAmounts) {
    const is = have(k);
    if (is === was) continue;
    if (is > was) addToNotebook(k, is - was);
    lastAmounts.set(k, is);
  }
}

// Items that were bought, or taken out of the shared chest, don't count as produced.
const withoutCounting =
  <G>(inner: (given: G) => boolean) =>
  (given: G) => {
    if (acting.who || !lastAmounts) return inner(given);
    cadernoConta();
    const sent = inner(given);
    rememberAmounts();
    return sent;
  };
shopBuy.wrap(withoutCounting);
vizBuy.wrap(withoutCounting);
chestMove.wrap(withoutCounting);

earn.after((_told, n) => {
  if (n <= 0 || netMode() === 'guest') return;
  caderno.ganho += Math.round(n);
  addToTotal('moedas', Math.round(n));
});

// --- saving and loading ---

SAVED_SECTIONS.caderno = section({
  read: optionalField(bookSchema),
  write: () => {
    if (lastAmounts && !acting.who) cadernoConta(); // include what was produced since the last check
    return caderno;
  },
  load: (saved) => {
    Object.assign(caderno, emptyBook(), structuredClone(saved));
    newItems.length = 0;
    lastAmounts = undefined;
    // on a farm without a notebook, the items that it has count as found
    if (!saved) for (const k of pagesByItem().keys()) if (have(k) > 0) caderno.n[k] = have(k);
  },
});

// guests see the farm's notebook
SHARED.cd = shared({
  now: () => caderno,
  read: bookSchema,
  take: (saved) => void set(caderno, saved),
});
