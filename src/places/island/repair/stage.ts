import { Group, type Matrix4 } from 'three';
import { pick } from '../../../engine/core/random';
import { gBox, gCyl } from '../../../engine/core/shapes';
import { type AreaContents, areaToWorld } from '../../inner/areas';
import {
  ilhaBeam,
  ilhaMat,
  ilhaMesh,
  ilhaPut,
  ilhaTint,
  type ScenePiece,
} from '../../scenery/pieces';
import { ILHA_HUT, ILHA_RANCHO, obra } from '../island';

// Functions for building those parts of grandfather's island that repairs add or remove. Each part is a group of its
// own, which is shown or hidden as a whole.

/** What the functions that build the island's ruins and repairs need. */
export interface RepairSite {
  areaContents: AreaContents;
  areaIndex: number;
  /** random generator with a fixed seed, so that the island always looks the same */
  random: () => number;
}

/** A group that is being built, with lists to which its pieces are added. */
export interface RepairGroup extends RepairSite {
  group: Group;
  /** ordinary pieces, lit and visible from the front only */
  pieces: ScenePiece[];
  /** pieces that are visible from both sides */
  doubleSidedPieces: ScenePiece[];
  glowingPieces: ScenePiece[];
}

/**
 * Builds a group of models that a repair adds or removes. It appears once `shownFromRepair` repairs are finished; 0: it
 * is there from the start. It disappears once `hiddenFromRepair` repairs are finished; 99: it stays for good.
 */
export function buildRepairGroup(
  site: RepairSite,
  shownFromRepair: number,
  hiddenFromRepair: number,
  addPieces: (repairGroup: RepairGroup) => void,
): void {
  const repairGroup: RepairGroup = {
    ...site,
    group: new Group(),
    pieces: [],
    doubleSidedPieces: [],
    glowingPieces: [],
  };
  const { group, pieces, doubleSidedPieces, glowingPieces } = repairGroup;
  addPieces(repairGroup);
  for (const [list, kind] of [
    [pieces, 'solid'],
    [doubleSidedPieces, 'leaf'],
    [glowingPieces, 'glow'],
  ] as const) {
    if (list.length) group.add(ilhaMesh(list, kind));
  }
  group.visible = false;
  site.areaContents.group.add(group);
  obra.groups.push({ group, shownFromRepair, hiddenFromRepair });
}

/** Adds an obstacle, in the island's coordinates, that exists once `shownFromRepair` repairs are finished. */
export const addRepairObstacle = (
  { areaIndex }: RepairSite,
  shownFromRepair: number,
  x: number,
  z: number,
  radius: number,
) => obra.obs.push({ shownFromRepair, obstacle: { ...areaToWorld(areaIndex, x, z), radius } });

const hutTransform = ({ x, z, yaw }: typeof ILHA_HUT) => ilhaMat(x, 0, z, 1, 1, 1, 0, yaw);
/** Transform from the hut's coordinates to the island's. */
export const HUT_TRANSFORM = hutTransform(ILHA_HUT);
/** Transform from the fishing hut's coordinates to the island's. */
export const FISHING_HUT_TRANSFORM = hutTransform(ILHA_RANCHO);

/** Returns a function that picks one of these colours at random, slightly varied. */
const colourPicker = (...colours: number[]) => {
  return (random: () => number) => ilhaTint(pick(colours, random), random, 0.05);
};
export const pickRottenWoodColour = colourPicker(0x7f6a52, 0x6e5a44, 0x8a7458, 0x5e4c3a);
export const pickWornWoodColour = colourPicker(0x8a6a48, 0x7a5a3a, 0x9a7a52, 0x6e4e30);
export const pickNewWoodColour = colourPicker(0xb08050, 0xa47448, 0xbc8c58, 0x9a6a3c);
export const pickStoneColour = colourPicker(0x9a958a, 0x8a867e, 0xa8a296, 0x7d7a72);
export const pickStrawColour = colourPicker(0xcfa44c, 0xe6c676);

type Vector = readonly [x: number, y: number, z: number];

/** Adds a box with this position, size and rotation, in the coordinates of `transform`. */
export const addBox = (
  pieces: ScenePiece[],
  transform: Matrix4 | undefined,
  colour: number,
  [x, y, z]: Vector,
  [width, height, depth]: Vector,
  [rotationX, rotationY, rotationZ]: Vector = [0, 0, 0],
) =>
  ilhaPut(
    pieces,
    gBox(1, 1, 1),
    colour,
    ilhaMat(x, y, z, width, height, depth, rotationX, rotationY, rotationZ),
    transform,
  );

/** Adds a square beam between two points. */
export const addBeam = (
  pieces: ScenePiece[],
  transform: Matrix4 | undefined,
  colour: number,
  from: Vector,
  to: Vector,
  thickness = 0.12,
) => ilhaBeam(pieces, gBox(1, 1, 1), colour, ...from, ...to, thickness, transform);

/** Adds a round pole or a rope between two points. */
export const addPole = (
  pieces: ScenePiece[],
  transform: Matrix4 | undefined,
  colour: number,
  from: Vector,
  to: Vector,
  radius: number,
) => ilhaBeam(pieces, gCyl(1, 1, 1, 7), colour, ...from, ...to, radius, transform);
