import { describe, expect, it } from 'vitest';
import { AREA, originOf } from '../places/inner/areas';
import { VALE, valeCollide } from './area';
import { VALE_PONTES, valeE, valePonteDir, valeRioD, valeTrilhaD } from './shape';
import { growValley } from './trees';
import { valleyVeins } from './veins';

const o = originOf(AREA.vale);
/** Where a walker ends who steps to a point of the valley. */
const walkTo = (x: number, z: number) => {
  const pos = { x: o.x + x, z: o.z + z };
  valeCollide(pos);
  return { x: pos.x - o.x, z: pos.z - o.z };
};

describe('what grows in the valley', () => {
  it('is known by its place in the list, for ever', () => {
    const round = (list: readonly { x: number; z: number }[]) =>
      list
        .map(({ x, z }) => Math.round(10 * x + 1000 * z))
        .reduce((sum, n, i) => sum + n * (i + 1), 0);
    const { arvores } = growValley();
    const veins = valleyVeins.map(([, x, z]) => ({ x, z }));
    expect([arvores.length, round(arvores)]).toEqual([135, -93737245]);
    expect([veins.length, round(veins)]).toEqual([40, -2626998]);
    arvores.forEach((tree, n) => {
      expect(tree.t).toBeGreaterThanOrEqual(arvores[n - 1]?.t ?? 0);
      expect(arvores.filter(({ t }) => t === tree.t)[tree.i]).toBe(tree);
    });
  });

  it('leaves room for trails, water, veins and other trees', () => {
    for (const { x, z, ob } of VALE.arvores) {
      expect(valeTrilhaD(x, z)).toBeGreaterThan(2.6);
      expect(valeRioD(x, z)).toBeGreaterThan(4.5);
      for (const [, vx, vz] of valleyVeins) expect(Math.hypot(x - vx, z - vz)).toBeGreaterThan(2.4);
      for (const other of VALE.obs) {
        if (other !== ob) expect(Math.hypot(x - other.x, z - other.z)).toBeGreaterThan(1.6);
      }
    }
  });
});

describe('a walk through the valley', () => {
  it('crosses water on the bridges only', () => {
    for (const bridge of VALE_PONTES) {
      const [ux, uz] = valePonteDir(bridge);
      expect(walkTo(bridge.x, bridge.z)).toEqual({
        x: expect.closeTo(bridge.x, 5),
        z: expect.closeTo(bridge.z, 5),
      });
      const beside = walkTo(bridge.x + 3 * ux, bridge.z + 3 * uz);
      expect(valeRioD(beside.x, beside.z)).toBeGreaterThan(2.7);
    }
  });

  it('ends at the beach, and below the mountain', () => {
    for (const [x, z] of [
      [-90, -20],
      [80, -10],
      [20, 70],
    ] as const) {
      const end = walkTo(x, z);
      expect(valeE(end.x, end.z)).toBeLessThan(0.97);
    }
  });
});
