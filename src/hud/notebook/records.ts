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
  /** how many of each item there were; none: not found yet */
  n: or(counts, {}),
  /** pages whose prize was taken */
  prem: or(counts, {}),
  /** the sums of one day, and which day that is */
  dia: or(
    v.object({
      d: or(whole(), 0),
      colheita: or(whole(), 0),
      pesca: or(whole(), 0),
      moedas: or(whole(), 0),
    }),
    { d: 0, colheita: 0, pesca: 0, moedas: 0 },
  ),
  /** the largest sum of a day, and its day */
  rec: or(v.object({ colheita: best, pesca: best, moedas: best }), {
    colheita: [0, 0],
    pesca: [0, 0],
    moedas: [0, 0],
  }),
  /** coins since the notebook began */
  ganho: or(whole(), 0),
});
type Book = v.InferOutput<typeof savedBook>;

const blank = (): Book => v.parse(savedBook, { dia: {}, rec: {} });

/** The farmer's notebook. */
export const caderno = blank();

/** Items written down for the first time, still to be shown. */
export const news: string[] = [];

/** Adds to today's sum, and keeps the best day. */
function tally(kind: Tally, n: number): void {
  if (caderno.dia.d !== game.day) caderno.dia = { d: game.day, colheita: 0, pesca: 0, moedas: 0 };
  caderno.dia[kind] += n;
  if (caderno.dia[kind] > caderno.rec[kind][0]) caderno.rec[kind] = [caderno.dia[kind], game.day];
}

/** Writes down n more of an item. */
function note(k: string, n: number): void {
  if (!caderno.n[k]) news.push(k);
  caderno.n[k] = (caderno.n[k] ?? 0) + n;
  const kind = pageOf().get(k)?.tally;
  if (kind) tally(kind, n);
}

// --- what is produced: whatever there is more of than a moment ago ---

let before: Map<string, number> | undefined;

/** From now on counts what comes on top of this. */
function begin(): void {
  before = new Map([...pageOf().keys()].map((k) => [k, have(k)]));
}

/** A guest only looks; and what the host does for a guest goes into the guest's backpack. */
const watches = () => netMode() !== 'guest' && game.state !== 'menu';

/** Writes down what has come since the last look. */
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

// What is bought, or taken out of the chest that all share, was produced by somebody else.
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

// --- in the saved game ---

SAVED.caderno = section({
  read: may(savedBook),
  write: () => {
    if (before && !acting.who) cadernoConta(); // what came since the last look is in the backpack already
    return caderno;
  },
  load: (saved) => {
    Object.assign(caderno, blank(), structuredClone(saved));
    news.length = 0;
    before = undefined;
    // what a farm holds that never had one counts as written down
    if (!saved) for (const k of pageOf().keys()) if (have(k) > 0) caderno.n[k] = have(k);
  },
});

// a guest reads in the notebook of the farm
SHARED.cd = shared({
  now: () => caderno,
  read: savedBook,
  take: (saved) => void set(caderno, saved),
});
