import { MeshBasicMaterial } from 'three';
import { game } from '../../engine/core/game';
import { add } from '../../engine/core/meshes';
import { once } from '../../engine/core/once';
import { gCone } from '../../engine/core/shapes';
import { camera, scene } from '../../engine/core/stage';
import { type Slime, slimes } from '../../farm/haunts/haunt';
import { inside, player } from '../../farm/player';

/** Arrow above the player's head, visible through everything. */
const mark = once(() => {
  const cream = new MeshBasicMaterial({ color: 0xfff6df, depthTest: false, transparent: true });
  const arrow = add(scene, gCone(0.2, 0.34, 12), cream, 0, 0, 0, false);
  arrow.renderOrder = 9;
  return arrow;
});

/** True if a haunt stands between the player and the camera. */
function hidesPlayer({ pos, K }: Slime): boolean {
  const dx = camera.position.x - player.pos.x;
  const dz = camera.position.z - player.pos.z;
  const cameraDistance = Math.hypot(dx, dz) || 1;
  const x = pos.x - player.pos.x;
  const z = pos.z - player.pos.z;
  const towardsCamera = (x * dx + z * dz) / cameraDistance;
  const sideways = Math.abs(x * dz - z * dx) / cameraDistance;
  return towardsCamera > 0 && towardsCamera < 1.7 * K.scale && sideways < 0.6 * K.scale;
}

/** Whether the arrow was shown in the last frame: it may have to be hidden now. */
let wasShown = false;

/** Shows the arrow while haunts hide the player. Runs every frame. */
export function updatePlayerArrow(): void {
  const shown = game.state !== 'menu' && !inside.indoors && slimes.some(hidesPlayer);
  if (!shown && !wasShown) return;
  wasShown = shown;
  const arrow = mark();
  arrow.visible = shown;
  // on the screen, the arrow points down
  arrow.quaternion.copy(camera.quaternion);
  arrow.rotateZ(Math.PI);
  const { x, z } = player.pos;
  arrow.position.set(x, 2.75 + 0.08 * Math.sin(6 * game.time), z);
}
