import { type BufferGeometry, Color, type Object3D } from 'three';
import { mulberry32 } from '../../engine/core/random';
import { type Ground, inWorld } from '../inner/areas';
import { ilhaBlocks, ilhaMat, ilhaMesh, ilhaPut, type ScenePiece } from './pieces';

/** A place that is being built. Points are metres of the place. */
export interface Site {
  ground: Ground;
  a: number;
  /** chance that is the same on every device */
  r(): number;
  between(from: number, to: number): number;
  /** pieces that are solid, seen from both sides, and glowing */
  P: ScenePiece[];
  L: ScenePiece[];
  G: ScenePiece[];
  /** Adds a solid piece: its colour, then where it stands as `ilhaMat` has it. */
  put(shape: BufferGeometry, colour: number, ...at: Parameters<typeof ilhaMat>): void;
  /** Nobody walks through this circle. */
  solid(x: number, z: number, r: number): void;
  add(...things: Object3D[]): void;
  /** Makes meshes of the lists. */
  finish(): void;
}

export function siteOn(ground: Ground, a: number, seed: number): Site {
  const r = mulberry32(seed);
  const P: ScenePiece[] = [];
  const L: ScenePiece[] = [];
  const G: ScenePiece[] = [];
  return {
    ground,
    a,
    r,
    P,
    L,
    G,
    between: (from, to) => from + (to - from) * r(),
    put: (shape, colour, ...at) => ilhaPut(P, shape, colour, ilhaMat(...at)),
    solid: (x, z, radius) => void ground.obs.push({ ...inWorld(a, x, z), r: radius }),
    add: (...things) => void ground.group.add(...things),
    finish: () => {
      for (const mesh of [...ilhaBlocks(P), ...ilhaBlocks(L, 'leaf')]) {
        mesh.castShadow = mesh.receiveShadow = true;
        ground.group.add(mesh);
      }
      if (G.length) ground.group.add(ilhaMesh(G, 'glow'));
    },
  };
}

const from = new Color();
const to = new Color();

/** One colour on the way from another, by a share that may lie beyond 0 or 1. */
export const blend = (a: number, b: number, share: number): Color =>
  from.setHex(a).lerp(to.setHex(b), Math.max(0, Math.min(1, share)));
