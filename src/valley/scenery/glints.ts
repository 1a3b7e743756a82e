import type { Group } from 'three';
import { game } from '../../engine/core/game';
import { view } from '../../engine/core/page';
import type { Point3D } from '../../engine/core/points';
import { makeGlows } from '../../places/forest/glows';

/** Adds glints to cut gems. Returns a function to call in each frame: it lets the gems sparkle one after the other. */
export function createGlints(parent: Group, gems: readonly (Point3D & { colour: number })[]) {
  const glows = makeGlows(
    parent,
    gems.flatMap(({ x, y, z, colour }) => [
      { x, y: y + 0.05, z, colour: 0xffffff, haloSize: 0.2 },
      { x, y: y + 0.05, z, colour, haloSize: 0.5 },
    ]),
  );
  return () => {
    const time = view.prefersReducedMotion ? 0 : game.time;
    for (let i = 0; i < 2 * gems.length; i++) {
      const brightness = Math.sin(1.3 * time + 2.4 * Math.floor(i / 2));
      glows.setBrightness(i, Math.max(0.15, brightness) ** 6);
    }
    glows.uploadChanges();
  };
}
