import { BufferAttribute, BufferGeometry, LineBasicMaterial, LineSegments } from 'three';
import { game } from '../../engine/core/game';
import { once } from '../../engine/core/once';
import { view } from '../../engine/core/page';
import { scene } from '../../engine/core/stage';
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
/** Metres that a drop drifts sideways for each metre that it falls. */
const RAIN_WIND = 0.22;

const randomOffset = (range: number) => (Math.random() * 2 - 1) * range;

/** Returns the drops, with x, y, z and speed in m/s of each, and the line segments that draw them. */
const getRaindrops = once(() => {
  const drops = new Float32Array(RAIN_N * 4);
  for (let i = 0; i < drops.length; i += 4) {
    drops.set(
      [randomOffset(RAIN_R), Math.random() * RAIN_H, randomOffset(RAIN_R), 16 + 6 * Math.random()],
      i,
    );
  }
  const linePoints = new BufferAttribute(new Float32Array(RAIN_N * 6), 3);
  const lines = new LineSegments(
    new BufferGeometry().setAttribute('position', linePoints),
    new LineBasicMaterial({ color: 0xcfe3f2, transparent: true, opacity: 0, depthWrite: false }),
  );
  // the rain moves with the player, but three.js computes its bounding sphere only once: culling could hide the rain
  lines.frustumCulled = false;
  scene.add(lines);
  return { drops, linePoints, lines };
});

/** Wraps a coordinate: a drop that leaves the square on one side comes back on the opposite side. */
function wrapAround(coordinate: number, center: number): number {
  if (coordinate - center > RAIN_R) return coordinate - 2 * RAIN_R;
  return coordinate - center < -RAIN_R ? coordinate + 2 * RAIN_R : coordinate;
}

/** Moves the drops down. They keep their place in the world while the player walks through them. */
export function updateRaindrops(dt: number): void {
  const { drops, linePoints, lines } = getRaindrops();
  lines.visible = weather.rainStrength > 0.02 && !inside.isAwayFromFarm && game.state !== 'menu';
  if (!lines.visible) return;
  lines.material.opacity = 0.5 * weather.rainStrength;
  const { x: playerX, z: playerZ } = player.pos;
  const pointArray = linePoints.array;
  for (let i = 0, offset = 0; i < drops.length; i += 4, offset += 6) {
    const fallDistance = (drops[i + 3] as number) * dt;
    let x = (drops[i] as number) + fallDistance * RAIN_WIND;
    let y = (drops[i + 1] as number) - fallDistance;
    let z = drops[i + 2] as number;
    if (y < 0) {
      y += RAIN_H;
      x = playerX + randomOffset(RAIN_R);
      z = playerZ + randomOffset(RAIN_R);
    }
    drops[i] = pointArray[offset] = x = wrapAround(x, playerX);
    drops[i + 1] = pointArray[offset + 1] = y;
    drops[i + 2] = pointArray[offset + 2] = pointArray[offset + 5] = wrapAround(z, playerZ);
    pointArray[offset + 3] = x - RAIN_LEN * RAIN_WIND;
    pointArray[offset + 4] = y + RAIN_LEN;
  }
  linePoints.needsUpdate = true;
}
