import {
  type BufferAttribute,
  type BufferGeometry,
  Color,
  Float32BufferAttribute,
  PlaneGeometry,
} from 'three';
import { clamp, smoothstep } from '../../engine/core/maths';
import { distanceToPath } from '../../engine/core/points';
import { noise2 } from '../../engine/core/random';
import { distanceToPondCentre, POND } from './mushrooms';

/** Returns 0 if `x` is below `start` and 1 if it is above `end`, with a smooth transition between them. */
const smoothstepBetween = (start: number, end: number, x: number) =>
  smoothstep(clamp((x - start) / (end - start), 0, 1));

/** The old tree that glows: its position and size. */
export const OLD_TREE = { x: -9.5, z: -17, size: 1.9 };

/** The path from the arch to the chest. */
const PATH_POINTS = [
  [0, 12],
  [0, 6],
  [1.6, 0],
  [-1.8, -6.5],
  [0.6, -13],
  [0, -19],
] as const;

/** Returns the distance from a point to the path, in metres. */
export const distanceToForestPath = (x: number, z: number) => distanceToPath(x, z, PATH_POINTS);

/** Returns how far a point is outside the clearing, in metres; 0 inside it and on the path to the exit. */
export const distanceFromClearing = (x: number, z: number) =>
  Math.abs(x) < 1.6 && z > 0 && z < 12
    ? 0
    : Math.hypot(Math.max(0, Math.abs(x) - 14), Math.max(0, -24 - z, z - 8));

/** Beams of light that fall through the leaves: x, z, width in metres, and sideways tilt in radians. */
export const LIGHT_BEAMS = [
  [-6, -3, 3.4, 0.32],
  [3.5, -6, 2.6, 0.4],
  [9.5, -4, 3, 0.28],
  [-11.5, -8, 2.4, 0.36],
  [0.6, -19.5, 3.6, 0.3],
  [5.5, -20, 2.4, 0.38],
  [-3, 4, 2.6, 0.34],
  [8, 5, 2.8, 0.3],
] as const;

const MOSS_COLOUR = new Color(0x2c6a58);
const SUNLIT_COLOUR = new Color(0x5fae5c);
const PATH_COLOUR = new Color(0x8a8f66);
const MUD_COLOUR = new Color(0x2f5650);
const DARK_COLOUR = new Color(0x0c2a2c);
const BLUE_COLOUR = new Color(0x2f6fb8);
const scratchColour = new Color();

/** Returns how much daylight reaches the ground, 0 to 1. */
function sunlightAt(x: number, z: number): number {
  let sunlight = 0.42 * smoothstepBetween(0.45, 0.9, noise2(0.36 * x + 40, 0.36 * z));
  for (const [beamX, beamZ, width] of LIGHT_BEAMS) {
    sunlight = Math.max(
      sunlight,
      1 - smoothstepBetween(0.35 * width, 1.15 * width, Math.hypot(x - beamX, z - beamZ)),
    );
  }
  return Math.max(sunlight, 1 - smoothstepBetween(2, 5, Math.hypot(x, z - 10)));
}

/** Returns the colour of the ground: moss with patches of light, and darkness between the trees. */
function groundColourAt(x: number, z: number): Color {
  const grain = noise2(1.1 * x, 1.1 * z);
  const sunlight = sunlightAt(x, z);
  scratchColour
    .copy(MOSS_COLOUR)
    .lerp(
      SUNLIT_COLOUR,
      clamp(0.85 * sunlight + 0.35 * (noise2(0.3 * x + 9, 0.3 * z) - 0.4), 0, 1),
    );
  scratchColour.lerp(
    PATH_COLOUR,
    0.62 * (1 - smoothstepBetween(0.5, 1.5, distanceToForestPath(x, z) + 0.8 * (grain - 0.5))),
  );
  scratchColour.lerp(
    BLUE_COLOUR,
    0.5 * (1 - smoothstepBetween(1, 6.5, Math.hypot(x - OLD_TREE.x, z - OLD_TREE.z))),
  );
  scratchColour.lerp(
    MUD_COLOUR,
    0.8 * (1 - smoothstepBetween(POND.radius, POND.radius + 1, distanceToPondCentre(x, z))),
  );
  scratchColour.multiplyScalar(0.56 + 0.42 * sunlight + 0.12 * grain);
  return scratchColour.lerp(
    DARK_COLOUR,
    smoothstepBetween(-1, 4.5, distanceFromClearing(x, z) + 1.6 * (grain - 0.5)),
  );
}

/** How far the ground continues beyond the clearing, in metres. */
const GROUND_MARGIN = 24;
/** Size of the ground's grid cells, in metres. */
const GROUND_CELL_SIZE = 0.8;

/** Creates the ground: flat where the player walks, higher under the trees around the clearing. */
export function createForestGround(): BufferGeometry {
  const width = 28 + 2 * GROUND_MARGIN;
  const depth = 32 + 2 * GROUND_MARGIN;
  const geometry = new PlaneGeometry(
    width,
    depth,
    width / GROUND_CELL_SIZE,
    depth / GROUND_CELL_SIZE,
  ).rotateX(-Math.PI / 2);
  geometry.translate(0, 0, -8);
  const points = geometry.getAttribute('position') as BufferAttribute;
  const colours: number[] = [];
  for (let i = 0; i < points.count; i++) {
    const x = points.getX(i);
    const z = points.getZ(i);
    const bankHeight = smoothstepBetween(0.8, 7, distanceFromClearing(x, z));
    points.setY(i, bankHeight * (0.5 + 1.3 * noise2(0.3 * x, 0.3 * z)));
    colours.push(...groundColourAt(x, z).toArray());
  }
  geometry.setAttribute('color', new Float32BufferAttribute(colours, 3));
  geometry.computeVertexNormals();
  return geometry;
}
