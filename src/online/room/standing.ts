import * as v from 'valibot';
import { round2 } from '../../engine/core/maths';
import { frontPt, HOUSE } from '../../engine/world/landmarks';
import { applyState, myPosId, saveKey, serializeGame } from '../../farm/saved';
import { net, type Peer } from '../net';

// A shared farm remembers where each of its players stood.

const memo = new Map<string, unknown>();

saveKey.wrap((inner) => () => (net.mode && net.room ? `trv-online-${net.room.id}` : inner()));
myPosId.wrap((inner) => () => (net.mode && net.me ? String(net.me.id) : inner()));

const saved = v.object({ ppos: v.record(v.string(), v.unknown()) });
const place = v.array(v.pipe(v.number(), v.finite()));

applyState.wrap((inner) => (farm, keepOwn) => {
  inner(farm, keepOwn);
  memo.clear();
  const read = v.safeParse(saved, farm);
  if (!read.success) return;
  for (const [id, at] of Object.entries(read.output.ppos)) if (v.is(place, at)) memo.set(id, at);
});

/** The farm knows where this player stood. */
export const hasPlace = () => memo.has(myPosId());

/** [x, z, facing, 0 outdoors · 1 house, point inside] */
function placeOf({ x, z, yaw, in: within }: Peer): number[] {
  if (!within) return [x, z, yaw, 0, 0, 0, 0];
  const front = frontPt(HOUSE.x, HOUSE.z, HOUSE.rot, 3.2);
  return [front.x, front.z, yaw, 1, x, z, 0];
}

/** Notes down where a player is. */
export function rememberPeer(p: Peer): void {
  // the way into the inner world is that world's to know
  if (p.seen && !p.mine) memo.set(String(p.id), placeOf(p).map(round2));
}

serializeGame.wrap((inner) => () => {
  const farm = inner();
  if (net.mode !== 'host') return farm;
  for (const p of net.peers.values()) rememberPeer(p);
  return { ...farm, ppos: { ...Object.fromEntries(memo), ...(farm.ppos as object) } };
});
