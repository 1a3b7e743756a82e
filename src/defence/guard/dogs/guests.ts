import * as v from 'valibot';
import { damp, lerp, lerpAngle, roundTo2Decimals } from '../../../engine/core/maths';
import {
  booleanSchema,
  finiteNumber,
  integer,
  listSkippingInvalid,
} from '../../../engine/core/schemas';
import { setFields } from '../../../engine/core/set';
import { sendRegularly } from '../../../online/coop/sync';
import { onRelay } from '../../../online/net';
import { announceDogGrowth } from './dawn';
import { type Cao, caes, caoCria, caoTira, dogHomePlace, phaseIndex } from './dogs';
import { areDogsOnGuard, barkSometimes, caoAlvo } from './life';
import { dogNameSchema, MAX_DOGS } from './saved';
import { announceDogDeath, announceWoundedDog } from './wounded';

// --- on the host's device ---

/** Interval between two messages, in seconds. */
const SEND_INTERVAL = 0.2;

/** Sends the state of the dogs to the guests. */
export const caesEnvia = sendRegularly('cao', SEND_INTERVAL, () => ({
  c: caes.map((dog) => [
    dog.home,
    roundTo2Decimals(dog.pos.x),
    roundTo2Decimals(dog.pos.z),
    roundTo2Decimals(dog.yaw),
    dog.walkAnimationStrength > 0.1 ? 1 : 0,
    dog.isWounded ? 1 : 0,
    phaseIndex(dog),
    dog.name,
    dog.coat,
    dog.mealKind,
    Math.round(dog.hp),
    dog.meatDays,
  ]),
}));

// --- on a guest's device ---

/** A dog as sent: kennel, x, z, direction, moving, wounded, phase, name, coat, today's meal, health, days with meat. */
const dogSchema = v.tuple([
  integer(),
  finiteNumber(),
  finiteNumber(),
  finiteNumber(),
  booleanSchema,
  booleanSchema,
  integer(0, 2),
  dogNameSchema,
  integer(),
  integer(0, 2),
  finiteNumber(),
  integer(),
]);

/** The dogs in the host's last message; null before the first. */
let receivedDogs: v.InferOutput<typeof dogSchema>[] | null = null;
onRelay('cao', 'host', { c: listSkippingInvalid(dogSchema, MAX_DOGS) }, ({ c: dogRows }) => {
  receivedDogs = dogRows;
});

/** If a dog is farther than this (in metres) from where the host says it is, it jumps there instead of running. */
const TELEPORT_DISTANCE = 6;

/** Updates a guest's dogs to the state sent by the host. */
export function caesVisita(dt: number): void {
  if (!receivedDogs) return;
  const receivedKennelIds = new Set<number>();
  for (const [
    kennelId,
    x,
    z,
    yaw,
    isMoving,
    isWounded,
    ,
    name,
    coat,
    mealKind,
    hp,
    meatDays,
  ] of receivedDogs) {
    receivedKennelIds.add(kennelId);
    const dog =
      caes.find((candidate) => candidate.home === kennelId) ??
      caoCria({ home: kennelId, name, coat, meatDays, mealKind, hp }, { x, z });
    const moveShare =
      Math.hypot(x - dog.pos.x, z - dog.pos.z) > TELEPORT_DISTANCE ? 1 : damp(8, dt);
    dog.pos.x = lerp(dog.pos.x, x, moveShare);
    dog.pos.z = lerp(dog.pos.z, z, moveShare);
    dog.yaw = lerpAngle(dog.yaw, yaw, damp(8, dt));
    if (isWounded && !dog.isWounded) announceWoundedDog(dog);
    const previousPhase = phaseIndex(dog);
    // The host counts the rescue time. The value set here is used only if this guest becomes the host meanwhile.
    setFields(dog, {
      walkAnimationStrength: isMoving ? 1 : 0,
      isWounded,
      rescueTimeLeft: 3,
      mealKind,
      hp,
      meatDays,
    });
    if (phaseIndex(dog) > previousPhase) announceDogGrowth(dog);
    barkAtHaunts(dog, dt);
  }
  for (const dog of [...caes]) {
    if (receivedKennelIds.has(dog.home)) continue;
    if (dog.isWounded) announceDogDeath(dog);
    caoTira(dog);
  }
}

/**
 * Makes a dog bark at the haunt that it attacks. The host doesn't send this haunt, so a guest's device chooses it by
 * the same rule.
 */
function barkAtHaunts(dog: Cao, dt: number) {
  dog.barkDelay -= dt;
  dog.target = areDogsOnGuard() && !dog.isWounded ? caoAlvo(dog, dogHomePlace(dog)) : null;
  if (dog.target) barkSometimes(dog);
}
