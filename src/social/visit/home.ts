import { game } from '../../engine/core/game';
import { set } from '../../engine/core/set';
import { bag, newBag, readBag } from '../../farm/bag';
import { carriedFields, serializeGame } from '../../farm/saved';

// What stays the player's own while another's farm is on show: his goods, and the farm he has left.

// --- goods ---
//
// Helpers, mills and builders of a visited farm take from `bag` and give to it, as everywhere. While
// the farm moves on, its owner's goods lie there, and the visitor's wait aside.

const aside = { bag: newBag(), coins: 0, waterMax: 10 };
const turn = { owner: false };

/** What happens now is the owner's, not the visitor's. */
export const ownersTurn = () => turn.owner;

function swap() {
  const here = { ...bag };
  set(bag, aside.bag);
  aside.bag = here;
  const { waterMax } = game;
  game.waterMax = aside.waterMax;
  aside.waterMax = waterMax;
  // the purse on the screen shows the visitor's coins all the time; no change of the owner's stays
  if (turn.owner) game.coins = aside.coins;
  else aside.coins = game.coins;
  turn.owner = !turn.owner;
}

const during =
  (owner: boolean) =>
  <T, A = undefined>(work: (arg: A) => T, arg?: A): T => {
    if (turn.owner === owner) return work(arg as A);
    swap();
    try {
      return work(arg as A);
    } finally {
      swap();
    }
  };

/** Does something that the visited farm's owner pays for and gains from. */
export const asOwner = during(true);
/** Does something with the visitor's own goods, whoever's turn it is. */
const asVisitor = during(false);

/** Lays out what the owner of a farm has, as his saved game says. */
export function ownersGoods(farm: Readonly<Record<string, unknown>>): void {
  aside.bag = readBag(farm);
}

// --- the farm at home ---
//
// Whatever is saved meanwhile is this farm, with what he has with him: nothing of the visited one is
// ever written or sent.

type Farm = Record<string, unknown>;

const home = { farm: null as Farm | null, savedAt: 0 };

/** What the visitor has with him now, as his saved game writes it. */
const visParte = (farm: Farm): Farm =>
  Object.fromEntries(carriedFields().map((field) => [field, farm[field]]));

serializeGame.wrap((inner) => () => {
  if (!home.farm) return inner();
  // later than before, so that copies elsewhere follow, but not now: the farm's own time stands
  home.savedAt++;
  return { ...home.farm, ...visParte(asVisitor(inner)), savedAt: home.savedAt };
});

/** The farm as it was stored when he left it stays as it is, until he is back. */
export function keepHome(farm: Farm): void {
  set(home, { farm, savedAt: Number(farm.savedAt) || Date.now() });
}

/** He is back, or never got away: what stands in the world is his own farm again. */
export function backHome(): void {
  home.farm = null;
}
