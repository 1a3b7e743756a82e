import { Group, Mesh, type Object3D, Vector3 } from 'three';
import { expect, test } from 'vitest';
import { buildAnimalHouse, yardFence, yardPieces, yardSegs } from './pens';

/** Places of the posts, which are the parts with their middle at 0.4 m. */
function posts(fence: Object3D): string[] {
  const places: string[] = [];
  fence.updateMatrixWorld(true);
  fence.traverse((part) => {
    if (!(part instanceof Mesh) || part.position.y !== 0.4) return;
    const at = part.getWorldPosition(new Vector3());
    places.push(`${at.x.toFixed(2)},${at.z.toFixed(2)}`);
  });
  return places;
}

test.each([
  [4.5, 4, [3, 3, 3, 1, 1]],
  [6.5, 5.5, [5, 4, 4, 2, 2]],
])('a pen of %d × %d m breaks into pieces in a fixed order', (w, d, counts) => {
  const { pens = [] } = buildAnimalHouse('galinheiro', w, d, true);
  const segs = yardSegs(w, d);
  let next = 0;
  for (const [k, count] of counts.entries()) {
    const pieces = pens.slice(next, next + count);
    next += count;
    const [ax, az, bx, bz] = segs[k] as (typeof segs)[0];
    expect([pieces[0]?.x0, pieces[0]?.z0]).toEqual([ax, az]);
    const last = pieces.at(-1);
    expect(last?.x1).toBeCloseTo(bx, 9);
    expect(last?.z1).toBeCloseTo(bz, 9);
    // outward: away from the middle
    for (const p of pieces) expect(p.nx * (p.x0 + p.x1) + p.nz * (p.z0 + p.z1)).toBeGreaterThan(0);
  }
  expect(pens).toHaveLength(next);
  expect(new Set(pens.map((p) => p.mat)).size).toBe(next);
});

test('a stretch in pieces has no post twice, and both its ends', () => {
  for (const seg of yardSegs(6.5, 5.5)) {
    const whole = new Group();
    const broken = new Group();
    yardFence(whole, [seg]);
    yardPieces(broken, [seg]);
    const places = posts(broken);
    expect(places.length).toBeGreaterThan(1);
    expect(new Set(places).size).toBe(places.length);
    expect(places).toEqual(expect.arrayContaining([posts(whole)[0], posts(whole).at(-1)]));
  }
});
