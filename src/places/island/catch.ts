import type { Object3D } from 'three';
import { randomBetween, randomSource } from '../../engine/core/random';
import { player } from '../../farm/player';
import { AREA, originOf } from '../inner/areas';
import { contentsOfArea } from '../inner/world';
import { ilhaPeixeProto } from './catch-models';

/** An animal that jumps out of the net. */
interface CatchFlight {
  model: Object3D;
  /** velocity in m/s */
  vx: number;
  vz: number;
  vy: number;
  /** seconds since it jumped; starts again at 0 when it lands. Negative while it waits for its turn to jump. */
  phaseTime: number;
  /** scale of its model at full size; it grows as it jumps and shrinks in the end */
  scale: number;
  /** height at which it comes to rest */
  restY: number;
  /** true for a fish, false for a crab */
  fish: boolean;
  /** in the air: how fast it turns, in radians per second. On the ground: the direction in which it lies. */
  spin: number;
  /** true once it has landed */
  land: boolean;
}

/** Animals that have jumped out of the net and are still visible. */
const pescados: CatchFlight[] = [];

const GRAVITY = 9;
/** Seconds in which an animal grows to its full size. */
const GROW_TIME = 0.22;
/** Seconds for which an animal stays on the ground. */
const REST_TIME = 2.6;
/** Seconds in which an animal shrinks and disappears. */
const SHRINK_TIME = 0.4;

/** Makes the fish and crabs that were caught jump out of the net beside the player, one after another. */
export function ilhaPescado(catchKinds: readonly string[]): void {
  const { group } = contentsOfArea(AREA.ilha);
  if (!group.children.length || !Array.isArray(catchKinds)) return;
  const origin = originOf(AREA.ilha);
  for (const [i, catchKind] of catchKinds.entries()) {
    const { model, scale, isFish, restHeight } = ilhaPeixeProto(catchKind);
    const animalModel = model.clone();
    animalModel.position.set(player.pos.x - origin.x, 0.95, player.pos.z - origin.z);
    animalModel.scale.setScalar(0.01);
    animalModel.visible = false;
    group.add(animalModel);
    pescados.push({
      model: animalModel,
      scale,
      fish: isFish,
      restY: 0.1 + restHeight,
      land: false,
      phaseTime: -0.09 * i,
      vx: randomBetween(0.3, 0.55),
      vy: randomBetween(3, 3.5),
      vz: randomBetween(1.6, 2.1) * (i % 2 ? 1 : -1) + randomBetween(-0.15, 0.15),
      spin: randomBetween(7, 12) * (randomSource.next() < 0.5 ? -1 : 1),
    });
  }
}

/** Animates the animals that have jumped out of the net. */
export function ilhaPescFrame(dt: number): void {
  for (const animal of [...pescados]) {
    const { model } = animal;
    animal.phaseTime += dt;
    if (animal.phaseTime < 0) continue;
    model.visible = true;
    if (animal.land) moveOnGround(animal);
    else fly(animal, dt);
  }
}

/** Moves an animal through the air until it lands. */
function fly(animal: CatchFlight, dt: number) {
  const { model, restY, scale, fish: isFish } = animal;
  model.scale.setScalar(scale * Math.min(1, Math.max(0.01, animal.phaseTime / GROW_TIME)));
  animal.vy -= GRAVITY * dt;
  model.position.x += animal.vx * dt;
  model.position.y += animal.vy * dt;
  model.position.z += animal.vz * dt;
  model.rotation.x += animal.spin * dt;
  if (model.position.y > restY || animal.vy > 0) return;
  model.position.y = restY;
  model.scale.setScalar(scale);
  // a fish lies on its side
  model.rotation.set(0, animal.spin, isFish ? Math.PI / 2 : 0);
  animal.land = true;
  animal.phaseTime = 0;
}

/** Animates an animal on the ground. Its movements get weaker, then it shrinks and is removed. */
function moveOnGround(animal: CatchFlight) {
  const { model, phaseTime, restY, scale, fish: isFish, spin } = animal;
  const movementStrength = Math.max(0, 1 - phaseTime / REST_TIME);
  const bounce = Math.abs(Math.sin((isFish ? 11 : 16) * phaseTime)) * movementStrength;
  model.position.y = restY + (isFish ? 0.14 : 0.03) * bounce;
  model.rotation.y = spin + (isFish ? 0.35 : 0.12) * Math.sin(11 * phaseTime) * movementStrength;
  if (phaseTime < REST_TIME) return;
  model.scale.setScalar(scale * Math.max(0.01, 1 - (phaseTime - REST_TIME) / SHRINK_TIME));
  if (phaseTime < REST_TIME + SHRINK_TIME) return;
  model.removeFromParent();
  pescados.splice(pescados.indexOf(animal), 1);
}
