import * as v from 'valibot';
import { damp, lerp, lerpAngle, nearest, roundTo2Decimals } from '../../engine/core/maths';
import type { Pos } from '../../engine/core/points';
import {
  booleanSchema,
  finiteNumber,
  integer,
  listSkippingInvalid,
  orDefault,
  text,
} from '../../engine/core/schemas';
import { setFields } from '../../engine/core/set';
import { warnOfAttack } from '../../farm/haunts/bites';
import {
  beastFlee,
  createHaunt,
  hauntAppeared,
  isAlive,
  removeHaunt,
  type Slime,
  slimes,
} from '../../farm/haunts/haunt';
import { hurtPlayer } from '../../farm/haunts/hurt';
import {
  coopHurt,
  coopNearest,
  coopSlimes,
  coopSpawnAround,
  type NearestPlayer,
} from '../../farm/haunts/target-player';
import { inside } from '../../farm/player';
import { showAttackArrow } from '../../shell/night/attacked';
import { net, netRelay, onRelay, type Peer } from '../net';
import { sendRegularly } from './sync';

// Shows guests the haunts, the creatures that attack the farm at night. Only the host simulates them.

// --- on the host's device ---

/** Seconds between two messages about the haunts. */
const HAUNT_MESSAGE_INTERVAL = 0.1;

/** Sends the guests the positions and states of all haunts. Called each frame. */
export const sendHaunts = sendRegularly('sl', HAUNT_MESSAGE_INTERVAL, () => ({
  sl: slimes.map((haunt) => [
    haunt.id,
    haunt.kind,
    roundTo2Decimals(haunt.pos.x),
    roundTo2Decimals(haunt.pos.z),
    roundTo2Decimals(haunt.yaw),
    isAlive(haunt) ? 0 : 1,
    haunt.flash > 0 ? 1 : 0,
    haunt.isEating ? 1 : 0,
    haunt.windupTime > 0 ? 1 : 0,
    haunt.bite ? 1 : 0,
    roundTo2Decimals(Math.max(0, haunt.hp) / haunt.maxHp),
  ]),
}));

const isOutdoors = (guest: Peer) => guest.seen && !guest.isInside;
/** The nearest guest. `coopNearest` reuses this object, so that frames allocate no memory. */
const nearestGuest: NearestPlayer = { x: 0, z: 0, distance: 99, playerId: null };

// haunts attack the nearest player outdoors, who may be a guest
coopNearest.wrap((inner) => (hauntPosition) => {
  const ownPlayer = inner(hauntPosition);
  if (net.role !== 'host') return ownPlayer;
  const distanceTo = (p: Pos) => Math.hypot(p.x - hauntPosition.x, p.z - hauntPosition.z);
  const guest = nearest([...net.peers.values()].filter(isOutdoors), distanceTo, ownPlayer.distance);
  if (!guest) return ownPlayer;
  return setFields(nearestGuest, {
    x: guest.x,
    z: guest.z,
    distance: distanceTo(guest),
    playerId: String(guest.id),
  });
});

// new haunts appear near a random player outdoors
coopSpawnAround.wrap((inner) => () => {
  if (net.role !== 'host') return inner();
  const playersOutdoors: Pos[] = [...net.peers.values()].filter(isOutdoors);
  if (!inside.isAwayFromFarm) playersOutdoors.push(inner());
  return playersOutdoors[Math.floor(Math.random() * playersOutdoors.length)] ?? inner();
});

coopHurt.answer((id, damage, { x, z }) => {
  netRelay({ k: 'hurt', dmg: damage, x: roundTo2Decimals(x), z: roundTo2Decimals(z) }, Number(id));
});

// lets guests know that an animal is being attacked
warnOfAttack.after((_, { home: homeId, pos }) => {
  if (net.role !== 'host') return;
  netRelay({ k: 'bicho', h: homeId ?? 0, x: roundTo2Decimals(pos.x), z: roundTo2Decimals(pos.z) });
});

// --- on the guest's device ---

onRelay(
  'bicho',
  'host',
  { h: integer(), x: finiteNumber(), z: finiteNumber() },
  ({ h: homeId, x, z }) => showAttackArrow(homeId, { x, z }),
);

onRelay(
  'hurt',
  'host',
  { dmg: integer(0, 1000), x: finiteNumber(), z: finiteNumber() },
  ({ dmg: damage, x, z }) => hurtPlayer(damage, { x, z }),
);

/**
 * A haunt's state, as the host sends it: [id, kind, x, z, yaw, defeated, flashing from a hit, eating, about to strike,
 * attacking a fence, health 0 to 1].
 */
const hauntRowSchema = v.tuple([
  integer(),
  text(40),
  finiteNumber(),
  finiteNumber(),
  finiteNumber(),
  booleanSchema,
  booleanSchema,
  booleanSchema,
  booleanSchema,
  booleanSchema,
  orDefault(finiteNumber(0, 1), 1),
]);

/** Maximum number of haunts accepted from the host; no night has as many. */
const MAX_HAUNTS = 100;

/** The host's haunts as last received. */
let receivedHaunts: v.InferOutput<typeof hauntRowSchema>[] = [];
onRelay('sl', 'host', { sl: listSkippingInvalid(hauntRowSchema, MAX_HAUNTS) }, ({ sl: haunts }) => {
  receivedHaunts = haunts;
});

/** Duration of one blow at a fence, in seconds. */
const FENCE_HIT_DURATION = 0.75;
/** Distance in metres beyond which a haunt jumps to its new position instead of walking there. */
const TELEPORT_DISTANCE = 6;

// makes the haunts on a guest's device move and act like the host's, each frame
coopSlimes.answer((dt) => {
  const idsAliveOnHost = new Set<number>();
  for (const [
    id,
    kind,
    x,
    z,
    yaw,
    isDefeated,
    isFlashing,
    isEating,
    isWindingUp,
    isAttackingFence,
    healthShare,
  ] of receivedHaunts) {
    if (!isDefeated) idsAliveOnHost.add(id);
    let haunt = slimes.find((candidate) => candidate.id === id);
    if (!haunt) {
      if (isDefeated) continue;
      haunt = createHaunt(id, kind, { x, z });
      slimes.push(haunt);
      hauntAppeared(haunt);
    }
    haunt.hp = healthShare * haunt.maxHp;
    if (isAlive(haunt)) moveTowards(haunt, x, z, yaw, dt);
    setFields(haunt, { flash: isFlashing ? 0.1 : 0, isEating, windupTime: isWindingUp ? 0.5 : 0 });
    if (!isAttackingFence) haunt.bite = null;
    else {
      haunt.bite ??= {};
      haunt.fenceHitProgress = (haunt.fenceHitProgress + dt / FENCE_HIT_DURATION) % 1;
    }
  }
  for (const haunt of [...slimes]) {
    if (isAlive(haunt) && !idsAliveOnHost.has(haunt.id)) haunt.fadeTime = 0.001; // any time above 0 makes it fade away
    if (!isAlive(haunt) && beastFlee(haunt, dt)) removeHaunt(haunt);
  }
});

/** Moves a haunt towards the position and direction that the host has sent. */
function moveTowards(haunt: Slime, x: number, z: number, yaw: number, dt: number) {
  const distance = Math.hypot(x - haunt.pos.x, z - haunt.pos.z);
  const step = distance > TELEPORT_DISTANCE ? 1 : damp(14, dt);
  haunt.pos.x = lerp(haunt.pos.x, x, step);
  haunt.pos.z = lerp(haunt.pos.z, z, step);
  haunt.yaw = lerpAngle(haunt.yaw, yaw, damp(8, dt));
  haunt.isMoving = distance * step > 0.3 * dt;
}
