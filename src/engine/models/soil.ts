import { Color, Float32BufferAttribute, Mesh, PlaneGeometry } from 'three';
import { clamp, smoothstep } from '../core/maths';
import { once } from '../core/once';
import { mulberry32, smoothNoise } from '../core/random';
import { setFields } from '../core/set';
import { sharedGeometry } from '../core/shapes';
import { scene } from '../core/stage';
import { blRig } from './merge';
import { smooth } from './palette';

/** Number of different soil blocks; each is also used turned by 180°. */
const BLOCK_VARIANT_COUNT = 4;
/** Side of a block in metres; a strip of ground stays free between two blocks. */
const BLOCK_SIZE = 1.46;
const HALF_BLOCK = BLOCK_SIZE / 2;
/** Number of segments of a block's mesh along the ridges. */
const SEGMENTS_ALONG_RIDGES = 10;
/** Number of segments of a block's mesh across the ridges. */
const SEGMENTS_ACROSS_RIDGES = 26;
/** Number of ridges that a block has. */
const RIDGE_COUNT = 5;
/** Height of a block above the ground, in metres. At the same height, the block's edges and hollows would flicker. */
const BLOCK_Y = 0.012;

/** A tilled square of the crop grid, with only the fields that its soil needs. */
interface Bed {
  /** column in the crop grid */
  i: number;
  /** row in the crop grid */
  j: number;
  x: number;
  z: number;
  /** the model of its soil */
  soilMesh?: Mesh | null;
}

/** Returns a smooth noise function with values from 0 to 1, the same for the same seed; it repeats every 32 units. */
function soilNoise(seed: number): (x: number, z: number) => number {
  const values = Array.from({ length: 32 * 32 }, mulberry32(seed));
  const valueAt = (x: number, z: number) => values[(z & 31) * 32 + (x & 31)] as number;
  return (x, z) => smoothNoise(valueAt, x, z);
}

/** Colours of the soil: in furrows, on ridges and their crests, of loose clods, and in hollows. */
const FURROW_COLOUR = new Color(0x4a2e1a);
const RIDGE_COLOUR = new Color(0x85592f);
const CREST_COLOUR = new Color(0xa87444);
const CLOD_COLOUR = new Color(0x9a6a3c);
const HOLLOW_COLOUR = new Color(0x3a2314);
/** Colour of the cut turf at the block's edge, between dark soil and grass. */
const RIM_COLOUR = new Color(0x8f7a48);

/** Returns a block of tilled soil: five crooked ridges and loose clods, with sides that slope down to the ground. */
const soilGeometry = (variant: number) =>
  sharedGeometry(`soil${variant}`, () => {
    const block = new PlaneGeometry(
      BLOCK_SIZE,
      BLOCK_SIZE,
      SEGMENTS_ALONG_RIDGES,
      SEGMENTS_ACROSS_RIDGES,
    ).rotateX(-Math.PI / 2);
    const reliefNoise = soilNoise(31 + 17 * variant);
    const grainNoise = soilNoise(77 + 29 * variant);
    const random = mulberry32(900 + 53 * variant);
    // keep the order of these random numbers: another one would change the look of every block
    const clods = Array.from({ length: 34 }, () => ({
      x: (random() - 0.5) * BLOCK_SIZE * 0.9,
      z: (random() - 0.5) * BLOCK_SIZE * 0.9,
      radius: 0.06 + 0.06 * random(),
      height: 0.03 + 0.05 * random(),
      sign: random() < 0.8 ? 1 : -0.5,
    }));

    const positions = block.getAttribute('position');
    const colours: number[] = [];
    const colour = new Color();
    for (let vertex = 0; vertex < positions.count; vertex++) {
      const x = positions.getX(vertex);
      const z = positions.getZ(vertex);
      const wobble =
        0.045 * Math.sin(2.6 * x + 1.9 * variant) +
        0.07 * (reliefNoise(3 * x + 8, 3 * z + 8) - 0.5);
      const ridge = 0.5 + 0.5 * Math.cos((2 * Math.PI * RIDGE_COUNT * (z + wobble)) / BLOCK_SIZE);
      let height = 0.016 + 0.115 * ridge ** 1.25 + 0.028 * (grainNoise(6 * x, 6 * z) - 0.5);
      let clodTone = 0;
      let shade = 1;
      for (const clod of clods) {
        const distance = ((x - clod.x) ** 2 + (z - clod.z) ** 2) / clod.radius ** 2;
        if (distance >= 4) continue;
        const weight = Math.exp(-1.4 * distance);
        height += clod.height * clod.sign * weight;
        clodTone += clod.sign * weight;
        if (clod.sign < 0) shade -= 0.35 * weight;
      }
      const edgeDistance = clamp(
        Math.min(HALF_BLOCK - Math.abs(x), HALF_BLOCK - Math.abs(z)) / 0.15,
        0,
        1,
      );
      const sideHeight = smoothstep(edgeDistance);
      positions.setY(vertex, Math.max(0, height * sideHeight - 0.01 * (1 - sideHeight)));

      colour.copy(FURROW_COLOUR).lerp(RIDGE_COLOUR, Math.min(1, 1.5 * ridge));
      colour.lerp(CREST_COLOUR, 1.3 * Math.max(0, ridge - 0.55));
      if (clodTone > 0) colour.lerp(CLOD_COLOUR, Math.min(0.7, 0.5 * clodTone));
      if (clodTone < 0) colour.lerp(HOLLOW_COLOUR, Math.min(0.8, -clodTone));
      const speckle = 0.88 + 0.3 * (grainNoise(9 * x + 3, 9 * z + 3) - 0.5);
      colour
        .multiplyScalar(speckle * Math.max(0.5, shade))
        .lerp(RIM_COLOUR, 0.75 * (1 - sideHeight));
      colours.push(colour.r, colour.g, colour.b);
    }
    block.setAttribute('color', new Float32BufferAttribute(colours, 3));
    block.computeVertexNormals();
    return block;
  });

/** Wet soil is darker and shinier; the colours themselves are in the vertices. */
const soilMaterials = once(() => ({
  dry: smooth(0xffffff, { vertexColors: true, roughness: 1 }),
  wet: smooth(0x8c786c, { vertexColors: true, roughness: 0.5, metalness: 0.04 }),
}));

const soilModel = (variant: number, state: 'dry' | 'wet') =>
  blRig(`soil ${variant} ${state}`, () => new Mesh(soilGeometry(variant), soilMaterials()[state]));

/** Returns a number that depends only on the bed's position, so that a bed always gets the same block. */
const bedHash = ({ i, j }: Bed) => Math.abs(7 * i + 13 * j);

/** Adds the tilled soil of a bed to the scene. */
export function soilBlock(bed: Bed): Mesh {
  const hash = bedHash(bed);
  const mesh = soilModel(hash % BLOCK_VARIANT_COUNT, 'dry');
  mesh.position.set(bed.x, BLOCK_Y, bed.z);
  if (Math.floor(hash / BLOCK_VARIANT_COUNT) % 2) mesh.rotation.y = Math.PI;
  mesh.receiveShadow = true;
  scene.add(mesh);
  return mesh;
}

/** Shows a bed's soil wet or dry. */
export function soilWetSet(bed: Bed, isWet: boolean): void {
  if (!bed.soilMesh) return;
  const { geometry, material } = soilModel(
    bedHash(bed) % BLOCK_VARIANT_COUNT,
    isWet ? 'wet' : 'dry',
  );
  setFields(bed.soilMesh, { geometry, material });
}
