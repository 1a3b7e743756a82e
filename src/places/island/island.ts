import type { Group, Object3D, Sprite } from 'three';
import { clamp } from '../../engine/core/maths';
import { type Pos, pointOf } from '../../engine/core/points';
import type { Obstacle } from '../../engine/world/solid';
import { AREA, AREAS, inWorld, rr } from '../inner/areas';
import { groundOf } from '../inner/world';
import type { Doll } from '../scenery/tonico';
import { missaoFeita } from '../story/mission';

// Grandfather's island, as its scenery, the works on it and the missions know it. Points are metres of
// the island: x to the east, z to the south; the landing beach lies in the south.

/** Something with a floor of its own: where it stands, and its turn about the upright axis. */
interface Frame extends Pos {
  turn: number;
}
/** Grandfather's hut, and the fishing hut. */
export const ILHA_HUT: Frame = { x: -6.6, z: -12, turn: 0.3 };
export const ILHA_RANCHO: Frame = { x: -8.1, z: 7.8, turn: 0.35 };
/** x of the middle of the pier. */
export const ILHA_PX = -4.5;
/** The pier's floor, once it has been rebuilt. */
export const ILHA_PIER_ROOM = rr(-5.4, -3.6, 5.6, 15.3);
/** The stage of the repair that rebuilds it, and the last one. */
const PIER_STAGE = 3;
export const LAST_STAGE = 5;

/** A point of the hut, in metres of the island. */
export const ilhaHutXZ = (lx: number, lz: number): Pos => pointOf(ILHA_HUT, ILHA_HUT.turn, lx, lz);

const at = ({ x, z }: Pos) => inWorld(AREA.ilha, x, z);

/** What stands on the island and can change; points are metres of the inner world. */
export const ilha = {
  /** 0 in ruins, to 5 all repaired */
  stage: 0,
  tonicoCais: null as Doll | null,
  tonicoIlha: null as Doll | null,
  /** grandfather's chest: its lid, and what is seen of it when it is open */
  bau: null as { group: Group; lid: Object3D; gold: Object3D[]; open: boolean } | null,
  /** where Tonico works at the stages 1 to 5 */
  obraPos: [
    null,
    at(ilhaHutXZ(-1.2, 2.8)),
    at(ilhaHutXZ(0.7, 2.75)),
    at({ x: -3.3, z: 6.9 }),
    at(ilhaHutXZ(-3.2, 2.35)),
    at({ x: -5.55, z: 6.9 }),
  ] as const,
  /** where the player stands to cast the net, and where it falls into the water */
  redePos: at({ x: -4.95, z: 12.6 }),
  redeAgua: at({ x: -9.9, z: 12.9 }),
};

/** What the works have built, and from which stage (n0) to before which one (n1) it is there. */
export const obra = {
  g: [] as { g: Object3D; n0: number; n1: number }[],
  /** in metres of the inner world */
  obs: [] as { o: Obstacle; n0: number }[],
  /** the flame of the stove; it flickers about its own origin */
  fire: null as Object3D | null,
  /** puffs above the chimney: where each begins, and its share of the way, 0 to 1 */
  smoke: [] as { h: Sprite; x: number; y: number; z: number; ph: number }[],
  boat: null as Object3D | null,
  cat: null as Object3D | null,
};

/** How many repairs the player has done, in their order. */
export function campIlhaStage(): number {
  let n = 0;
  while (n < LAST_STAGE && missaoFeita(`reparo${n + 1}`)) n++;
  return n;
}

/** Shows the island's repair up to a stage; returns it. Before the island is built it is remembered. */
export function ilhaObra(n: number): number {
  const stage = clamp(Math.floor(n) || 0, 0, LAST_STAGE);
  ilha.stage = stage;
  keepIn(AREAS[AREA.ilha]?.rooms, ILHA_PIER_ROOM, stage >= PIER_STAGE);
  for (const { g, n0, n1 } of obra.g) g.visible = stage >= n0 && stage < n1;
  for (const { o, n0 } of obra.obs) keepIn(groundOf(AREA.ilha).obs, o, stage >= n0);
  return stage;
}

/** Puts a thing into a list once, or takes it out. */
function keepIn<T>(list: T[] | undefined, one: T, there: boolean): void {
  const i = list?.indexOf(one) ?? -1;
  if (there && i < 0) list?.push(one);
  if (!there && i >= 0) list?.splice(i, 1);
}

/** Opens grandfather's chest, or closes it. */
export function ilhaBauAberto(open: boolean): void {
  const { bau } = ilha;
  if (!bau) return;
  bau.open = open;
  bau.lid.rotation.x = open ? -1.9 : 0;
  for (const shine of bau.gold) shine.visible = open;
}
