import { game } from '../../../engine/core/game';
import { damp, lerp } from '../../../engine/core/maths';
import { pointAbove } from '../../../engine/core/points';
import { burst } from '../../../engine/effects/particles';
import { beastPose } from '../../../farm/haunts/animation';
import type { Slime } from '../../../farm/haunts/haunt';
import { inside } from '../../../farm/player';
import { addPuff } from '../../../farm/smoke';
import { SACI, saciE } from './kind';
import type { SaciRig } from './model';

declare module '../../../farm/haunts/haunt' {
  interface Slime {
    /** angle in radians that drives a Saci's hops; each hop takes π */
    hopPhase?: number;
  }
}

/** Height of the Saci's hops, in metres. */
const HOP_HEIGHT = 0.42;

/** Animates the Saci: he hops on one leg in a whirl of dust, and laughs and smokes when he stands still. */
function saciPose(saci: Slime, rig: SaciRig, dt: number) {
  const { root, body, head, arms, legs, rede: whirlwind, lean = 0 } = rig;
  const { time } = game;
  const { isMoving } = saci;
  if (isMoving) saci.hopPhase = (saci.hopPhase ?? 0) + 13 * dt;
  const hopPhase = saci.hopPhase ?? 0;
  root.position.set(saci.pos.x, 0, saci.pos.z);
  root.rotation.y = saci.yaw;
  root.scale.setScalar(0.4 + 0.6 * saci.spawnProgress);

  const bodyHeight = isMoving
    ? HOP_HEIGHT * Math.abs(Math.sin(hopPhase))
    : 0.03 * Math.abs(Math.sin(5 * time));
  body.position.y = isMoving ? bodyHeight : lerp(body.position.y, bodyHeight, damp(14, dt));
  body.rotation.x = lerp(body.rotation.x, isMoving ? 0.22 : -lean, damp(8, dt));
  const [leg] = legs;
  if (leg)
    leg.rotation.x = isMoving ? -0.35 * Math.cos(hopPhase) : lerp(leg.rotation.x, 0, damp(14, dt));

  const [left, right] = arms;
  if (left) left.rotation.x = isMoving ? -0.6 * Math.sin(hopPhase) : 0.15 * Math.sin(6 * time);
  if (right) right.rotation.x = SACI.caughtAnimal ? 0.9 : isMoving ? 0.5 * Math.sin(hopPhase) : 0;
  head.rotation.z = isMoving ? 0 : 0.12 * Math.sin(5 * time);
  head.rotation.x = isMoving ? -0.1 : -0.16 + 0.08 * Math.abs(Math.sin(10 * time));

  whirlwind.rotation.y -= 14 * dt;
  whirlwind.children.forEach((ring, i) => {
    const width = 1 - 0.12 * i + 0.12 * Math.sin(9 * time + 2 * i);
    ring.scale.set(width, 1 + (isMoving ? 0.35 : 0), width);
  });
  if (inside.isAwayFromFarm) return;
  if (Math.random() < (isMoving ? 7 : 2) * dt)
    burst(pointAbove(saci.pos, 0.1), 0xd9c49a, 2, 1.4, 2, 0.6, 0.8);
  if (!isMoving && Math.random() < 3 * dt) {
    const forwardOffset = 0.45;
    addPuff(
      saci.pos.x + forwardOffset * Math.sin(saci.yaw),
      1.35,
      saci.pos.z + forwardOffset * Math.cos(saci.yaw),
      0.35,
    );
  }
}

beastPose.wrap((inner) => (saci, rig, dt) => {
  if (saciE(saci) && 'rede' in rig) saciPose(saci, rig as SaciRig, dt);
  else inner(saci, rig, dt);
});
