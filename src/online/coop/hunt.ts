import { now } from '../../engine/core/later';
import { bag, give } from '../../farm/bag';
import { asHost, coopSend } from '../../farm/deed';
import { butcherDeer, hitDeer } from '../../farm/deer/hunting';
import { XP } from '../../farm/experience';
import { reward } from '../../farm/money';
import { net } from '../net';

// Every device has deer of its own. What a guest's hunt brings is counted on the host's farm.

// the farm's experience and its counts are the host's to raise
reward.wrap((inner) => (...what) => {
  if (net.mode !== 'guest') inner(...what);
});

hitDeer.wrap((inner) => (d, dmg) => {
  const lived = !d.dead;
  inner(d, dmg);
  if (lived && d.dead) coopSend({ a: 'cervo' });
});

butcherDeer.wrap((inner) => (d) => {
  const left = d.dead && d.carcass > 0;
  inner(d);
  if (left && d.carcass <= 0) coopSend({ a: 'carne' });
});

/** No deer falls sooner after another, in seconds. */
const SOONEST = 2;

/** By a guest's goods: deer that he felled and hasn't cut up, and when he felled the last. */
const felled = new WeakMap<object, { n: number; at: number }>();

asHost('cervo', {}, () => {
  const { n, at } = felled.get(bag.inv) ?? { n: 0, at: Number.NEGATIVE_INFINITY };
  if (now() - at < SOONEST) return;
  felled.set(bag.inv, { n: n + 1, at: now() });
  reward('cervos', XP.cervo);
});

asHost('carne', {}, () => {
  const his = felled.get(bag.inv);
  if (!his?.n) return;
  his.n--;
  give('carne', 2);
  give('couro', 1);
});
