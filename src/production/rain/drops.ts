import { BufferAttribute, BufferGeometry, LineBasicMaterial, LineSegments } from 'three';
import { game } from '../../engine/core/game';
import { once } from '../../engine/core/once';
import { view } from '../../engine/core/page';
import { scene } from '../../engine/core/stage';
import { inside, player } from '../../farm/player';
import { weather } from './showers';

/** Number of drops. */
const RAIN_N = view.coarse ? 520 : 1100;
/** Half the side of the square around the player in which it rains, in metres. */
const RAIN_R = 22;
/** Height from which the drops fall, in metres. */
const RAIN_H = 15;
/** Length of the streak that shows a drop, in metres. */
const RAIN_LEN = 0.55;
/** Sideways drift for each metre that a drop falls. */
const RAIN_WIND = 0.22;

const randomOffset = (range: number) => (Math.random() * 2 - 1) * range;

/** The drops (`d` holds x, y, z and the speed in m/s of each), and the line segments that draw them. */
const rain = once(() => {
  const d = new Float32Array(RAIN_N * 4);
  for (let i = 0; i < d.length; i += 4) {
    d.set(
      [randomOffset(RAIN_R), Math.random() * RAIN_H, randomOffset(RAIN_R), 16 + 6 * Math.random()],
      i,
    );
  }
  const pos = new BufferAttribute(new Float32Array(RAIN_N * 6), 3);
  const lines = new LineSegments(
    new BufferGeometry().setAttribute('position', pos),
    new LineBasicMaterial({ color: 0xcfe3f2, transparent: true, opacity: 0, depthWrite: false }),
  );
  lines.frustumCulled = false; // always around the player
  scene.add(lines);
  return { d, pos, lines };
});

/** Wraps a coordinate: a drop that leaves the square on one side comes back on the opposite side. */
function wrapAround(at: number, middle: number): number {
  if (at - middle > RAIN_R) return at - 2 * RAIN_R;
  return at - middle < -RAIN_R ? at + 2 * RAIN_R : at;
}

/** Moves the drops down. They keep their place in the world while the player walks through them. */
export function updateDrops(dt: number): void {
  const { d, pos, lines } = rain();
  lines.visible = weather.amt > 0.02 && !inside.indoors && game.state !== 'menu';
  if (!lines.visible) return;
  lines.material.opacity = 0.5 * weather.amt;
  const { x: cx, z: cz } = player.pos;
  const at = pos.array;
  for (let i = 0, offset = 0; i < d.length; i += 4, offset += 6) {
    const fall = (d[i + 3] as number) * dt;
    let x = (d[i] as number) + fall * RAIN_WIND;
    let y = (d[i + 1] as number) - fall;
    let z = d[i + 2] as number;
    if (y < 0) {
      y += RAIN_H;
      x = cx + randomOffset(RAIN_R);
      z = cz + randomOffset(RAIN_R);
    }
    d[i] = at[offset] = x = wrapAround(x, cx);
    d[i + 1] = at[offset + 1] = y;
    d[i + 2] = at[offset + 2] = at[offset + 5] = wrapAround(z, cz);
    at[offset + 3] = x - RAIN_LEN * RAIN_WIND;
    at[offset + 4] = y + RAIN_LEN;
  }
  pos.needsUpdate = true;
}
