import type { Group, Object3D, Sprite } from 'three';
import { clamp } from '../../engine/core/maths';
import { localToWorld, type Pos } from '../../engine/core/points';
import type { Obstacle } from '../../engine/world/colliders';
import { AREA, AREAS, areaToWorld, rr } from '../inner/areas';
import { contentsOfArea } from '../inner/world';
import type { WaitingCharacter } from '../scenery/tonico';
import { isMissionDone } from '../story/mission';

// State and measures of grandfather's island, shared by its models, its repairs and the missions. Points are in metres
// from the island's origin: x to the east, z to the south. The landing beach is in the south.

/** Position and rotation of something that is modelled in its own coordinates. */
interface Placement extends Pos {
  yaw: number;
}
/** Grandfather's hut. */
export const ILHA_HUT: Placement = { x: -6.6, z: -12, yaw: 0.3 };
/** The fishing hut (`rancho`). */
export const ILHA_RANCHO: Placement = { x: -8.1, z: 7.8, yaw: 0.35 };
/** x of the middle of the pier. */
export const ILHA_PX = -4.5;
/** The floor of the pier, on which the player can walk once it is rebuilt. */
export const ILHA_PIER_ROOM = rr(-5.4, -3.6, 5.6, 15.3);
/** Number of the repair that rebuilds the pier; the first repair is number 1. */
const PIER_REPAIR = 3;
/** Number of the last repair. */
export const LAST_REPAIR = 5;

/** Converts a point of the hut to the island's coordinates. */
export const ilhaHutXZ = (localX: number, localZ: number): Pos =>
  localToWorld(ILHA_HUT, ILHA_HUT.yaw, localX, localZ);

/** Converts a point of the island to the inner world: the scene that all places beyond the farm share. */
const islandToInnerWorld = ({ x, z }: Pos) => areaToWorld(AREA.ilha, x, z);

/** State of the island. Points are in coordinates of the inner world. */
export const ilha = {
  /** number of finished repairs, 0 to 5 */
  stage: 0,
  /** Tonico's model in the cove */
  coveTonico: null as WaitingCharacter | null,
  /** Tonico's model on the island */
  islandTonico: null as WaitingCharacter | null,
  /** grandfather's chest; `gold` is only visible while it is open */
  chest: null as { group: Group; lid: Object3D; gold: Object3D[]; isOpen: boolean } | null,
  /** where Tonico works, by the number of the repair; null because there is no repair 0 */
  tonicoWorkPositions: [
    null,
    islandToInnerWorld(ilhaHutXZ(-1.2, 2.8)),
    islandToInnerWorld(ilhaHutXZ(0.7, 2.75)),
    islandToInnerWorld({ x: -3.3, z: 6.9 }),
    islandToInnerWorld(ilhaHutXZ(-3.2, 2.35)),
    islandToInnerWorld({ x: -5.55, z: 6.9 }),
  ] as const,
  /** where the player stands to cast the net */
  castingPos: islandToInnerWorld({ x: -4.95, z: 12.6 }),
  /** where the net falls into the water */
  netWaterPos: islandToInnerWorld({ x: -9.9, z: 12.9 }),
};

/**
 * Everything on the island that changes with the repairs. A part appears once `shownFromRepair` repairs are finished,
 * and disappears once `hiddenFromRepair` repairs are finished.
 */
export const obra = {
  /** models that a repair adds or removes */
  groups: [] as {
    group: Object3D;
    shownFromRepair: number;
    hiddenFromRepair: number;
  }[],
  /** obstacles, in coordinates of the inner world */
  obs: [] as { obstacle: Obstacle; shownFromRepair: number }[],
  /** flame of the stove; its scale is animated */
  fire: null as Object3D | null,
  /** puffs of smoke above the chimney: where each starts, and its phase, 0 to 1 */
  smoke: [] as { sprite: Sprite; x: number; y: number; z: number; phase: number }[],
  boat: null as Object3D | null,
  cat: null as Object3D | null,
};

/** Returns how many repairs the player has finished. They have a fixed order. */
export function campIlhaStage(): number {
  let count = 0;
  while (count < LAST_REPAIR && isMissionDone(`reparo${count + 1}`)) count++;
  return count;
}

/**
 * Shows the island as it looks after this many repairs. Returns their number, which is at most `LAST_REPAIR`. May be
 * called before the island is built.
 */
export function ilhaObra(repairCount: number): number {
  const stage = clamp(Math.floor(repairCount) || 0, 0, LAST_REPAIR);
  ilha.stage = stage;
  addOrRemove(AREAS[AREA.ilha]?.rooms, ILHA_PIER_ROOM, stage >= PIER_REPAIR);
  for (const { group, shownFromRepair, hiddenFromRepair } of obra.groups)
    group.visible = stage >= shownFromRepair && stage < hiddenFromRepair;
  for (const { obstacle, shownFromRepair } of obra.obs)
    addOrRemove(contentsOfArea(AREA.ilha).obs, obstacle, stage >= shownFromRepair);
  return stage;
}

/** Adds an element to a list, unless the list contains it already; or removes it if `shouldContain` is false. */
function addOrRemove<T>(list: T[] | undefined, element: T, shouldContain: boolean): void {
  const i = list?.indexOf(element) ?? -1;
  if (shouldContain && i < 0) list?.push(element);
  if (!shouldContain && i >= 0) list?.splice(i, 1);
}

/** Opens grandfather's chest, or closes it. */
export function ilhaBauAberto(isOpen: boolean): void {
  const { chest } = ilha;
  if (!chest) return;
  chest.isOpen = isOpen;
  chest.lid.rotation.x = isOpen ? -1.9 : 0;
  for (const treasurePart of chest.gold) treasurePart.visible = isOpen;
}
