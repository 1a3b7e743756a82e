import { Vector3 } from 'three';
import { expect, test } from 'vitest';
import { player } from '../farm/player';
import { AREA, originOf } from '../places/inner/areas';
import { falaOpts } from '../places/speech/answers';
import type { Talker } from '../places/speech/near';
import { VALE } from './area';
import { doorPosition, VALE_CASAS, VALE_TRILHAS } from './shape';
import { placeValleyCamera } from './view';
import { type ValleyResident, VV } from './village/residents';

const o = originOf(AREA.vale);
const at = new Vector3();
const look = new Vector3();
const point = new Vector3();

/** What stands between the camera and the shoulders of a farmer there. */
function between(x: number, z: number): string[] {
  player.pos.set(o.x + x, 0, o.z + z);
  placeValleyCamera(VALE.arvores, at, look, 1);
  const found = new Set<string>();
  for (let k = 0; k <= 60; k++) {
    point.set(o.x + x, 1.3, o.z + z).lerp(at, k / 60);
    const off = (p: { x: number; z: number }) =>
      Math.hypot(p.x + o.x - point.x, p.z + o.z - point.z);
    VALE_CASAS.forEach((house, n) => {
      if (off(house) < 2.6 && point.y < 5 - 0.9 * off(house)) found.add(`house ${n}`);
    });
    VALE.arvores.forEach((tree, n) => {
      if (Math.hypot(off(tree), point.y - 3 * tree.sy) < 1.4 * tree.s) found.add(`tree ${n}`);
    });
  }
  return [...found];
}

const WALKS = VALE_TRILHAS.slice(0, 2).flatMap((way) =>
  way.slice(1).flatMap(([x, z], i) => {
    const [fx, fz] = way[i] as (typeof way)[0];
    return [0, 0.2, 0.4, 0.6, 0.8, 1].map((k) => [fx + k * (x - fx), fz + k * (z - fz)] as const);
  }),
);
const DOORS = VALE_CASAS.map((_, n) => {
  const { x, z, yaw } = doorPosition(n);
  return [x + 1.4 * Math.sin(yaw), z + 1.4 * Math.cos(yaw)] as const;
});

test('on the way from the tunnel to the waterfall, and before each door, nothing hides the farmer', () => {
  const hidden = [...WALKS, ...DOORS].flatMap(([x, z]) =>
    between(x, z).map((what) => `${what} at ${x.toFixed(1)}, ${z.toFixed(1)}`),
  );
  expect(hidden).toEqual([]);
});

test('on the square the horizon stands in the picture', () => {
  for (const [x, z] of [
    [6, 33],
    [2, 32],
    [11, 29],
  ] as const) {
    between(x, z);
    const down = Math.atan2(at.y - look.y, Math.hypot(at.x - look.x, at.z - look.z));
    expect((180 * down) / Math.PI).toBeLessThan(20);
  }
});

test('who speaks with the jeweller beside his wall is seen from the square, not over his roof', () => {
  const { x, z } = doorPosition(4);
  const talker = {} as Talker;
  VV.npcs = [{ x: o.x + x, z: o.z + z, talker } as ValleyResident];
  falaOpts(talker, [{ label: 'Tchau!', go() {} }]);
  between(x + 0.6, z + 1.5);
  expect(at.x).toBeGreaterThan(player.pos.x + 1);
  VV.npcs = [];
});
