import { Group } from 'three';
import { game } from '../../engine/core/game';
import { makeGlows } from '../../places/forest/glows';
import type { Site } from '../../places/scenery/site';
import { VALE_LAGOA, VALE_POCO, VALE_PRACA } from '../shape';

/** Where the fireflies are at night: centre, and radius in metres. */
const FIREFLY_PLACES = [
  [VALE_LAGOA, 12],
  [VALE_POCO, 9],
  [VALE_PRACA, 15],
  [{ x: -30, z: 14 }, 16],
] as const;
/** Number of fireflies in each place. */
const FLIES_PER_PLACE = 14;

/** Creates fireflies over the water and in the village's gardens. */
export function createFireflies({ add, r }: Site) {
  const swarm = new Group();
  add(swarm);
  const flies = FIREFLY_PLACES.flatMap(([{ x, z }, wide]) =>
    Array.from({ length: FLIES_PER_PLACE }, () => {
      const angle = 2 * Math.PI * r();
      const far = wide * (0.45 + 0.55 * r());
      const home = {
        x: x + far * Math.cos(angle),
        y: 0.7 + 1.3 * r(),
        z: z + far * Math.sin(angle),
      };
      return { ...home, color: 0xe4ff7a, size: 0.42, ph: 20 * r() };
    }),
  );
  const glows = makeGlows(swarm, flies);
  return {
    shine: (night: number) => {
      swarm.visible = night > 0.3;
    },
    dance: () => {
      if (!swarm.visible) return;
      const { time } = game;
      flies.forEach(({ x, y, z, ph }, i) => {
        const t = 0.45 * time + ph;
        glows.move(
          i,
          x + 1.2 * Math.sin(t),
          y + 0.4 * Math.sin(1.7 * t),
          z + 1.2 * Math.cos(0.8 * t),
        );
        glows.shine(i, Math.max(0, Math.sin(2.3 * t + ph)) ** 2);
      });
      glows.show();
    },
  };
}
