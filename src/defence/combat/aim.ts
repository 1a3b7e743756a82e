import { DoubleSide, MeshBasicMaterial } from 'three';
import { game } from '../../engine/core/game';
import { add } from '../../engine/core/meshes';
import { once } from '../../engine/core/once';
import { gCone, ringGeo } from '../../engine/core/shapes';
import { scene } from '../../engine/core/stage';
import { MAX_LEAP_DISTANCE } from '../../farm/actions';
import { isAlive, type Slime, slimes } from '../../farm/haunts/haunt';
import { aimSwordAt, swordTarget, wouldStrokeHit } from '../../farm/haunts/sword';
import { distanceToPlayer, inside, player } from '../../farm/player';

/** Distance in metres within which the sword can aim at a haunt, a creature that attacks the farm at night. */
const AIM_DISTANCE = 9;
/** Factor on the distance of haunts that the player can't leap to, so that the sword prefers those within a leap. */
const FAR_TARGET_FACTOR = 2;
/** Factor by which another haunt must be better than the current target to replace it. */
const TARGET_SWITCH_FACTOR = 1.35;

/** Current target of the sword. */
export const combat = { lock: null as Slime | null };
swordTarget.answer(() => combat.lock);

/** Haunt that the player has clicked or tapped. It stays the target until the stroke ends. */
let chosenTarget: Slime | null = null;
aimSwordAt.answer((haunt) => {
  // a haunt that is too far away for a leap can't be chosen, and the sword keeps its target
  if (distanceToPlayer(haunt.pos) < MAX_LEAP_DISTANCE) chosenTarget = combat.lock = haunt;
});

/** True if the player has the sword in hand and can use it. */
export const swordOn = () =>
  player.tool === 'espada' && !inside.isAwayFromFarm && game.state === 'playing';

/**
 * Rates a haunt as a target; lower is better. This is its distance, longer if the haunt isn't straight ahead, and
 * Infinity if it can't be aimed at.
 */
function rateTarget(haunt: Slime): number {
  const distance = distanceToPlayer(haunt.pos);
  if (!isAlive(haunt) || distance > AIM_DISTANCE) return Infinity;
  const { pos, yaw } = player;
  // 1 if the haunt is straight ahead of the player, -1 if it is behind
  const aheadFactor =
    distance < 0.1
      ? 1
      : (Math.sin(yaw) * (haunt.pos.x - pos.x) + Math.cos(yaw) * (haunt.pos.z - pos.z)) / distance;
  if (distance > MAX_LEAP_DISTANCE)
    return aheadFactor < -0.2 ? Infinity : FAR_TARGET_FACTOR * distance * (1.7 - 0.7 * aheadFactor);
  return distance * (1.7 - 0.7 * aheadFactor);
}

/** Returns the haunt that the sword should aim at. The current target stays unless another is clearly better. */
export function pickLock(): Slime | null {
  let bestTarget: Slime | null = null;
  let lowestScore = Infinity;
  for (const haunt of slimes) {
    const score = rateTarget(haunt);
    if (score >= lowestScore) continue;
    lowestScore = score;
    bestTarget = haunt;
  }
  const { lock: currentTarget } = combat;
  return currentTarget &&
    slimes.includes(currentTarget) &&
    rateTarget(currentTarget) < TARGET_SWITCH_FACTOR * lowestScore
    ? currentTarget
    : bestTarget;
}

/** Colour of the target's marker when a stroke would hit the target. */
const HIT_COLOUR = 0xff3b2f;
/** Colour of the target's marker when the player has to come closer. */
const APPROACH_COLOUR = 0xffd84a;
/**
 * Colour of the rim around the red marker. Colour-blind players need the rim, because they see red as dark as the grass
 * at night.
 */
const RIM_COLOUR = 0xfff3d6;
/** Height of the markers above the ground in metres, so that a bed's ridges don't hide them. */
export const MARKER_HEIGHT = 0.2;

const targetMarker = once(() => {
  const materialOptions = { side: DoubleSide, transparent: true, opacity: 0.85, depthWrite: false };
  const ring = add(scene, ringGeo(), new MeshBasicMaterial(materialOptions));
  const rim = add(
    ring,
    ringGeo(),
    new MeshBasicMaterial({ ...materialOptions, color: RIM_COLOUR }),
  );
  rim.scale.setScalar(1.15);
  const arrow = add(scene, gCone(0.17, 0.36, 4), new MeshBasicMaterial());
  arrow.rotation.x = Math.PI;
  ring.castShadow = rim.castShadow = arrow.castShadow = false;
  return { ring, rim, arrow };
});

/** Chooses the sword's target, and marks it. */
export function updateSwordTarget(): void {
  if (!player.act || !chosenTarget || !isAlive(chosenTarget)) chosenTarget = null;
  combat.lock = swordOn() ? (chosenTarget ?? pickLock()) : null;
  const { ring, rim, arrow } = targetMarker();
  const { lock: currentTarget } = combat;
  ring.visible = arrow.visible = currentTarget !== null;
  if (!currentTarget) return;
  const { pos, def } = currentTarget;
  rim.visible = wouldStrokeHit();
  const colour = rim.visible ? HIT_COLOUR : APPROACH_COLOUR;
  for (const { material } of [ring, arrow]) material.color.setHex(colour);
  ring.position.set(pos.x, MARKER_HEIGHT, pos.z);
  ring.scale.setScalar(0.75 * def.scale + 0.05 * Math.sin(8 * game.time));
  const arrowHeight =
    (def.isGhost ? 1.75 : 2.05) * def.scale + 0.3 + 0.18 * Math.abs(Math.sin(5 * game.time));
  arrow.position.set(pos.x, arrowHeight, pos.z);
  arrow.rotation.y = 3 * game.time;
}
