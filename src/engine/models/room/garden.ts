import {
  AdditiveBlending,
  BufferAttribute,
  BufferGeometry,
  Color,
  Matrix4,
  Mesh,
  MeshBasicMaterial,
  PlaneGeometry,
  Vector3,
} from 'three';
import { mergeGeometries } from 'three/addons/utils/BufferGeometryUtils.js';
import { clamp, lerp, smoothstep } from '../../core/maths';
import { mulberry32, noise2, pick } from '../../core/random';
import { ball, gCone, gCyl } from '../../core/shapes';
import { foliageGeometry, rockGeometry, trunkGeometry } from '../../world/wild-shapes';

// The garden around the room of the farm house. It is in view because the room is open at the front, like a doll's
// house. Sunlight is baked into the garden's vertex colours, so that drawing it needs no lights. The colour of the
// garden's material tints all of it, to follow the time of day.

/** Height of the lawn in metres; the room's floor is at 0. */
const LAWN_Y = -0.34;

/** Distance in metres from the room's middle to the lawn's edge, which the camera never sees. */
const LAWN_REACH = 64;

/** Colours of the garden in one season. */
interface SeasonColours {
  lawn: readonly [lush: number, pale: number];
  /** colour into which the distant lawn fades */
  distantLawn: number;
  leaves: readonly number[];
  blossoms: readonly number[];
}

const SEASONS: readonly SeasonColours[] = [
  {
    lawn: [0x6f9f4c, 0x93b863],
    distantLawn: 0xb9cf92,
    leaves: [0x7fb457, 0x6ba04c, 0x94c267],
    blossoms: [0xffffff, 0xf6a9c4, 0xf7d45c],
  },
  {
    lawn: [0x78a046, 0xa5ba5c],
    distantLawn: 0xc9cf8b,
    leaves: [0x73a848, 0x5f9440, 0x86b551],
    blossoms: [0xffffff, 0xf08a5c, 0xf7d45c],
  },
  {
    lawn: [0x93954a, 0xb9a75a],
    distantLawn: 0xd6bf86,
    leaves: [0xd98a3c, 0xc46a38, 0xe3ae4a],
    blossoms: [0xe8c25a, 0xc97a5c],
  },
  {
    lawn: [0xb4c6c4, 0xdbe5e4],
    distantLawn: 0xe6ecec,
    leaves: [0xc3d4cf, 0xaec4bf, 0xd6e2de],
    blossoms: [0xf3f7fa],
  },
];

const colour = new Color();
/** Temporary vector for normals and scales, reused so that each calculation needs no new one. */
const scratchVector = new Vector3();
/** Direction from which the baked light comes. */
const SUN_DIRECTION = new Vector3(-0.4, 0.8, 0.45).normalize();

const geometryMiddle = new Vector3();
const corner = new Vector3();

/**
 * Returns a copy of a geometry, transformed by a matrix, with its colour and light baked into its vertex colours.
 * `isRound` hides its facets.
 */
function bakeLight(
  geometry: BufferGeometry,
  color: number,
  transform: Matrix4,
  isRound: boolean,
): BufferGeometry {
  const copy = geometry.index ? geometry.toNonIndexed() : geometry.clone();
  copy.applyMatrix4(transform);
  copy.computeVertexNormals();
  const normals = copy.getAttribute('normal');
  const points = copy.getAttribute('position');
  geometryMiddle.setFromMatrixPosition(transform);
  const vertexColours = copy.getAttribute('color');
  const colors = new Float32Array(3 * normals.count);
  for (let i = 0; i < normals.count; i++) {
    scratchVector.fromBufferAttribute(normals, i);
    if (isRound) {
      const outward = corner.fromBufferAttribute(points, i).sub(geometryMiddle).normalize();
      scratchVector.lerp(outward, 0.75).normalize();
    }
    const light = 0.76 + 0.36 * scratchVector.dot(SUN_DIRECTION);
    colour.setHex(color).multiplyScalar(light * (vertexColours ? vertexColours.getX(i) : 1));
    colour.toArray(colors, 3 * i);
  }
  const plainGeometry = new BufferGeometry();
  plainGeometry.setAttribute('position', points);
  plainGeometry.setAttribute('color', new BufferAttribute(colors, 3));
  return plainGeometry;
}

const placementMatrix = (
  x: number,
  y: number,
  z: number,
  width: number,
  height = width,
  depth = width,
  angle = 0,
) =>
  new Matrix4()
    .makeRotationY(angle)
    .scale(scratchVector.set(width, height, depth))
    .setPosition(x, y, z);

/** Returns the distance in metres from a point to the house's walls; 0 inside. */
const distanceToHouse = (x: number, z: number, halfWidth: number, halfDepth: number) =>
  Math.hypot(
    Math.max(0, Math.abs(x) - halfWidth - 0.2),
    Math.max(0, Math.abs(z - 0.2) - halfDepth - 0.4),
  );

/** Returns the lawn, which is darker at the foot of the house and fades in the distance. */
function lawnGeometry(
  { lawn: [lush, pale], distantLawn }: SeasonColours,
  halfWidth: number,
  halfDepth: number,
): BufferGeometry {
  const geometry = new PlaneGeometry(2, 2, 56, 56).rotateX(-Math.PI / 2);
  const position = geometry.getAttribute('position');
  const colors = new Float32Array(3 * position.count);
  const dark = new Color(lush);
  const bright = new Color(pale);
  const distantColour = new Color(distantLawn);
  // vertices are closer together near the house
  const lawnCoordinate = (v: number) => LAWN_REACH * (0.28 * v + 0.72 * v ** 3);
  for (let i = 0; i < position.count; i++) {
    const x = lawnCoordinate(position.getX(i));
    const z = lawnCoordinate(position.getZ(i));
    position.setXYZ(i, x, LAWN_Y, z);
    const patchiness = 0.65 * noise2(0.16 * x + 9, 0.16 * z) + 0.35 * noise2(0.5 * x, 0.5 * z + 4);
    colour.copy(dark).lerp(bright, smoothstep(clamp(1.6 * patchiness - 0.3, 0, 1)));
    colour.multiplyScalar(
      lerp(0.62, 1, smoothstep(clamp(distanceToHouse(x, z, halfWidth, halfDepth) / 2.2, 0, 1))),
    );
    colour.lerp(distantColour, smoothstep(clamp((Math.hypot(x, z) - 13) / 26, 0, 1)));
    colour.toArray(colors, 3 * i);
  }
  geometry.setAttribute('color', new BufferAttribute(colors, 3));
  const plainGeometry = geometry.toNonIndexed();
  plainGeometry.deleteAttribute('normal');
  plainGeometry.deleteAttribute('uv');
  return plainGeometry;
}

/** Returns lawn, stepping stones, bushes and trees around a room of this size. */
function gardenGeometry(
  season: SeasonColours,
  halfWidth: number,
  halfDepth: number,
): BufferGeometry {
  const random = mulberry32(11);
  const parts = [lawnGeometry(season, halfWidth, halfDepth)];
  const addGeometry = (geometry: BufferGeometry, color: number, transform: Matrix4) =>
    parts.push(bakeLight(geometry, color, transform, geometry === foliageGeometry()));
  const pickFrom = (list: readonly number[]) => pick(list, random);
  const { leaves, blossoms } = season;

  const addBush = (x: number, z: number, size: number) => {
    const leafColour = pickFrom(leaves);
    addGeometry(
      foliageGeometry(),
      leafColour,
      placementMatrix(x, LAWN_Y + 0.36 * size, z, size, 0.82 * size, size, 6 * random()),
    );
    for (let i = 0; i < 7; i++) {
      const angle = 6.28 * random();
      const distance = size * (0.35 + 0.45 * random());
      const flowerY = LAWN_Y + size * (1.12 - 0.75 * (distance / size) ** 2);
      addGeometry(
        ball(0.07, 5, 3),
        pickFrom(blossoms),
        placementMatrix(x + distance * Math.cos(angle), flowerY, z + distance * Math.sin(angle), 1),
      );
    }
  };
  const addTree = (x: number, z: number, size: number) => {
    const leafColour = pickFrom(leaves);
    const addCrown = (dx: number, y: number, radius: number) =>
      addGeometry(
        foliageGeometry(),
        leafColour,
        placementMatrix(x + dx * size, LAWN_Y + y * size, z, radius * size, 0.88 * radius * size),
      );
    addGeometry(trunkGeometry(), 0x8a6040, placementMatrix(x, LAWN_Y, z, size, 1.8 * size, size));
    addCrown(0, 2.6, 1.4);
    addCrown(0.85, 2.15, 0.95);
  };

  // flowers in front of the low wall, on both sides of the steps
  for (const side of [-1, 1]) {
    for (let x = 2.1; x < halfWidth; x += 0.52) {
      const z = halfDepth + 1.02 + 0.1 * random();
      const size = 0.3 + 0.08 * random();
      addGeometry(
        foliageGeometry(),
        pickFrom(leaves),
        placementMatrix(side * x, LAWN_Y + 0.1, z, size, 0.8 * size),
      );
      for (let i = 0; i < 4; i++) {
        const dx = 0.44 * (random() - 0.5);
        const dz = 0.34 * (random() - 0.3);
        const flowerY = LAWN_Y + 0.36 - 0.5 * (dx * dx + dz * dz);
        addGeometry(
          ball(0.05, 5, 3),
          pickFrom(blossoms),
          placementMatrix(side * x + dx, flowerY, z + dz, 1),
        );
      }
    }
    addBush(side * (halfWidth + 1.15), halfDepth + 1.1, 0.62);
  }

  for (let i = 0; i < 9; i++) {
    const z = halfDepth + 2.5 + 0.95 * i;
    const x = 0.24 * Math.sin(1.9 * i) + 0.012 * i * i;
    const size = 0.5 + 0.12 * random();
    addGeometry(
      gCyl(1, 1.06, 0.08, 9),
      0xc9bda6,
      placementMatrix(x, LAWN_Y + 0.03, z, size * 1.25, 1, size * 0.8, i),
    );
  }

  // trees rise behind the back wall; at the sides they stand where the walls don't hide them
  const backZ = -halfDepth - 3.4;
  for (const [x, z, size] of [
    [-halfWidth - 1.2, backZ, 1.25],
    [-halfWidth * 0.35, backZ - 2.6, 1.2],
    [halfWidth * 0.5, backZ - 1.2, 1.35],
    [halfWidth + 2.6, backZ - 0.4, 1.15],
    [-halfWidth - 6, -halfDepth + 1.5, 1.1],
    [halfWidth + 6.6, -halfDepth + 3.4, 1.2],
    [-halfWidth - 8.4, halfDepth + 1.5, 1.3],
    [halfWidth + 9, halfDepth + 4, 1.1],
  ] as const) {
    addTree(x, z, size);
  }
  for (const [x, z, size] of [
    [-halfWidth - 4.4, -halfDepth * 0.2, 0.8],
    [-halfWidth - 5.3, -halfDepth * 0.2 + 0.8, 0.6],
    [halfWidth + 4.6, halfDepth * 0.35, 0.75],
    [halfWidth + 4.2, halfDepth + 3.4, 0.55],
    [-halfWidth - 3.2, halfDepth + 3.6, 0.6],
  ] as const) {
    addBush(x, z, size);
  }
  addGeometry(
    rockGeometry(),
    0xb7ada0,
    placementMatrix(-halfWidth - 2.2, LAWN_Y + 0.1, halfDepth + 4.3, 0.5, 0.42),
  );
  addGeometry(
    rockGeometry(),
    0xb7ada0,
    placementMatrix(halfWidth + 5.6, LAWN_Y + 0.1, halfDepth * 0.35 + 1.1, 0.42, 0.4),
  );

  // blades of grass, and daisies
  for (let i = 0; i < 260; i++) {
    const x = (random() - 0.5) * 2 * (halfWidth + 11);
    const z = (random() - 0.5) * 2 * (halfDepth + 9) + 1;
    if (distanceToHouse(x, z, halfWidth + 0.3, halfDepth + 0.8) === 0 || (Math.abs(x) < 1 && z > 0))
      continue;
    if (i % 3 === 0) {
      addGeometry(
        ball(0.055, 5, 3),
        pickFrom(blossoms),
        placementMatrix(x, LAWN_Y + 0.06, z, 1.2, 0.8),
      );
      continue;
    }
    for (const lean of [-0.07, 0, 0.07]) {
      const height = 0.24 + 0.1 * random();
      addGeometry(
        gCone(0.03, 1, 3),
        season.distantLawn,
        placementMatrix(x + lean, LAWN_Y + height / 2, z, 1, height),
      );
    }
  }
  return mergeGeometries(parts) as BufferGeometry;
}

/**
 * Builds the garden around a room of the given size in a season, from 0 (spring) to 3 (winter). To tint the whole
 * garden, set the colour of its material.
 */
export const buildGarden = (
  [halfWidth, halfDepth]: readonly [halfWidth: number, halfDepth: number],
  season: number,
) =>
  new Mesh(
    gardenGeometry(SEASONS[season] ?? (SEASONS[0] as SeasonColours), halfWidth, halfDepth),
    new MeshBasicMaterial({ vertexColors: true }),
  );

/** Builds the lamplight that falls from the room onto the lawn; it fades out within a few metres of the walls. */
export function buildLawnLight([halfWidth, halfDepth]: readonly [
  halfWidth: number,
  halfDepth: number,
]) {
  const spillWidth = 5.5;
  const geometry = new PlaneGeometry(
    2 * (halfWidth + spillWidth),
    2 * (halfDepth + spillWidth),
    28,
    28,
  )
    .rotateX(-Math.PI / 2)
    .translate(0, LAWN_Y + 0.02, 0.2);
  const position = geometry.getAttribute('position');
  const colors = new Float32Array(3 * position.count);
  for (let i = 0; i < position.count; i++) {
    const distance =
      distanceToHouse(position.getX(i), position.getZ(i), halfWidth, halfDepth) / spillWidth;
    colour.setHex(0xa86228).multiplyScalar(clamp(1 - distance, 0, 1) ** 2);
    colour.toArray(colors, 3 * i);
  }
  geometry.setAttribute('color', new BufferAttribute(colors, 3));
  return new Mesh(
    geometry,
    new MeshBasicMaterial({
      vertexColors: true,
      transparent: true,
      blending: AdditiveBlending,
      depthWrite: false,
    }),
  );
}
