import { game } from '../../engine/core/game';
import { bag, newBag, readBag } from '../../farm/bag';

// Helpers, mills and builders of a visited farm take from `bag` and give to it, as everywhere. While
// the farm moves on, its owner's goods lie there, and the visitor's wait aside.

const aside = { bag: newBag() as unknown as Record<string, unknown>, coins: 0, waterMax: 10 };
const turn = { owner: false };

/** What happens now is the owner's, not the visitor's. */
export const ownersTurn = () => turn.owner;

function swap() {
  const here = bag as unknown as Record<string, unknown>;
  for (const field in here) {
    const mine = here[field];
    here[field] = aside.bag[field];
    aside.bag[field] = mine;
  }
  const { coins, waterMax } = game;
  game.coins = aside.coins;
  game.waterMax = aside.waterMax;
  aside.coins = coins;
  aside.waterMax = waterMax;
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
export const asVisitor = during(false);

/** Lays out what the owner of a farm has, as his saved game says. */
export function ownersGoods(farm: Readonly<Record<string, unknown>>): void {
  aside.bag = readBag(farm) as unknown as Record<string, unknown>;
}
