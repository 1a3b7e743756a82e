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
import { crownShape, rockShape, trunkShape } from '../../world/wild-shapes';

// The garden around the room of the farm house, whose front is open like that of a doll's house. Light is baked into
// its vertex colours, which costs next to nothing; the material's colour tints the whole garden by the time of day.

/** Height of the lawn in metres; the room's floor is at 0. */
export const LAWN_Y = -0.34;

/** Distance in metres from the room's middle to the lawn's edge, which the camera never sees. */
const LAWN_REACH = 64;

interface Season {
  lawn: readonly [lush: number, pale: number];
  /** colour into which the distant lawn fades */
  far: number;
  leaves: readonly number[];
  blossoms: readonly number[];
}

const SEASONS: readonly Season[] = [
  {
    lawn: [0x6f9f4c, 0x93b863],
    far: 0xb9cf92,
    leaves: [0x7fb457, 0x6ba04c, 0x94c267],
    blossoms: [0xffffff, 0xf6a9c4, 0xf7d45c],
  },
  {
    lawn: [0x78a046, 0xa5ba5c],
    far: 0xc9cf8b,
    leaves: [0x73a848, 0x5f9440, 0x86b551],
    blossoms: [0xffffff, 0xf08a5c, 0xf7d45c],
  },
  {
    lawn: [0x93954a, 0xb9a75a],
    far: 0xd6bf86,
    leaves: [0xd98a3c, 0xc46a38, 0xe3ae4a],
    blossoms: [0xe8c25a, 0xc97a5c],
  },
  {
    lawn: [0xb4c6c4, 0xdbe5e4],
    far: 0xe6ecec,
    leaves: [0xc3d4cf, 0xaec4bf, 0xd6e2de],
    blossoms: [0xf3f7fa],
  },
];

const colour = new Color();
const normal = new Vector3();
/** Direction from which the baked light comes. */
const SUN_DIRECTION = new Vector3(-0.4, 0.8, 0.45).normalize();

const middle = new Vector3();
const corner = new Vector3();

/**
 * Returns a copy of a shape, transformed by `place`, with its colour and light baked into its vertex colours; `isRound`
 * hides its facets.
 */
function bakeLight(
  shape: BufferGeometry,
  paint: number,
  place: Matrix4,
  isRound: boolean,
): BufferGeometry {
  const made = shape.index ? shape.toNonIndexed() : shape.clone();
  made.applyMatrix4(place);
  made.computeVertexNormals();
  const normals = made.getAttribute('normal');
  const points = made.getAttribute('position');
  middle.setFromMatrixPosition(place);
  const shades = made.getAttribute('color');
  const colors = new Float32Array(3 * normals.count);
  for (let i = 0; i < normals.count; i++) {
    normal.fromBufferAttribute(normals, i);
    if (isRound) {
      const out = corner.fromBufferAttribute(points, i).sub(middle).normalize();
      normal.lerp(out, 0.75).normalize();
    }
    const light = 0.76 + 0.36 * normal.dot(SUN_DIRECTION);
    colour.setHex(paint).multiplyScalar(light * (shades ? shades.getX(i) : 1));
    colour.toArray(colors, 3 * i);
  }
  const bare = new BufferGeometry();
  bare.setAttribute('position', points);
  bare.setAttribute('color', new BufferAttribute(colors, 3));
  return bare;
}

const placement = (x: number, y: number, z: number, w: number, h = w, d = w, turn = 0) =>
  new Matrix4()
    .makeRotationY(turn)
    .scale(normal.set(w, h, d))
    .setPosition(x, y, z);

/** Returns the distance in metres from a point to the house's walls; 0 inside. */
const distanceToHouse = (x: number, z: number, hw: number, hd: number) =>
  Math.hypot(Math.max(0, Math.abs(x) - hw - 0.2), Math.max(0, Math.abs(z - 0.2) - hd - 0.4));

/** Returns the lawn, which is darker at the foot of the house and fades in the distance. */
function lawnShape({ lawn: [lush, pale], far }: Season, hw: number, hd: number): BufferGeometry {
  const shape = new PlaneGeometry(2, 2, 56, 56).rotateX(-Math.PI / 2);
  const position = shape.getAttribute('position');
  const colors = new Float32Array(3 * position.count);
  const dark = new Color(lush);
  const bright = new Color(pale);
  const haze = new Color(far);
  // vertices are closer together near the house
  const spread = (v: number) => LAWN_REACH * (0.28 * v + 0.72 * v ** 3);
  for (let i = 0; i < position.count; i++) {
    const x = spread(position.getX(i));
    const z = spread(position.getZ(i));
    position.setXYZ(i, x, LAWN_Y, z);
    const patch = 0.65 * noise2(0.16 * x + 9, 0.16 * z) + 0.35 * noise2(0.5 * x, 0.5 * z + 4);
    colour.copy(dark).lerp(bright, smoothstep(clamp(1.6 * patch - 0.3, 0, 1)));
    colour.multiplyScalar(
      lerp(0.62, 1, smoothstep(clamp(distanceToHouse(x, z, hw, hd) / 2.2, 0, 1))),
    );
    colour.lerp(haze, smoothstep(clamp((Math.hypot(x, z) - 13) / 26, 0, 1)));
    colour.toArray(colors, 3 * i);
  }
  shape.setAttribute('color', new BufferAttribute(colors, 3));
  const bare = shape.toNonIndexed();
  bare.deleteAttribute('normal');
  bare.deleteAttribute('uv');
  return bare;
}

/** Returns lawn, stepping stones, bushes and trees around a room that extends hw and hd metres from its middle. */
function gardenShape(season: Season, hw: number, hd: number): BufferGeometry {
  const rnd = mulberry32(11);
  const parts = [lawnShape(season, hw, hd)];
  const put = (shape: BufferGeometry, paint: number, place: Matrix4) =>
    parts.push(bakeLight(shape, paint, place, shape === crownShape()));
  const any = (list: readonly number[]) => pick(list, rnd);
  const { leaves, blossoms } = season;

  const bush = (x: number, z: number, size: number) => {
    const green = any(leaves);
    put(
      crownShape(),
      green,
      placement(x, LAWN_Y + 0.36 * size, z, size, 0.82 * size, size, 6 * rnd()),
    );
    for (let n = 0; n < 7; n++) {
      const angle = 6.28 * rnd();
      const out = size * (0.35 + 0.45 * rnd());
      const up = LAWN_Y + size * (1.12 - 0.75 * (out / size) ** 2);
      put(
        ball(0.07, 5, 3),
        any(blossoms),
        placement(x + out * Math.cos(angle), up, z + out * Math.sin(angle), 1),
      );
    }
  };
  const tree = (x: number, z: number, size: number) => {
    const green = any(leaves);
    const crown = (dx: number, y: number, r: number) =>
      put(
        crownShape(),
        green,
        placement(x + dx * size, LAWN_Y + y * size, z, r * size, 0.88 * r * size),
      );
    put(trunkShape(), 0x8a6040, placement(x, LAWN_Y, z, size, 1.8 * size, size));
    crown(0, 2.6, 1.4);
    crown(0.85, 2.15, 0.95);
  };

  // flowers in front of the low wall, on both sides of the steps
  for (const side of [-1, 1]) {
    for (let x = 2.1; x < hw; x += 0.52) {
      const z = hd + 1.02 + 0.1 * rnd();
      const size = 0.3 + 0.08 * rnd();
      put(crownShape(), any(leaves), placement(side * x, LAWN_Y + 0.1, z, size, 0.8 * size));
      for (let n = 0; n < 4; n++) {
        const dx = 0.44 * (rnd() - 0.5);
        const dz = 0.34 * (rnd() - 0.3);
        const up = LAWN_Y + 0.36 - 0.5 * (dx * dx + dz * dz);
        put(ball(0.05, 5, 3), any(blossoms), placement(side * x + dx, up, z + dz, 1));
      }
    }
    bush(side * (hw + 1.15), hd + 1.1, 0.62);
  }

  for (let n = 0; n < 9; n++) {
    const z = hd + 2.5 + 0.95 * n;
    const x = 0.24 * Math.sin(1.9 * n) + 0.012 * n * n;
    const size = 0.5 + 0.12 * rnd();
    put(
      gCyl(1, 1.06, 0.08, 9),
      0xc9bda6,
      placement(x, LAWN_Y + 0.03, z, size * 1.25, 1, size * 0.8, n),
    );
  }

  // trees rise behind the back wall; at the sides they stand where the walls don't hide them
  const back = -hd - 3.4;
  for (const [x, z, size] of [
    [-hw - 1.2, back, 1.25],
    [-hw * 0.35, back - 2.6, 1.2],
    [hw * 0.5, back - 1.2, 1.35],
    [hw + 2.6, back - 0.4, 1.15],
    [-hw - 6, -hd + 1.5, 1.1],
    [hw + 6.6, -hd + 3.4, 1.2],
    [-hw - 8.4, hd + 1.5, 1.3],
    [hw + 9, hd + 4, 1.1],
  ] as const) {
    tree(x, z, size);
  }
  for (const [x, z, size] of [
    [-hw - 4.4, -hd * 0.2, 0.8],
    [-hw - 5.3, -hd * 0.2 + 0.8, 0.6],
    [hw + 4.6, hd * 0.35, 0.75],
    [hw + 4.2, hd + 3.4, 0.55],
    [-hw - 3.2, hd + 3.6, 0.6],
  ] as const) {
    bush(x, z, size);
  }
  put(rockShape(), 0xb7ada0, placement(-hw - 2.2, LAWN_Y + 0.1, hd + 4.3, 0.5, 0.42));
  put(rockShape(), 0xb7ada0, placement(hw + 5.6, LAWN_Y + 0.1, hd * 0.35 + 1.1, 0.42, 0.4));

  // blades of grass, and daisies
  for (let n = 0; n < 260; n++) {
    const x = (rnd() - 0.5) * 2 * (hw + 11);
    const z = (rnd() - 0.5) * 2 * (hd + 9) + 1;
    if (distanceToHouse(x, z, hw + 0.3, hd + 0.8) === 0 || (Math.abs(x) < 1 && z > 0)) continue;
    if (n % 3 === 0) {
      put(ball(0.055, 5, 3), any(blossoms), placement(x, LAWN_Y + 0.06, z, 1.2, 0.8));
      continue;
    }
    for (const lean of [-0.07, 0, 0.07]) {
      const height = 0.24 + 0.1 * rnd();
      put(gCone(0.03, 1, 3), season.far, placement(x + lean, LAWN_Y + height / 2, z, 1, height));
    }
  }
  return mergeGeometries(parts) as BufferGeometry;
}

/**
 * Builds the garden around a room of the given size in a season, from 0 (spring) to 3 (winter). Its material's colour
 * tints it as a whole.
 */
export const buildGarden = ([hw, hd]: readonly [hw: number, hd: number], season: number) =>
  new Mesh(
    gardenShape(SEASONS[season] ?? (SEASONS[0] as Season), hw, hd),
    new MeshBasicMaterial({ vertexColors: true }),
  );

/** Builds the lamplight that falls from the room onto the lawn; it fades out within a few metres of the walls. */
export function buildLawnLight([hw, hd]: readonly [hw: number, hd: number]) {
  const spillWidth = 5.5;
  const shape = new PlaneGeometry(2 * (hw + spillWidth), 2 * (hd + spillWidth), 28, 28)
    .rotateX(-Math.PI / 2)
    .translate(0, LAWN_Y + 0.02, 0.2);
  const position = shape.getAttribute('position');
  const colors = new Float32Array(3 * position.count);
  for (let i = 0; i < position.count; i++) {
    const far = distanceToHouse(position.getX(i), position.getZ(i), hw, hd) / spillWidth;
    colour.setHex(0xa86228).multiplyScalar(clamp(1 - far, 0, 1) ** 2);
    colour.toArray(colors, 3 * i);
  }
  shape.setAttribute('color', new BufferAttribute(colors, 3));
  return new Mesh(
    shape,
    new MeshBasicMaterial({
      vertexColors: true,
      transparent: true,
      blending: AdditiveBlending,
      depthWrite: false,
    }),
  );
}
