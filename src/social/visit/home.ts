import { game } from '../../engine/core/game';
import { set } from '../../engine/core/set';
import { bag, newBag, readBag } from '../../farm/bag';
import { carriedFields, serializeGame } from '../../farm/saved';

// Protects the player's own things during a visit: the goods they carry, and the farm at home.

// --- goods ---
//
// Helpers, mills and builders of the visited farm use `bag`, as everywhere. So while the farm is simulated, `bag` holds
// the owner's goods, and the visitor's are kept in `aside`.

const aside = { bag: newBag(), coins: 0, waterMax: 10 };
const turn = { owner: false };

/** True while the farm is simulated for its owner; false while the visitor acts. */
export const isOwnersTurn = () => turn.owner;

function swapGoods() {
  const currentBag = { ...bag };
  set(bag, aside.bag);
  aside.bag = currentBag;
  const { waterMax } = game;
  game.waterMax = aside.waterMax;
  aside.waterMax = waterMax;
  // `game.coins` always holds the visitor's coins, because they are on the screen; changes by the owner are undone
  if (turn.owner) game.coins = aside.coins;
  else aside.coins = game.coins;
  turn.owner = !turn.owner;
}

const withGoodsOf =
  (owner: boolean) =>
  <T, A = undefined>(work: (arg: A) => T, arg?: A): T => {
    if (turn.owner === owner) return work(arg as A);
    swapGoods();
    try {
      return work(arg as A);
    } finally {
      swapGoods();
    }
  };

/** Runs something with the owner's goods: they pay for it, and gain from it. */
export const runAsOwner = withGoodsOf(true);
/** Runs something with the visitor's own goods. */
const runAsVisitor = withGoodsOf(false);

/** Loads the owner's goods from their saved game. */
export function loadOwnersGoods(farm: Readonly<Record<string, unknown>>): void {
  aside.bag = readBag(farm);
}

// --- the farm at home ---
//
// During a visit the game saves this farm, together with what the player carries. The visited farm is never saved or
// uploaded.

type SavedFarm = Record<string, unknown>;

const home = { farm: null as SavedFarm | null, savedAt: 0 };

/** The fields of a saved game that go with the player: what they carry. */
const visParte = (farm: SavedFarm): SavedFarm =>
  Object.fromEntries(carriedFields().map((field) => [field, farm[field]]));

serializeGame.wrap((inner) => () => {
  if (!home.farm) return inner();
  // newer than the last save, so that other copies get updated, but not the current time: the farm hasn't been
  // simulated since the player left
  home.savedAt++;
  return { ...home.farm, ...visParte(runAsVisitor(inner)), savedAt: home.savedAt };
});

/** Remembers the player's farm as it was saved before the visit. */
export function rememberHome(farm: SavedFarm): void {
  set(home, { farm, savedAt: Number(farm.savedAt) || Date.now() });
}

/** Forgets the remembered farm: the player's own farm is loaded again. */
export function forgetHome(): void {
  home.farm = null;
}
