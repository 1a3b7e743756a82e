import {
  BufferAttribute,
  type BufferGeometry,
  CircleGeometry,
  ConeGeometry,
  CylinderGeometry,
  DodecahedronGeometry,
  IcosahedronGeometry,
  Vector3,
} from 'three';
import { mergeGeometries } from 'three/addons/utils/BufferGeometryUtils.js';
import { clamp } from '../core/maths';
import { mulberry32 } from '../core/random';
import { sharedGeometry } from '../core/shapes';

// Geometries of trees and rocks. Their vertex colours contain light and shade: dark where little light from the sky
// gets, bright at the tips. The colour of each instance is multiplied with them.

const vertex = new Vector3();

/** Moves every vertex. Vertices at the same position must move alike, or the surface tears. */
function moveVertices(shape: BufferGeometry, move: (at: Vector3) => void): BufferGeometry {
  const { position } = shape.attributes;
  for (let i = 0; position && i < position.count; i++) {
    vertex.fromBufferAttribute(position as BufferAttribute, i);
    move(vertex);
    position.setXYZ(i, vertex.x, vertex.y, vertex.z);
  }
  shape.computeVertexNormals();
  return shape;
}

type Light = (at: Vector3, n: number) => number | readonly number[];

/**
 * Paints the brightness of each face into the vertex colours. `light` gets the middle of the face, or with `corners`
 * each of its corners, and the number of the face.
 */
function paintFaces(shape: BufferGeometry, light: Light, corners = false): BufferGeometry {
  const flat = shape.index ? shape.toNonIndexed() : shape;
  const position = flat.attributes.position as BufferAttribute;
  const colors = new Float32Array(3 * position.count);
  const middle = new Vector3();
  for (let i = 0; i < position.count; i += 3) {
    middle.set(0, 0, 0);
    for (const k of [0, 1, 2]) middle.add(vertex.fromBufferAttribute(position, i + k));
    middle.divideScalar(3);
    for (const k of [0, 1, 2]) {
      const c = light(corners ? vertex.fromBufferAttribute(position, i + k) : middle, i / 3);
      const [r = 1, g = r, b = r] = typeof c === 'number' ? [c] : c;
      colors.set([r, g, b], 3 * (i + k));
    }
  }
  flat.setAttribute('color', new BufferAttribute(colors, 3));
  return flat;
}

/** A pseudo-random number from 0 to 1, always the same for the same position. */
const randomAt = (at: Vector3, seed: number) => {
  const s = Math.sin(12.9 * at.x + 78.2 * at.y + 37.7 * at.z + seed) * 43758.5;
  return s - Math.floor(s);
};

/** Returns a function that gives each face a random brightness around 1. `by` is the range. */
const faceBrightness = (seed: number, by: number) => {
  const rnd = mulberry32(seed);
  const draws = Array.from({ length: 400 }, rnd);
  return (n: number) => 1 - by / 2 + by * (draws[n % 400] ?? 0.5);
};

/** Crown of a broadleaf tree: a ball of leaves with radius 1 around the origin. */
export const crownShape = () =>
  sharedGeometry('crown', () => {
    const ball = moveVertices(new IcosahedronGeometry(1, 1), (at) => {
      at.multiplyScalar(0.92 + 0.17 * randomAt(at, 1));
      if (at.y < -0.45) at.y = -0.45 + 0.4 * (at.y + 0.45); // flat underside
    });
    const speckle = faceBrightness(5, 0.14);
    return paintFaces(ball, ({ y }, n) => speckle(n) * (0.62 + 0.5 * clamp((y + 0.7) / 1.5, 0, 1)));
  });

/** One tier of a pine, with hanging tips. Its height is 1, its foot at the origin. */
export const tierShape = () =>
  sharedGeometry('tier', () => {
    const cone = moveVertices(new ConeGeometry(1, 1, 10, 2).translate(0, 0.5, 0), (at) => {
      if (at.y > 0.7) return;
      if (at.y > 0.3) {
        at.set(at.x * 1.1, 0.42, at.z * 1.1);
        return;
      }
      const out = Math.hypot(at.x, at.z);
      if (out < 0.5) {
        at.y = 0.16; // hollow underside
        return;
      }
      const i = Math.round((Math.atan2(at.x, at.z) / (2 * Math.PI)) * 10);
      const tip = i % 2 ? 1.06 : 0.86;
      at.set(at.x * tip, i % 2 ? -0.1 : 0.05, at.z * tip);
    });
    const speckle = faceBrightness(9, 0.12);
    // the tier above casts its shade on everything but the rim and, at the top of the tree, the tip
    const light: Light = ({ x, y, z }, n) => {
      const k = speckle(n);
      if (y > 0.7) return [1.36 * k, 1.26 * k, 0.95 * k];
      if (y > 0.2) return 0.72 * k;
      // young needles are yellowish
      return Math.hypot(x, z) < 0.5 ? 0.5 * k : [1.75 * k, 1.48 * k, k];
    };
    return paintFaces(cone, light, true);
  });

/** Trunk of a tree, slightly thicker at its foot. Its height is 1. */
export const trunkShape = () =>
  sharedGeometry('trunk', () => {
    const speckle = faceBrightness(3, 0.2);
    const trunk = new CylinderGeometry(0.2, 0.3, 1, 7, 2, true).translate(0, 0.5, 0);
    return paintFaces(
      moveVertices(trunk, (at) => {
        if (at.y < 0.2) at.multiplyScalar(1 + 0.25 * randomAt(at, 2));
        else if (at.y < 0.8) at.setX(at.x * 0.9).setZ(at.z * 0.9);
      }),
      ({ y }, n) => speckle(n) * (0.78 + 0.35 * y),
    );
  });

/** Stump of a tree: bark around the pale cut with its rings. Its height is 1. */
export const stumpShape = () =>
  sharedGeometry('stump', () => {
    const speckle = faceBrightness(4, 0.16);
    const bark = moveVertices(
      new CylinderGeometry(0.27, 0.33, 1, 9, 1, true).translate(0, 0.5, 0),
      (at) => {
        if (at.y < 0.5)
          at.setX(at.x * (1 + 0.35 * randomAt(at, 6))).setZ(at.z * (1 + 0.35 * randomAt(at, 6)));
      },
    );
    const dark = paintFaces(bark, (_, n) => [
      0.72 * speckle(n),
      0.62 * speckle(n),
      0.55 * speckle(n),
    ]);
    const rings = [0.275, 0.21, 0.15, 0.08].map((r, i) =>
      paintFaces(
        new CircleGeometry(r, 9).rotateX(-Math.PI / 2).translate(0, 1 + 0.004 * i, 0),
        () => (i % 2 ? [1.12, 1, 0.84] : [1.45, 1.42, 1.3]),
      ),
    );
    return mergeGeometries([dark, ...rings]) as BufferGeometry;
  });

/** A crag with ledges of pale and dark rock. Its height is 1, the radius at its foot about 1. */
export const cragShape = () =>
  sharedGeometry('crag', () => {
    const speckle = faceBrightness(11, 0.16);
    const crag = moveVertices(new CylinderGeometry(0.62, 1, 1, 8, 4).translate(0, 0.5, 0), (at) => {
      const out = 0.84 + 0.34 * randomAt(at, 11);
      const up = at.y > 0.9 ? -0.16 * randomAt(at, 5) : 0.1 * (randomAt(at, 3) - 0.5) * at.y;
      at.set(at.x * out, at.y + up, at.z * out);
    });
    return paintFaces(crag, ({ y }, n) => {
      const ledge = Math.sin(17 * y) > 0.2 ? 1.07 : 0.94;
      const light = speckle(n) * ledge * (0.7 + 0.38 * clamp(y, 0, 1));
      return y < 0.1 ? [0.82 * light, 0.94 * light, 0.7 * light] : light;
    });
  });

/** A boulder with radius 1 around the origin, greenish at its foot. */
export const rockShape = () =>
  sharedGeometry('rock', () => {
    const stone = moveVertices(new DodecahedronGeometry(1, 0), (at) => {
      at.multiplyScalar(0.86 + 0.26 * randomAt(at, 8));
      if (at.y > 0.62) at.y = 0.62 + 0.45 * (at.y - 0.62); // worn flat
    });
    const speckle = faceBrightness(7, 0.12);
    return paintFaces(stone, ({ y }, n) => {
      const light = speckle(n) * (0.7 + 0.42 * clamp((y + 0.6) / 1.4, 0, 1));
      return y < -0.2 ? [0.8 * light, 0.92 * light, 0.62 * light] : light;
    });
  });
