import * as v from 'valibot';
import { section } from '../../engine/core/section';
import { set } from '../../engine/core/set';
import { inPond } from '../../engine/world/pond';
import { bag, give } from '../../farm/bag';
import { coopSend, key, onGuestRequest } from '../../farm/deed';
import { reward } from '../../farm/money';
import { toast } from '../../farm/page';
import { player } from '../../farm/player';
import { STRUCTURE } from '../../farm/shared';
import { owns } from '../../shell/backpack/order';
import { BUY } from '../../shell/market/goods';
import { profile } from '../../shell/profile/profile';
import { FISH } from './fish';
import { findWater } from './water';

/** Whether a player on this farm has bought a fishing rod; all players there share it. */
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

// A guest fishes on their own device, but the host keeps their goods: each catch is reported to the host.

/** Minimum interval between two catches of a guest, in seconds: casting and waiting for a bite takes longer. */
const MIN_CATCH_INTERVAL = 6;
/** Seconds by which a catch may arrive too early: a slow connection can delay one and deliver the next right after. */
const MAX_EARLY_SECONDS = 4;
/** Distance from the water, in metres, up to which a guest's catch counts. The end of the pier is nearer than that. */
const MAX_WATER_DISTANCE = 5;
/** Earliest time of the next catch, in seconds, by the guest's backpack. */
const nextCatchAt = new WeakMap<object, number>();

/** Reports a catch to the host, if this player is a guest. */
export const reportCatch = (k: string) => coopSend({ a: 'fish', k });

onGuestRequest('fish', { k: key }, ({ k }) => {
  const row = Object.hasOwn(FISH, k) ? FISH[k] : undefined;
  const now = performance.now() / 1000; // real time: game time lags on a slow host
  const earliest = nextCatchAt.get(bag.inv) ?? now;
  const atWater = inPond(player.pos.x, player.pos.z, MAX_WATER_DISTANCE) || findWater();
  if (!row || !rod.owned || !atWater || now + MAX_EARLY_SECONDS < earliest) return;
  nextCatchAt.set(bag.inv, Math.max(now, earliest) + MIN_CATCH_INTERVAL);
  give(k, 1);
  const counter = `peixe_${k}` as const;
  profile.stats[counter] = (profile.stats[counter] ?? 0) + 1;
  reward('peixes', row.xp);
});
STRUCTURE.rod = hasRod;
