import { type Mesh, Quaternion, Vector3 } from 'three';
import { damp, lerp, lerpAngle } from '../../../engine/core/maths';
import { add } from '../../../engine/core/meshes';
import { once } from '../../../engine/core/once';
import { gCyl } from '../../../engine/core/shapes';
import { scene } from '../../../engine/core/stage';
import { createHauntMaterial } from '../../../engine/models/haunts/parts';
import type { Animal } from '../../../farm/animals/animals';
import { animalOf } from '../../../farm/animals/kinds';
import type { Slime } from '../../../farm/haunts/haunt';

/** Length of the rope in metres. Animals with four legs get half a metre more. */
const ROPE_LENGTH = 1.9;

const getRope = once((): Mesh => {
  const mesh = add(scene, gCyl(0.024, 0.024, 1, 6), createHauntMaterial(0x8a6a3a), 0, 0, 0, false);
  mesh.frustumCulled = false;
  mesh.visible = false;
  return mesh;
});

export const hideRope = () => {
  getRope().visible = false;
};

/** Drags the animal along behind the Saci, even through fences. */
export function saciPuxa(saci: Slime, animal: Animal, dt: number, isMoving: boolean): void {
  const { hasFourLegs } = animalOf(animal.type);
  const ropeLength = ROPE_LENGTH + (hasFourLegs ? 0.5 : 0);
  const dx = saci.pos.x - animal.pos.x;
  const dz = saci.pos.z - animal.pos.z;
  const distance = Math.hypot(dx, dz);
  if (distance > ropeLength) {
    animal.pos.x += (dx / distance) * (distance - ropeLength);
    animal.pos.z += (dz / distance) * (distance - ropeLength);
  }
  if (distance > 0.01) animal.yaw = lerpAngle(animal.yaw, Math.atan2(dx, dz), damp(8, dt));
  animal.moving = lerp(animal.moving, isMoving ? 1 : 0, damp(8, dt));
  animal.walk += dt * (hasFourLegs ? 9 : 18) * animal.moving;
  poseDraggedAnimal(animal, !!hasFourLegs);
  drawRope(saci, animal, !!hasFourLegs);
}

/** Animates the dragged animal. */
function poseDraggedAnimal(
  { rig, floatingProduct, pos, yaw, walk: walkPhase, moving: walkAnimationStrength }: Animal,
  hasFourLegs: boolean,
) {
  const { root, body, head, legs } = rig;
  const swing = Math.sin(walkPhase) * walkAnimationStrength;
  floatingProduct.visible = false;
  root.position.set(pos.x, 0, pos.z);
  root.rotation.y = yaw;
  if (hasFourLegs) {
    legs.forEach((leg, i) => {
      leg.rotation.x = (i === 0 || i === 3 ? 0.55 : -0.55) * swing;
    });
    head.rotation.x = -0.15;
    return;
  }
  body.position.y = 0.06 * Math.abs(swing);
  const [left, right] = legs;
  if (left) left.rotation.x = 0.7 * swing;
  if (right) right.rotation.x = -0.7 * swing;
}

const UP_AXIS = new Vector3(0, 1, 0);
const ropeStart = new Vector3();
const ropeEnd = new Vector3();
const ropeRotation = new Quaternion();

/** Position of the Saci's right hand when he faces +z. */
const HAND_POSITION = { x: -0.28, y: 0.76, z: -0.26 };

/** Draws the rope from the Saci's hand to the animal's neck. */
function drawRope({ pos, yaw, rig }: Slime, animal: Animal, hasFourLegs: boolean) {
  const ropeMesh = getRope();
  ropeMesh.visible = true;
  const bodyHeight = rig ? rig.root.position.y + rig.body.position.y : 0; // he hops, and sinks into traps
  const sin = Math.sin(yaw);
  const cos = Math.cos(yaw);
  ropeStart.set(
    pos.x + HAND_POSITION.x * cos + HAND_POSITION.z * sin,
    HAND_POSITION.y + bodyHeight,
    pos.z - HAND_POSITION.x * sin + HAND_POSITION.z * cos,
  );
  const neckOffset = hasFourLegs ? 0.7 : 0.2;
  ropeEnd.set(
    animal.pos.x + neckOffset * Math.sin(animal.yaw),
    hasFourLegs ? 0.95 : 0.45,
    animal.pos.z + neckOffset * Math.cos(animal.yaw),
  );
  ropeMesh.position.lerpVectors(ropeStart, ropeEnd, 0.5);
  ropeEnd.sub(ropeStart);
  const ropeLength = Math.max(0.01, ropeEnd.length());
  ropeMesh.quaternion.copy(
    ropeRotation.setFromUnitVectors(UP_AXIS, ropeEnd.divideScalar(ropeLength)),
  );
  ropeMesh.scale.set(1, ropeLength, 1);
}
