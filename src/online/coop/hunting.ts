import type { Pos } from '../../engine/core/points';
import { nowSeconds } from '../../engine/core/timers';
import { isOwned } from '../../engine/world/land';
import { bag, give } from '../../farm/bag';
import { coopSend, onGuestRequest } from '../../farm/deed';
import { DEER_MAX, DEER_RESPAWN } from '../../farm/deer/deer';
import { butcherDeer, hitDeer } from '../../farm/deer/hunting';
import { XP } from '../../farm/experience';
import { reward } from '../../farm/money';
import { player } from '../../farm/player';
import { net } from '../net';

// Deer aren't synchronised: each device has its own. What a guest gains by hunting is added by the host.

// a reward adds to the farm's experience and counters, which only the host changes
reward.wrap((inner) => (...rewardArguments) => {
  if (net.role !== 'guest') inner(...rewardArguments);
});

hitDeer.wrap((inner) => (deer, damage) => {
  const wasAlive = !deer.isDead;
  inner(deer, damage);
  if (wasAlive && deer.isDead) coopSend({ a: 'cervo' });
});

butcherDeer.wrap((inner) => (deer) => {
  const couldBeButchered = deer.isDead && deer.cutsLeft > 0;
  inner(deer);
  if (couldBeButchered && deer.cutsLeft <= 0) coopSend({ a: 'carne' });
});

/**
 * What the host knows of each guest's hunting. Guests only report that they have killed or butchered a deer, and the
 * host uses this to ignore impossible reports. The key is the guest's `inv` object. `carcassCount`: number of deer
 * killed but not butchered yet; `herdSize`: number of deer left alive after the last kill.
 */
const huntingRecords = new WeakMap<
  object,
  { carcassCount: number; lastKillTime: number; herdSize: number }
>();

// a guest has killed a deer
onGuestRequest('cervo', {}, () => {
  const { carcassCount, lastKillTime, herdSize } = huntingRecords.get(bag.inv) ?? {
    carcassCount: 0,
    lastKillTime: -DEER_RESPAWN,
    herdSize: DEER_MAX,
  };
  const currentHerdSize = Math.min(
    DEER_MAX,
    herdSize + (nowSeconds() - lastKillTime) / DEER_RESPAWN,
  );
  if (currentHerdSize < 1) return;
  huntingRecords.set(bag.inv, {
    carcassCount: carcassCount + 1,
    lastKillTime: nowSeconds(),
    herdSize: currentHerdSize - 1,
  });
  reward('cervos', XP.cervo);
});

/** Distance in metres from which a deer can be butchered. */
const BUTCHER_DISTANCE = 3;

/** True if land outside the farm is within reach. Deer stay there, so nobody can butcher one in the farm's middle. */
const isNearWilderness = ({ x, z }: Pos) =>
  [-BUTCHER_DISTANCE, 0, BUTCHER_DISTANCE].some((dx) =>
    [-BUTCHER_DISTANCE, 0, BUTCHER_DISTANCE].some((dz) => !isOwned(x + dx, z + dz)),
  );

// a guest has butchered a deer
onGuestRequest('carne', {}, () => {
  const record = huntingRecords.get(bag.inv);
  if (!record?.carcassCount || !isNearWilderness(player.pos)) return;
  record.carcassCount--;
  give('carne', 2);
  give('couro', 1);
});
