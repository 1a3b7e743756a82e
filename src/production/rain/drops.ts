import { BufferAttribute, BufferGeometry, Mesh, MeshBasicMaterial } from 'three';
import { game } from '../../engine/core/game';
import { once } from '../../engine/core/once';
import { view } from '../../engine/core/page';
import { camera, scene } from '../../engine/core/stage';
import { inside, player } from '../../farm/player';
import { weather } from './showers';

/** Number of raindrops; fewer on phones and tablets, to keep the frame rate up. */
const RAIN_N = view.isPhoneOrTablet ? 520 : 1100;
/** Half the side of the square around the player in which it rains, in metres. */
const RAIN_R = 22;
/** Height from which the drops fall, in metres. */
const RAIN_H = 15;
/** Length of the streak that shows a drop, in metres. */
const RAIN_LEN = 0.55;
/**
 * Width of a streak's lower end, in metres for each metre of distance from the camera, so that all streaks look equally
 * wide. The upper end is a point.
 */
const STREAK_WIDTH = 0.003;
/** Metres that a drop drifts sideways for each metre that it falls. */
const RAIN_WIND = 0.22;

const randomOffset = (range: number) => (Math.random() * 2 - 1) * range;

/** Returns the drops, with x, y, z and speed in m/s of each, and the triangles that draw them. */
const getRaindrops = once(() => {
  const drops = new Float32Array(RAIN_N * 4);
  for (let i = 0; i < drops.length; i += 4) {
    drops.set(
      [randomOffset(RAIN_R), Math.random() * RAIN_H, randomOffset(RAIN_R), 16 + 6 * Math.random()],
      i,
    );
  }
  // lines are always one pixel wide, so players with a high-resolution screen would hardly see them
  const corners = new BufferAttribute(new Float32Array(RAIN_N * 9), 3);
  const streaks = new Mesh(
    new BufferGeometry().setAttribute('position', corners),
    new MeshBasicMaterial({ color: 0xcfe3f2, transparent: true, opacity: 0, depthWrite: false }),
  );
  // the rain moves with the player, but three.js computes its bounding sphere only once: culling could hide the rain
  streaks.frustumCulled = false;
  scene.add(streaks);
  return { drops, corners, streaks };
});

/** Wraps a coordinate: a drop that leaves the square on one side comes back on the opposite side. */
function wrapAround(coordinate: number, center: number): number {
  if (coordinate - center > RAIN_R) return coordinate - 2 * RAIN_R;
  return coordinate - center < -RAIN_R ? coordinate + 2 * RAIN_R : coordinate;
}

/** Moves the drops down. They keep their place in the world while the player walks through them. */
export function updateRaindrops(dt: number): void {
  const { drops, corners, streaks } = getRaindrops();
  streaks.visible = weather.rainStrength > 0.02 && !inside.isAwayFromFarm && game.state !== 'menu';
  if (!streaks.visible) return;
  streaks.material.opacity = 0.5 * weather.rainStrength;
  const { x: playerX, z: playerZ } = player.pos;
  const { x: cameraX, y: cameraY, z: cameraZ } = camera.position;
  for (let i = 0, corner = 0; i < drops.length; i += 4, corner += 3) {
    const fallDistance = (drops[i + 3] as number) * dt;
    let x = (drops[i] as number) + fallDistance * RAIN_WIND;
    let y = (drops[i + 1] as number) - fallDistance;
    let z = drops[i + 2] as number;
    if (y < 0) {
      y += RAIN_H;
      x = playerX + randomOffset(RAIN_R);
      z = playerZ + randomOffset(RAIN_R);
    }
    drops[i] = x = wrapAround(x, playerX);
    drops[i + 1] = y;
    drops[i + 2] = z = wrapAround(z, playerZ);
    const width = STREAK_WIDTH * Math.hypot(x - cameraX, y - cameraY, z - cameraZ);
    corners.setXYZ(corner, x, y, z);
    corners.setXYZ(corner + 1, x + width, y, z);
    corners.setXYZ(corner + 2, x - RAIN_LEN * RAIN_WIND, y + RAIN_LEN, z);
  }
  corners.needsUpdate = true;
}
