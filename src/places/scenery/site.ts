import { type BufferGeometry, Color, type Object3D } from 'three';
import { mulberry32 } from '../../engine/core/random';
import { type Ground, toInnerWorld } from '../inner/areas';
import { ilhaBlocks, ilhaMat, ilhaMesh, ilhaPut, type ScenePiece } from './pieces';

/** A place while it is being built. All points are in the place's coordinates. */
export interface Site {
  ground: Ground;
  a: number;
  /** random generator with a fixed seed, so that every device builds the same */
  r(): number;
  between(from: number, to: number): number;
  /** pieces that are solid, visible from both sides, and glowing */
  P: ScenePiece[];
  L: ScenePiece[];
  G: ScenePiece[];
  /** Adds a solid piece; `at` are the arguments of `ilhaMat`. */
  put(shape: BufferGeometry, colour: number, ...at: Parameters<typeof ilhaMat>): void;
  /** Adds a round collider. */
  solid(x: number, z: number, r: number): void;
  add(...things: Object3D[]): void;
  /** Turns the lists of pieces into meshes. */
  finish(): void;
}

/** Starts building a place; `area` is its number in AREA. */
export function startSite(ground: Ground, area: number, seed: number): Site {
  const random = mulberry32(seed);
  const solidPieces: ScenePiece[] = [];
  const leafPieces: ScenePiece[] = [];
  const glowingPieces: ScenePiece[] = [];
  return {
    ground,
    a: area,
    r: random,
    P: solidPieces,
    L: leafPieces,
    G: glowingPieces,
    between: (from, to) => from + (to - from) * random(),
    put: (shape, colour, ...at) => ilhaPut(solidPieces, shape, colour, ilhaMat(...at)),
    solid: (x, z, radius) => void ground.obs.push({ ...toInnerWorld(area, x, z), r: radius }),
    add: (...things) => void ground.group.add(...things),
    finish: () => {
      for (const mesh of [...ilhaBlocks(solidPieces), ...ilhaBlocks(leafPieces, 'leaf')]) {
        mesh.castShadow = mesh.receiveShadow = true;
        ground.group.add(mesh);
      }
      if (glowingPieces.length) ground.group.add(ilhaMesh(glowingPieces, 'glow'));
    },
  };
}

const from = new Color();
const to = new Color();

/** Mixes two colours. The result is a shared object, so copy it to keep it. */
export const mixColours = (a: number, b: number, share: number): Color =>
  from.setHex(a).lerp(to.setHex(b), Math.max(0, Math.min(1, share)));
