import { type BufferGeometry, Color, type Object3D } from 'three';
import { mulberry32 } from '../../engine/core/random';
import { type Ground, inWorld } from '../inner/areas';
import { ilhaMat, ilhaMesh, ilhaPut, type ScenePiece } from './pieces';
import { type Shadow, softShadows } from './shadows';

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
  /** Lays a soft shadow on the ground. */
  shade(...at: Shadow): void;
  /** Nobody walks through this circle; what stands there has a shadow. */
  solid(x: number, z: number, r: number, shadow?: number): void;
  add(...things: Object3D[]): void;
  /** Makes meshes of the lists. */
  finish(): void;
}

export function siteOn(ground: Ground, a: number, seed: number): Site {
  const r = mulberry32(seed);
  const shadows: Shadow[] = [];
  const [P, L, G]: [ScenePiece[], ScenePiece[], ScenePiece[]] = [[], [], []];
  return {
    ...{ ground, a, r, P, L, G },
    between: (from, to) => from + (to - from) * r(),
    put: (shape, colour, ...at) => ilhaPut(P, shape, colour, ilhaMat(...at)),
    shade: (...at) => void shadows.push(at),
    solid: (x, z, radius, shadow = radius) => {
      ground.obs.push({ ...inWorld(a, x, z), r: radius });
      if (shadow) shadows.push([x, z, 1.2 * shadow]);
    },
    add: (...things) => void ground.group.add(...things),
    finish: () => {
      ground.group.add(ilhaMesh(P));
      if (shadows.length) ground.group.add(softShadows(shadows));
      if (L.length) ground.group.add(ilhaMesh(L, 'leaf'));
      if (G.length) ground.group.add(ilhaMesh(G, 'glow'));
    },
  };
}

const [from, to] = [new Color(), new Color()];

/** One colour on the way from another, by a share that may lie beyond 0 or 1. */
export const blend = (a: number, b: number, share: number): Color =>
  from.setHex(a).lerp(to.setHex(b), Math.max(0, Math.min(1, share)));
