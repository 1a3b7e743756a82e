import type { Group } from 'three';
import { game } from '../../engine/core/game';
import { view } from '../../engine/core/page';
import type { Point } from '../../engine/core/points';
import { makeGlows } from '../../places/forest/glows';

/** Makes cut gems sparkle, one after the other. */
export function createGlints(place: Group, stones: readonly (Point & { colour: number })[]) {
  const sparks = makeGlows(
    place,
    stones.flatMap(({ x, y, z, colour }) => [
      { x, y: y + 0.05, z, color: 0xffffff, size: 0.2 },
      { x, y: y + 0.05, z, color: colour, size: 0.5 },
    ]),
  );
  return () => {
    const t = view.reduceMotion ? 0 : game.time;
    for (let i = 0; i < 2 * stones.length; i++) {
      const k = Math.sin(1.3 * t + 2.4 * Math.floor(i / 2));
      sparks.shine(i, Math.max(0.15, k) ** 6);
    }
    sparks.show();
  };
}
