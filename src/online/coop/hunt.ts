import { now } from '../../engine/core/later';
import type { Pos } from '../../engine/core/points';
import { isOwned } from '../../engine/world/land';
import { bag, give } from '../../farm/bag';
import { asHost, coopSend } from '../../farm/deed';
import { DEER_MAX, DEER_RESPAWN } from '../../farm/deer/deer';
import { butcherDeer, hitDeer } from '../../farm/deer/hunting';
import { XP } from '../../farm/experience';
import { reward } from '../../farm/money';
import { player } from '../../farm/player';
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

/** By a guest's goods: deer that he felled and hasn't cut up, when he felled the last, and how many lived then. */
const hunts = new WeakMap<object, { n: number; at: number; lived: number }>();

asHost('cervo', {}, () => {
  const { n, at, lived } = hunts.get(bag.inv) ?? { n: 0, at: -DEER_RESPAWN, lived: DEER_MAX };
  const herd = Math.min(DEER_MAX, lived + (now() - at) / DEER_RESPAWN);
  if (herd < 1) return;
  hunts.set(bag.inv, { n: n + 1, at: now(), lived: herd - 1 });
  reward('cervos', XP.cervo);
});

/** How far from a deer he may stand who cuts it up, in metres. */
const CUTS = 3;

/** Deer keep off the farm's land, so nobody takes meat in the middle of it. */
const byTheWild = ({ x, z }: Pos) =>
  [-CUTS, 0, CUTS].some((dx) => [-CUTS, 0, CUTS].some((dz) => !isOwned(x + dx, z + dz)));

asHost('carne', {}, () => {
  const his = hunts.get(bag.inv);
  if (!his?.n || !byTheWild(player.pos)) return;
  his.n--;
  give('carne', 2);
  give('couro', 1);
});
