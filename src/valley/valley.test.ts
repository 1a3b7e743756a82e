import { describe, expect, it } from 'vitest';
import { AREA, originOf } from '../places/inner/areas';
import { VALE, valeCollide } from './area';
import { VALE_PONTES, valeE, valePonteDir, valeRioD, valeTrilhaD } from './shape';
import { createPlantsAndColliders } from './trees';
import { valleyVeins } from './veins';

const origin = originOf(AREA.vale);
/** Returns where the player ends up after trying to walk to a point of the valley. */
const walkTo = (x: number, z: number) => {
  const position = { x: origin.x + x, z: origin.z + z };
  valeCollide(position);
  return { x: position.x - origin.x, z: position.z - origin.z };
};

describe('trees and veins in the valley', () => {
  it('keep their order, because saved games identify them by index', () => {
    const checksum = (positions: readonly { x: number; z: number }[]) =>
      positions
        .map(({ x, z }) => Math.round(10 * x + 1000 * z))
        .reduce((sum, n, i) => sum + n * (i + 1), 0);
    const { trees } = createPlantsAndColliders();
    const veins = valleyVeins.map(([, x, z]) => ({ x, z }));
    expect([trees.length, checksum(trees)]).toEqual([135, -93530667]);
    expect([veins.length, checksum(veins)]).toEqual([40, -2626998]);
    trees.forEach((tree, index) => {
      expect(tree.treeKind).toBeGreaterThanOrEqual(trees[index - 1]?.treeKind ?? 0);
      expect(trees.filter(({ treeKind }) => treeKind === tree.treeKind)[tree.indexInKind]).toBe(
        tree,
      );
    });
  });

  it('keep their distance from trails, water and each other', () => {
    for (const { x, z, collider: ownCollider } of VALE.trees) {
      expect(valeTrilhaD(x, z)).toBeGreaterThan(2.6);
      expect(valeRioD(x, z)).toBeGreaterThan(4.5);
      for (const [, veinX, veinZ] of valleyVeins)
        expect(Math.hypot(x - veinX, z - veinZ)).toBeGreaterThan(2.4);
      for (const other of VALE.colliders) {
        if (other !== ownCollider)
          expect(Math.hypot(x - other.x, z - other.z)).toBeGreaterThan(1.6);
      }
    }
  });
});

describe('the player in the valley', () => {
  it('can cross the streams only on the bridges', () => {
    for (const bridge of VALE_PONTES) {
      const [flowX, flowZ] = valePonteDir(bridge);
      expect(walkTo(bridge.x, bridge.z)).toEqual({
        x: expect.closeTo(bridge.x, 5),
        z: expect.closeTo(bridge.z, 5),
      });
      const besideBridge = walkTo(bridge.x + 3 * flowX, bridge.z + 3 * flowZ);
      expect(valeRioD(besideBridge.x, besideBridge.z)).toBeGreaterThan(2.7);
    }
  });

  it('can’t walk beyond the beach or into the mountain', () => {
    for (const [x, z] of [
      [-90, -20],
      [80, -10],
      [20, 70],
    ] as const) {
      const reached = walkTo(x, z);
      expect(valeE(reached.x, reached.z)).toBeLessThan(0.97);
    }
  });
});
