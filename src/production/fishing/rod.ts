import * as v from 'valibot';
import { section } from '../../engine/core/section';
import { set } from '../../engine/core/set';
import { inPond } from '../../engine/world/pond';
import { bag, give } from '../../farm/bag';
import { asHost, coopSend, key } from '../../farm/deed';
import { reward } from '../../farm/money';
import { toast } from '../../farm/page';
import { player } from '../../farm/player';
import { STRUCTURE } from '../../farm/shared';
import { owns } from '../../shell/backpack/order';
import { BUY } from '../../shell/market/goods';
import { profile } from '../../shell/profile/profile';
import { FISH } from './fish';
import { waterHere } from './water';

/** Somebody on this farm has bought a fishing rod; all who play there may use it. */
const rod = { owned: false };
export const hasRod = () => rod.owned;
export const giveRod = () => {
  rod.owned = true;
};

export const rodSection = section({
  read: v.boolean(),
  write: () => rod.owned,
  load: (saved = false) => {
    rod.owned = saved;
  },
  own: 'purse',
});

owns.wrap((inner) => (k) => (k === 'vara' ? rod.owned : inner(k)));

const row = BUY.find(({ icon }) => icon === 'vara');
if (row) {
  set(row, {
    can: () => !rod.owned,
    buy: () => {
      giveRod();
      toast('Vara comprada! O lago fica a oeste do mercado: vá até o píer.');
    },
  });
}

// A guest fishes on his own device, and the host keeps his goods.

/** The least time between two fish of one guest, in seconds: no cast and bite is shorter. */
const SOONEST = 6;
/** Seconds by which one may come too soon: an uneven line holds a fish back and brings the next right behind it. */
const HELD_BACK = 4;
/** Nobody who fishes stands farther from the water, at the end of the pier either, in metres. */
const SHORE = 5;
/** When each backpack is due to get the next one. */
const due = new WeakMap<object, number>();

export const tellHost = (k: string) => coopSend({ a: 'fish', k });

asHost('fish', { k: key }, ({ k }) => {
  const row = Object.hasOwn(FISH, k) ? FISH[k] : undefined;
  const now = performance.now() / 1000; // a slow host must not lose the fish of a quick guest
  const next = due.get(bag.inv) ?? now;
  const atWater = inPond(player.pos.x, player.pos.z, SHORE) || waterHere();
  if (!row || !rod.owned || !atWater || now + HELD_BACK < next) return;
  due.set(bag.inv, Math.max(now, next) + SOONEST);
  give(k, 1);
  const seen = `peixe_${k}` as const;
  profile.stats[seen] = (profile.stats[seen] ?? 0) + 1;
  reward('peixes', row.xp);
});
STRUCTURE.rod = hasRod;
