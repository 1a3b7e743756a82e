import { game } from '../../engine/core/game';
import { setFields } from '../../engine/core/set';
import { bag, newBag, readBag } from '../../farm/bag';
import { fieldsKeptOnVisits, serializeGame } from '../../farm/saved';

// Protects the player's own things during a visit: the goods they carry, and the farm at home.

// --- goods ---
//
// The workers and mills of a farm take goods from `bag`. So while the visited farm is simulated, `bag` holds the
// owner's goods, and `swappedOutGoods` the visitor's.

/** The goods that aren't in `bag`: the owner's while the visitor acts, the visitor's while the farm is simulated. */
const swappedOutGoods = { bag: newBag(), wateringCanCapacity: 10 };
/** Whose goods are in `bag`. */
const bagState = { holdsOwnersGoods: false };

/** True while the farm is simulated for its owner; false while the visitor acts. */
export const isRunningAsOwner = () => bagState.holdsOwnersGoods;

function swapGoods() {
  const currentBag = { ...bag };
  setFields(bag, swappedOutGoods.bag);
  swappedOutGoods.bag = currentBag;
  const { wateringCanCapacity } = game;
  game.wateringCanCapacity = swappedOutGoods.wateringCanCapacity;
  swappedOutGoods.wateringCanCapacity = wateringCanCapacity;
  bagState.holdsOwnersGoods = !bagState.holdsOwnersGoods;
}

const withGoodsOf =
  (isOwner: boolean) =>
  <T, A = undefined>(work: (arg: A) => T, arg?: A): T => {
    if (bagState.holdsOwnersGoods === isOwner) return work(arg as A);
    swapGoods();
    try {
      return work(arg as A);
    } finally {
      swapGoods();
    }
  };

/** Runs `work` while `bag` holds the goods of the visited farm's owner, who pays for it and gains from it. */
export const runAsOwner = withGoodsOf(true);
/** Runs `work` while `bag` holds the visitor's own goods. */
const runAsVisitor = withGoodsOf(false);

/** Loads the owner's goods from their saved game. */
export function loadOwnersGoods(farm: Readonly<Record<string, unknown>>): void {
  swappedOutGoods.bag = readBag(farm);
}

// --- the farm at home ---
//
// During a visit the game saves this farm, together with what the player carries. The visited farm is never saved or
// uploaded.

type SavedFarm = Record<string, unknown>;

/** The player's own farm as it was saved before the visit; `farm` is null when there is no visit. */
const rememberedFarm = { farm: null as SavedFarm | null, savedAt: 0 };

/** The fields of a saved game that go with the player: what they carry. */
const visParte = (farm: SavedFarm): SavedFarm =>
  Object.fromEntries(fieldsKeptOnVisits().map((field) => [field, farm[field]]));

serializeGame.wrap((inner) => () => {
  if (!rememberedFarm.farm) return inner();
  // `savedAt` must grow with each save, so that this copy counts as the newest. But it must not be the current time:
  // this farm stands still during the visit, and when the player returns, the game simulates the time since `savedAt`.
  rememberedFarm.savedAt++;
  return {
    ...rememberedFarm.farm,
    ...visParte(runAsVisitor(inner)),
    savedAt: rememberedFarm.savedAt,
  };
});

/** Remembers the player's farm as it was saved before the visit. */
export function rememberOwnFarm(farm: SavedFarm): void {
  setFields(rememberedFarm, { farm, savedAt: Number(farm.savedAt) || Date.now() });
}

/** Forgets the remembered farm at the end of the visit, when the player's own farm is in use again. */
export function clearRememberedFarm(): void {
  rememberedFarm.farm = null;
}
