import type { Scene, Vector3 } from 'three';
import type { Pos } from '../engine/core/points';
import type { Spot } from '../engine/world/spots';

/** A point and a facing. */
export interface Stand extends Pos {
  yaw: number;
}

/** A world of its own beside the farm's: the room of the house, a mine, a port, a valley. */
export interface Place {
  /** 1 the house, 2 the inner world: so it is kept, and told to friends */
  where: 1 | 2;
  /** its number in the inner world, for ever; 0 for the house */
  area: number;
  scene(): Scene;
  /** where somebody stands who has just come in */
  entrance(): Stand;
  /** True once it stands; until then what builds it, code and scene. Nobody sets out before. */
  ready?(): true | Promise<void>;
  /** said when it can't be reached */
  shut?: string;
  /** somebody comes */
  enter?(): void;
  /** somebody goes elsewhere */
  leave?(): void;
  /** what can be used there */
  spots(): readonly Spot[];
  /** said when the Use action finds nothing near */
  hint: string;
  /** Keeps a walker of radius r within it, and takes who walks out to where that leads. */
  walls(pos: Pos, r: number): void;
  /** under the open sky: what is tall there opens before the farmer, as on the farm */
  open?: boolean;
  /** Writes where the camera belongs, `k` times its usual distance away; as outdoors if absent. */
  camera?(at: Vector3, look: Vector3, k: number): void;
  /** Colours it by the share of night and evening, 0 to 1. */
  light?(night: number, eve: number): void;
  /** moves on what lives and shines there; only while it is seen */
  frame?(dt: number): void;
}

/** Places by the first of the numbers under which they are kept; the second is given. */
export const PLACES: Record<number, (area: number) => Place | null> = {};

/** The place that is kept under these numbers, if it is there. */
export const placeAt = (where: number, area: number) => PLACES[where]?.(area) ?? null;
