import { MeshBasicMaterial } from 'three';
import { game } from '../../engine/core/game';
import { add } from '../../engine/core/meshes';
import { once } from '../../engine/core/once';
import { gCone } from '../../engine/core/shapes';
import { camera, scene } from '../../engine/core/stage';
import { type Slime, slimes } from '../../farm/haunts/haunt';
import { inside, player } from '../../farm/player';

/** Returns the arrow above the player's head, which is visible through everything. */
const getPlayerArrow = once(() => {
  const creamMaterial = new MeshBasicMaterial({
    color: 0xfff6df,
    depthTest: false,
    transparent: true,
  });
  const arrow = add(scene, gCone(0.2, 0.34, 12), creamMaterial, 0, 0, 0, false);
  arrow.renderOrder = 9;
  return arrow;
});

/** True if a haunt stands between the player and the camera. */
function hidesPlayer({ pos, def }: Slime): boolean {
  const toCameraX = camera.position.x - player.pos.x;
  const toCameraZ = camera.position.z - player.pos.z;
  const cameraDistance = Math.hypot(toCameraX, toCameraZ) || 1;
  const toHauntX = pos.x - player.pos.x;
  const toHauntZ = pos.z - player.pos.z;
  const distanceTowardsCamera = (toHauntX * toCameraX + toHauntZ * toCameraZ) / cameraDistance;
  const distanceToSide = Math.abs(toHauntX * toCameraZ - toHauntZ * toCameraX) / cameraDistance;
  return (
    distanceTowardsCamera > 0 &&
    distanceTowardsCamera < 1.7 * def.scale &&
    distanceToSide < 0.6 * def.scale
  );
}

/** True if the arrow was shown in the last frame, so that this frame may have to hide it. */
let wasArrowShown = false;

/** Shows the arrow while haunts hide the player. Runs every frame. */
export function updatePlayerArrow(): void {
  const isShown = game.state !== 'menu' && !inside.isAwayFromFarm && slimes.some(hidesPlayer);
  if (!isShown && !wasArrowShown) return;
  wasArrowShown = isShown;
  const arrow = getPlayerArrow();
  arrow.visible = isShown;
  // on the screen, the arrow points down
  arrow.quaternion.copy(camera.quaternion);
  arrow.rotateZ(Math.PI);
  const { x, z } = player.pos;
  arrow.position.set(x, 2.75 + 0.08 * Math.sin(6 * game.time), z);
}
