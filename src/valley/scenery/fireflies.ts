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
const FIREFLIES_PER_PLACE = 14;

/** Creates fireflies over the water and in the village's gardens. */
export function createFireflies({ addObjects, random }: Site) {
  const swarm = new Group();
  addObjects(swarm);
  const fireflies = FIREFLY_PLACES.flatMap(([{ x, z }, radius]) =>
    Array.from({ length: FIREFLIES_PER_PLACE }, () => {
      const angle = 2 * Math.PI * random();
      const distance = radius * (0.45 + 0.55 * random());
      const position = {
        x: x + distance * Math.cos(angle),
        y: 0.7 + 1.3 * random(),
        z: z + distance * Math.sin(angle),
      };
      return { ...position, colour: 0xe4ff7a, haloSize: 0.42, phase: 20 * random() };
    }),
  );
  const glows = makeGlows(swarm, fireflies);
  return {
    setNight: (night: number) => {
      swarm.visible = night > 0.3;
    },
    animate: () => {
      if (!swarm.visible) return;
      const { time } = game;
      fireflies.forEach(({ x, y, z, phase }, i) => {
        const flightPhase = 0.45 * time + phase;
        glows.moveHalo(
          i,
          x + 1.2 * Math.sin(flightPhase),
          y + 0.4 * Math.sin(1.7 * flightPhase),
          z + 1.2 * Math.cos(0.8 * flightPhase),
        );
        glows.setBrightness(i, Math.max(0, Math.sin(2.3 * flightPhase + phase)) ** 2);
      });
      glows.uploadChanges();
    },
  };
}
