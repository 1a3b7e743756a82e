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

// Geometries of trees and rocks. Their vertex colours contain light and shade: they are dark in places that get little
// light from the sky, and bright at the tips. The renderer multiplies them with the colour of each instance.

const currentVertex = new Vector3();

/** Moves every vertex. `move` must treat vertices at the same position alike, or gaps appear in the surface. */
function displaceVertices(
  geometry: BufferGeometry,
  move: (vertex: Vector3) => void,
): BufferGeometry {
  const { position } = geometry.attributes;
  for (let i = 0; position && i < position.count; i++) {
    currentVertex.fromBufferAttribute(position as BufferAttribute, i);
    move(currentVertex);
    position.setXYZ(i, currentVertex.x, currentVertex.y, currentVertex.z);
  }
  geometry.computeVertexNormals();
  return geometry;
}

type FaceBrightnessFunction = (vertex: Vector3, faceIndex: number) => number | readonly number[];

/**
 * Sets the vertex colours from the brightness of each face. `brightnessOf` gets the middle of the face, or with
 * `isPerCorner` each of its corners, and the index of the face. It returns one number, or one each for red, green and
 * blue.
 */
function paintFaces(
  geometry: BufferGeometry,
  brightnessOf: FaceBrightnessFunction,
  isPerCorner = false,
): BufferGeometry {
  const unindexedGeometry = geometry.index ? geometry.toNonIndexed() : geometry;
  const position = unindexedGeometry.attributes.position as BufferAttribute;
  const colors = new Float32Array(3 * position.count);
  const middle = new Vector3();
  for (let i = 0; i < position.count; i += 3) {
    middle.set(0, 0, 0);
    for (const corner of [0, 1, 2])
      middle.add(currentVertex.fromBufferAttribute(position, i + corner));
    middle.divideScalar(3);
    for (const corner of [0, 1, 2]) {
      const color = brightnessOf(
        isPerCorner ? currentVertex.fromBufferAttribute(position, i + corner) : middle,
        i / 3,
      );
      const [red = 1, green = red, blue = red] = typeof color === 'number' ? [color] : color;
      colors.set([red, green, blue], 3 * (i + corner));
    }
  }
  unindexedGeometry.setAttribute('color', new BufferAttribute(colors, 3));
  return unindexedGeometry;
}

/** A pseudo-random number from 0 to 1, always the same for the same position. */
const randomAt = (vertex: Vector3, seed: number) => {
  const scrambled = Math.sin(12.9 * vertex.x + 78.2 * vertex.y + 37.7 * vertex.z + seed) * 43758.5;
  return scrambled - Math.floor(scrambled);
};

/**
 * Returns a function that gives each face a random brightness around 1. `range` is the difference between the darkest
 * and the brightest.
 */
const makeRandomBrightness = (seed: number, range: number) => {
  const random = mulberry32(seed);
  const randomNumbers = Array.from({ length: 400 }, random);
  return (faceIndex: number) => 1 - range / 2 + range * (randomNumbers[faceIndex % 400] ?? 0.5);
};

/** Crown of a broadleaf tree: a ball of leaves with radius 1 around the origin. */
export const foliageGeometry = () =>
  sharedGeometry('crown', () => {
    const ball = displaceVertices(new IcosahedronGeometry(1, 1), (vertex) => {
      vertex.multiplyScalar(0.92 + 0.17 * randomAt(vertex, 1));
      if (vertex.y < -0.45) vertex.y = -0.45 + 0.4 * (vertex.y + 0.45); // flat underside
    });
    const randomBrightness = makeRandomBrightness(5, 0.14);
    return paintFaces(
      ball,
      ({ y }, faceIndex) =>
        randomBrightness(faceIndex) * (0.62 + 0.5 * clamp((y + 0.7) / 1.5, 0, 1)),
    );
  });

/** One tier of a pine, with hanging tips. Its height is 1, its foot at the origin. */
export const pineTierGeometry = () =>
  sharedGeometry('tier', () => {
    const cone = displaceVertices(new ConeGeometry(1, 1, 10, 2).translate(0, 0.5, 0), (vertex) => {
      if (vertex.y > 0.7) return;
      if (vertex.y > 0.3) {
        vertex.set(vertex.x * 1.1, 0.42, vertex.z * 1.1);
        return;
      }
      const distance = Math.hypot(vertex.x, vertex.z);
      if (distance < 0.5) {
        vertex.y = 0.16; // hollow underside
        return;
      }
      const tipIndex = Math.round((Math.atan2(vertex.x, vertex.z) / (2 * Math.PI)) * 10);
      const tipScale = tipIndex % 2 ? 1.06 : 0.86;
      vertex.set(vertex.x * tipScale, tipIndex % 2 ? -0.1 : 0.05, vertex.z * tipScale);
    });
    const randomBrightness = makeRandomBrightness(9, 0.12);
    // the tier above shades everything but the rim; the top tier's tip is bright
    const brightnessOf: FaceBrightnessFunction = ({ x, y, z }, faceIndex) => {
      const brightness = randomBrightness(faceIndex);
      if (y > 0.7) return [1.36 * brightness, 1.26 * brightness, 0.95 * brightness];
      if (y > 0.2) return 0.72 * brightness;
      // dark in the middle; yellowish at the rim, where the needles are young
      return Math.hypot(x, z) < 0.5
        ? 0.5 * brightness
        : [1.75 * brightness, 1.48 * brightness, brightness];
    };
    return paintFaces(cone, brightnessOf, true);
  });

/** Trunk of a tree, slightly thicker at its foot. Its height is 1. */
export const trunkGeometry = () =>
  sharedGeometry('trunk', () => {
    const randomBrightness = makeRandomBrightness(3, 0.2);
    const trunk = new CylinderGeometry(0.2, 0.3, 1, 7, 2, true).translate(0, 0.5, 0);
    return paintFaces(
      displaceVertices(trunk, (vertex) => {
        if (vertex.y < 0.2) vertex.multiplyScalar(1 + 0.25 * randomAt(vertex, 2));
        else if (vertex.y < 0.8) vertex.setX(vertex.x * 0.9).setZ(vertex.z * 0.9);
      }),
      ({ y }, faceIndex) => randomBrightness(faceIndex) * (0.78 + 0.35 * y),
    );
  });

/** Stump of a tree: bark around the pale cut with its rings. Its height is 1. */
export const stumpGeometry = () =>
  sharedGeometry('stump', () => {
    const randomBrightness = makeRandomBrightness(4, 0.16);
    const bark = displaceVertices(
      new CylinderGeometry(0.27, 0.33, 1, 9, 1, true).translate(0, 0.5, 0),
      (vertex) => {
        if (vertex.y < 0.5)
          vertex
            .setX(vertex.x * (1 + 0.35 * randomAt(vertex, 6)))
            .setZ(vertex.z * (1 + 0.35 * randomAt(vertex, 6)));
      },
    );
    const paintedBark = paintFaces(bark, (_, faceIndex) => [
      0.72 * randomBrightness(faceIndex),
      0.62 * randomBrightness(faceIndex),
      0.55 * randomBrightness(faceIndex),
    ]);
    const rings = [0.275, 0.21, 0.15, 0.08].map((radius, i) =>
      paintFaces(
        new CircleGeometry(radius, 9).rotateX(-Math.PI / 2).translate(0, 1 + 0.004 * i, 0),
        () => (i % 2 ? [1.12, 1, 0.84] : [1.45, 1.42, 1.3]),
      ),
    );
    return mergeGeometries([paintedBark, ...rings]) as BufferGeometry;
  });

/** A crag with ledges of pale and dark rock. Its height is 1, the radius at its foot about 1. */
export const cragGeometry = () =>
  sharedGeometry('crag', () => {
    const randomBrightness = makeRandomBrightness(11, 0.16);
    const crag = displaceVertices(
      new CylinderGeometry(0.62, 1, 1, 8, 4).translate(0, 0.5, 0),
      (vertex) => {
        const widening = 0.84 + 0.34 * randomAt(vertex, 11);
        const heightChange =
          vertex.y > 0.9
            ? -0.16 * randomAt(vertex, 5)
            : 0.1 * (randomAt(vertex, 3) - 0.5) * vertex.y;
        vertex.set(vertex.x * widening, vertex.y + heightChange, vertex.z * widening);
      },
    );
    return paintFaces(crag, ({ y }, faceIndex) => {
      const ledge = Math.sin(17 * y) > 0.2 ? 1.07 : 0.94;
      const brightness = randomBrightness(faceIndex) * ledge * (0.7 + 0.38 * clamp(y, 0, 1));
      return y < 0.1 ? [0.82 * brightness, 0.94 * brightness, 0.7 * brightness] : brightness;
    });
  });

/** A boulder with radius 1 around the origin, greenish at its foot. */
export const rockGeometry = () =>
  sharedGeometry('rock', () => {
    const stone = displaceVertices(new DodecahedronGeometry(1, 0), (vertex) => {
      vertex.multiplyScalar(0.86 + 0.26 * randomAt(vertex, 8));
      if (vertex.y > 0.62) vertex.y = 0.62 + 0.45 * (vertex.y - 0.62); // flattens the top, as if worn
    });
    const randomBrightness = makeRandomBrightness(7, 0.12);
    return paintFaces(stone, ({ y }, faceIndex) => {
      const brightness = randomBrightness(faceIndex) * (0.7 + 0.42 * clamp((y + 0.6) / 1.4, 0, 1));
      return y < -0.2 ? [0.8 * brightness, 0.92 * brightness, 0.62 * brightness] : brightness;
    });
  });
