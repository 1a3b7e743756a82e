/*
 * Checks how a pen's fence is divided: how many pieces each side gets, in which order they come,
 * and where the posts stand. The first test cuts the flat list of pieces back into the sides given
 * by `yardSegs`; the second takes the unbreakable fence as the reference for where a stretch ends.
 */
import { Group, Mesh, type Object3D, Vector3 } from 'three';
import { expect, test } from 'vitest';
import { buildAnimalHouse, yardFence, yardPieces, yardSegs } from './pens';

/** Returns the positions of the posts, which are the parts whose middle is 0.4 m above the ground. */
function postPositions(fence: Object3D): string[] {
  const places: string[] = [];
  fence.updateMatrixWorld(true);
  fence.traverse((part) => {
    if (!(part instanceof Mesh) || part.position.y !== 0.4) return;
    // A post of a breakable piece is placed relative to the middle of that piece, so only world
    // positions can be compared between the two kinds of fence.
    const position = part.getWorldPosition(new Vector3());
    places.push(`${position.x.toFixed(2)},${position.z.toFixed(2)}`);
  });
  return places;
}

// The counts are each side's length divided by 1.5 m, rounded up. For 6.5 × 5.5, the back gives
// 4.33 → 5, and each front part, 3.25 - 0.9 = 2.35 m long, gives 1.57 → 2.
test.each([
  [4.5, 4, [3, 3, 3, 1, 1]],
  [6.5, 5.5, [5, 4, 4, 2, 2]],
])(
  'the fence of a pen of %d × %d m has its pieces in a fixed order',
  (width, depth, pieceCounts) => {
    const { pens = [] } = buildAnimalHouse('galinheiro', width, depth, true);
    const segments = yardSegs(width, depth);
    let firstPiece = 0;
    for (const [segmentIndex, count] of pieceCounts.entries()) {
      const pieces = pens.slice(firstPiece, firstPiece + count);
      firstPiece += count;
      const [startX, startZ, endX, endZ] = segments[segmentIndex] as (typeof segments)[0];
      expect([pieces[0]?.x0, pieces[0]?.z0]).toEqual([startX, startZ]);
      const last = pieces.at(-1);
      expect(last?.x1).toBeCloseTo(endX, 9);
      expect(last?.z1).toBeCloseTo(endZ, 9);
      // outward: away from the middle
      for (const piece of pieces)
        expect(
          piece.outwardX * (piece.x0 + piece.x1) + piece.outwardZ * (piece.z0 + piece.z1),
        ).toBeGreaterThan(0);
    }
    expect(pens).toHaveLength(firstPiece);
    expect(new Set(pens.map((p) => p.mat)).size).toBe(firstPiece);
  },
);

test('a breakable stretch of fence has posts at both ends, and no post twice', () => {
  for (const segment of yardSegs(6.5, 5.5)) {
    const whole = new Group();
    const broken = new Group();
    yardFence(whole, [segment]);
    yardPieces(broken, [segment]);
    const places = postPositions(broken);
    expect(places.length).toBeGreaterThan(1);
    // Fails if two neighbouring pieces both build the post between them.
    expect(new Set(places).size).toBe(places.length);
    expect(places).toEqual(
      expect.arrayContaining([postPositions(whole)[0], postPositions(whole).at(-1)]),
    );
  }
});
