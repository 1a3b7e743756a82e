import * as v from 'valibot';
import { game } from '../../engine/core/game';
import { counts, integer, optionalField, orDefault } from '../../engine/core/schemas';
import { SAVED_SECTIONS, section } from '../../engine/core/section';
import { setFields } from '../../engine/core/set';
import { have } from '../../farm/bag';
import { multiplayerRole } from '../../farm/deed';
import { earn } from '../../farm/money';
import { defineSyncedState, STATES_BY_MESSAGE_KEY } from '../../farm/shared';
import { guestAction } from '../../online/coop/acting';
import { chestMove } from '../../online/together/chest';
import { vizBuy } from '../../places/neighbours/trade';
import { shopBuy } from '../../shell/market/trade';
import { type DailyTotalKey, pagesByItem } from './pages';

const bestDaySchema = orDefault(v.tuple([integer(), integer()]), [0, 0]);

/** The notebook as it is saved with the farm. Saved games have these keys, so they can't be renamed. */
const notebookSchema = v.object({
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
  /** records: for each kind of total, the highest one of a day, and that day's number */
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
type Notebook = v.InferOutput<typeof notebookSchema>;

const emptyNotebook = (): Notebook => v.parse(notebookSchema, { dia: {}, rec: {} });

/** The farmer's notebook. */
export const caderno = emptyNotebook();

/** Items found for the first time that are still to be announced. */
export const unannouncedItems: string[] = [];

/** Adds to today's total (`dia`), and updates the record of the best day (`rec`). */
function addToDailyTotal(totalKey: DailyTotalKey, count: number): void {
  if (caderno.dia.d !== game.day) caderno.dia = { d: game.day, colheita: 0, pesca: 0, moedas: 0 };
  caderno.dia[totalKey] += count;
  if (caderno.dia[totalKey] > caderno.rec[totalKey][0])
    caderno.rec[totalKey] = [caderno.dia[totalKey], game.day];
}

/** Adds produced items to the notebook, which counts them by item (`n`). */
function addToNotebook(item: string, count: number): void {
  if (!caderno.n[item]) unannouncedItems.push(item);
  caderno.n[item] = (caderno.n[item] ?? 0) + count;
  const totalKey = pagesByItem().get(item)?.dailyTotalKey;
  if (totalKey) addToDailyTotal(totalKey, count);
}

// --- produced items: those of which the backpack holds more than at the last check ---

let lastItemAmounts: Map<string, number> | undefined;

/** Remembers how many of each item the player has: only those that are added later count as produced. */
function rememberItemAmounts(): void {
  lastItemAmounts = new Map([...pagesByItem().keys()].map((item) => [item, have(item)]));
}

/**
 * True if the notebook counts what this player produces. It doesn't for guests, who can only read the notebook: their
 * items go into their own backpacks, so the host doesn't count them either.
 */
const isProductionCounted = () => multiplayerRole() !== 'guest' && game.state !== 'menu';

/** Adds everything produced since the last check to the notebook. */
export function countProducedItems(): void {
  if (!isProductionCounted()) {
    lastItemAmounts = undefined;
    return;
  }
  if (!lastItemAmounts) {
    rememberItemAmounts();
    return;
  }
  for (const [item, oldAmount] of lastItemAmounts) {
    const newAmount = have(item);
    if (newAmount === oldAmount) continue;
    if (newAmount > oldAmount) addToNotebook(item, newAmount - oldAmount);
    lastItemAmounts.set(item, newAmount);
  }
}

/** Wraps an action that buys items or takes them out of the shared chest, so that they don't count as produced. */
const withoutCounting =
  <Request>(inner: (request: Request) => boolean) =>
  (request: Request) => {
    if (guestAction.guest || !lastItemAmounts) return inner(request);
    countProducedItems();
    const isDone = inner(request);
    rememberItemAmounts();
    return isDone;
  };
shopBuy.wrap(withoutCounting);
vizBuy.wrap(withoutCounting);
chestMove.wrap(withoutCounting);

earn.after((_result, coins) => {
  if (coins <= 0 || multiplayerRole() === 'guest') return;
  caderno.ganho += Math.round(coins);
  addToDailyTotal('moedas', Math.round(coins));
});

// --- saving and loading ---

SAVED_SECTIONS.caderno = section({
  read: optionalField(notebookSchema),
  write: () => {
    if (lastItemAmounts && !guestAction.guest) countProducedItems(); // include what was produced since the last check
    return caderno;
  },
  load: (saved) => {
    Object.assign(caderno, emptyNotebook(), structuredClone(saved));
    unannouncedItems.length = 0;
    lastItemAmounts = undefined;
    // a new farm, or one that was saved before there was a notebook: the items that the player has count as found
    if (!saved)
      for (const item of pagesByItem().keys()) if (have(item) > 0) caderno.n[item] = have(item);
  },
});

// guests see the farm's notebook
STATES_BY_MESSAGE_KEY.cd = defineSyncedState({
  getState: () => caderno,
  schema: notebookSchema,
  applyState: (hostNotebook) => void setFields(caderno, hostNotebook),
});
