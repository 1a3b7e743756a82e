import { type BufferGeometry, Color, type Object3D } from 'three';
import { mulberry32 } from '../../engine/core/random';
import { type AreaContents, areaToWorld } from '../inner/areas';
import { ilhaMat, ilhaMesh, ilhaPut, mergePiecesByBlock, type ScenePiece } from './pieces';

/** A place while it is being built. All points are in the place's coordinates. */
export interface Site {
  areaContents: AreaContents;
  areaIndex: number;
  /** random generator with a fixed seed, so that every device builds the same */
  random(): number;
  randomBetween(from: number, to: number): number;
  /** ordinary pieces, lit and visible from the front only */
  pieces: ScenePiece[];
  /** pieces that are visible from both sides */
  doubleSidedPieces: ScenePiece[];
  glowingPieces: ScenePiece[];
  /** Adds a piece to `pieces`; `transformValues` are the arguments of `ilhaMat`. */
  addPiece(
    geometry: BufferGeometry,
    colour: number,
    ...transformValues: Parameters<typeof ilhaMat>
  ): void;
  /** Adds a round collider. */
  addCollider(x: number, z: number, radius: number): void;
  addObjects(...objects: Object3D[]): void;
  /** Merges the pieces into meshes and adds these to the place. */
  finish(): void;
}

/** Starts to build a place; `areaIndex` is its number in `AREA`. */
export function startSite(areaContents: AreaContents, areaIndex: number, seed: number): Site {
  const random = mulberry32(seed);
  const pieces: ScenePiece[] = [];
  const doubleSidedPieces: ScenePiece[] = [];
  const glowingPieces: ScenePiece[] = [];
  return {
    areaContents,
    areaIndex,
    random,
    pieces,
    doubleSidedPieces,
    glowingPieces,
    randomBetween: (from, to) => from + (to - from) * random(),
    addPiece: (geometry, colour, ...transformValues) =>
      ilhaPut(pieces, geometry, colour, ilhaMat(...transformValues)),
    addCollider: (x, z, radius) =>
      void areaContents.obs.push({ ...areaToWorld(areaIndex, x, z), radius }),
    addObjects: (...objects) => void areaContents.group.add(...objects),
    finish: () => {
      for (const mesh of [
        ...mergePiecesByBlock(pieces),
        ...mergePiecesByBlock(doubleSidedPieces, 'leaf'),
      ]) {
        mesh.castShadow = mesh.receiveShadow = true;
        areaContents.group.add(mesh);
      }
      if (glowingPieces.length) areaContents.group.add(ilhaMesh(glowingPieces, 'glow'));
    },
  };
}

const scratchStart = new Color();
const scratchEnd = new Color();

/** Mixes two colours. The next call changes the object that is returned, so copy it to keep it. */
export const mixColours = (startColour: number, endColour: number, share: number): Color =>
  scratchStart
    .setHex(startColour)
    .lerp(scratchEnd.setHex(endColour), Math.max(0, Math.min(1, share)));
