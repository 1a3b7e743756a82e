import type { Group, Object3D, Sprite } from 'three';
import { clamp } from '../../engine/core/maths';
import { localToWorld, type Pos } from '../../engine/core/points';
import type { Obstacle } from '../../engine/world/solid';
import { AREA, AREAS, rr, toInnerWorld } from '../inner/areas';
import { groundOf } from '../inner/world';
import type { WaitingCharacter } from '../scenery/tonico';
import { isMissionDone } from '../story/mission';

// State and measures of grandfather's island, shared by its models, its repairs and the missions. Points are in metres
// from the island's origin: x to the east, z to the south. The landing beach is in the south.

/** Position and rotation of something that is modelled in its own coordinates. */
interface Placement extends Pos {
  turn: number;
}
/** Grandfather's hut. */
export const ILHA_HUT: Placement = { x: -6.6, z: -12, turn: 0.3 };
/** The fishing hut (`rancho`). */
export const ILHA_RANCHO: Placement = { x: -8.1, z: 7.8, turn: 0.35 };
/** x of the middle of the pier. */
export const ILHA_PX = -4.5;
/** The floor of the pier, on which the player can walk once it is rebuilt. */
export const ILHA_PIER_ROOM = rr(-5.4, -3.6, 5.6, 15.3);
/** Number of the repair that rebuilds the pier. */
const PIER_STAGE = 3;
/** Number of the last repair. */
export const LAST_STAGE = 5;

/** Converts a point of the hut to the island's coordinates. */
export const ilhaHutXZ = (lx: number, lz: number): Pos =>
  localToWorld(ILHA_HUT, ILHA_HUT.turn, lx, lz);

const at = ({ x, z }: Pos) => toInnerWorld(AREA.ilha, x, z);

/** State of the island. Points are in coordinates of the inner world. */
export const ilha = {
  /** number of finished repairs, 0 to 5 */
  stage: 0,
  /** Tonico's model in the cove */
  tonicoCais: null as WaitingCharacter | null,
  /** Tonico's model on the island */
  tonicoIlha: null as WaitingCharacter | null,
  /** grandfather's chest; `gold` is only visible while it is open */
  bau: null as { group: Group; lid: Object3D; gold: Object3D[]; open: boolean } | null,
  /** where Tonico works during the repairs 1 to 5 */
  obraPos: [
    null,
    at(ilhaHutXZ(-1.2, 2.8)),
    at(ilhaHutXZ(0.7, 2.75)),
    at({ x: -3.3, z: 6.9 }),
    at(ilhaHutXZ(-3.2, 2.35)),
    at({ x: -5.55, z: 6.9 }),
  ] as const,
  /** where the player stands to cast the net */
  redePos: at({ x: -4.95, z: 12.6 }),
  /** where the net falls into the water */
  redeAgua: at({ x: -9.9, z: 12.9 }),
};

/** What the repairs change. Each part exists from stage `n0` on, until before stage `n1`. */
export const obra = {
  g: [] as { g: Object3D; n0: number; n1: number }[],
  /** obstacles, in coordinates of the inner world */
  obs: [] as { o: Obstacle; n0: number }[],
  /** flame of the stove, which flickers by being scaled */
  fire: null as Object3D | null,
  /** puffs of smoke above the chimney: where each starts, and its phase, 0 to 1 */
  smoke: [] as { h: Sprite; x: number; y: number; z: number; ph: number }[],
  boat: null as Object3D | null,
  cat: null as Object3D | null,
};

/** Returns how many repairs the player has finished. They have a fixed order. */
export function campIlhaStage(): number {
  let n = 0;
  while (n < LAST_STAGE && isMissionDone(`reparo${n + 1}`)) n++;
  return n;
}

/**
 * Shows the island as it is after `n` repairs, and returns that number within its limits. May be called before the
 * island is built.
 */
export function ilhaObra(n: number): number {
  const stage = clamp(Math.floor(n) || 0, 0, LAST_STAGE);
  ilha.stage = stage;
  setInList(AREAS[AREA.ilha]?.rooms, ILHA_PIER_ROOM, stage >= PIER_STAGE);
  for (const { g, n0, n1 } of obra.g) g.visible = stage >= n0 && stage < n1;
  for (const { o, n0 } of obra.obs) setInList(groundOf(AREA.ilha).obs, o, stage >= n0);
  return stage;
}

/** Adds an element to a list if it isn't there, or removes it. */
function setInList<T>(list: T[] | undefined, element: T, isThere: boolean): void {
  const i = list?.indexOf(element) ?? -1;
  if (isThere && i < 0) list?.push(element);
  if (!isThere && i >= 0) list?.splice(i, 1);
}

/** Opens grandfather's chest, or closes it. */
export function ilhaBauAberto(open: boolean): void {
  const { bau } = ilha;
  if (!bau) return;
  bau.open = open;
  bau.lid.rotation.x = open ? -1.9 : 0;
  for (const shine of bau.gold) shine.visible = open;
}
