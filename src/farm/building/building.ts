import type { Object3D } from 'three';
import * as v from 'valibot';
import { hook } from '../../engine/core/hook';
import { finiteNumber, flag, integer, lenientList, orDefault } from '../../engine/core/outside';
import { section } from '../../engine/core/section';
import { scene } from '../../engine/core/stage';
import { clearMeadow } from '../../engine/world/greenery';
import { buildObs } from '../../engine/world/solid';
import { spots } from '../../engine/world/spots';
import { housing } from '../animals/homes';
import { type Building, buildings, ids, reserveId } from '../buildings';
import { BUILDS, footprint, limitToLand, PLACEMENT_SCHEMAS } from '../catalogue';
import { STRUCTURE } from '../shared';
import { setUpPen } from './pen';

/** Initial values of a new building, from the saved game or from before it was moved. */
export type BuildingOptions = Partial<Omit<Building, 'type' | 'x' | 'z' | 'rot' | 'obs' | 'group'>>;

declare module '../catalogue' {
  interface BuildDef {
    /**
     * Sets up the colliders, spots and fields of a new building, and returns its model. Types without this
     * function are animal pens.
     */
    setup?: (building: Building, options: BuildingOptions) => Object3D;
  }
}

/** Fields that a building keeps when it is moved. Other modules add theirs. */
export const MOVED_FIELDS: (keyof BuildingOptions)[] = ['fed', 'fedT', 'lvl'];

/** Shows a building with this model, instead of the previous one. */
export function showBuilding(building: Building, model: Object3D): void {
  building.group?.removeFromParent();
  model.position.set(building.x, 0, building.z);
  model.rotation.y = (building.rot * Math.PI) / 2;
  scene.add(model);
  building.group = model;
}

/** Adds a finished building to the farm. */
export const addBuilding = hook(
  (type: string, x: number, z: number, rot = 0, options: BuildingOptions = {}): Building => {
    const row = BUILDS[type];
    if (!row) throw new Error(`Não há no catálogo: ${type}`);
    const building: Building = {
      fed: false,
      fedT: 0,
      lvl: 0,
      ...options,
      id: reserveId(options.id),
      type,
      x,
      z,
      rot,
      obs: [],
    };
    showBuilding(building, row.setup ? row.setup(building, options) : setUpPen(building));
    buildings.push(building);
    clearMeadow(footprint(type, x, z, rot), true);
    buildObs.push(...building.obs);
    housing();
    return building;
  },
);

/** Removes a building from the farm. Its record stays unchanged. */
export const removeBuilding = hook((building: Building): void => {
  building.group?.removeFromParent();
  removeColliders(building);
  const ref = `:${building.id}`;
  for (let i = spots.length - 1; i >= 0; i--) {
    // ids are unique among buildings and construction sites, so no other spot ends with this one
    if (spots[i]?.id.endsWith(ref)) spots.splice(i, 1);
  }
  const at = buildings.indexOf(building);
  if (at < 0) return;
  buildings.splice(at, 1);
  clearMeadow(footprint(building.type, building.x, building.z, building.rot), false);
});

/** Removes a building's colliders, before it disappears or gets new ones. */
export function removeColliders({ obs }: Building): void {
  for (const o of obs) {
    const at = buildObs.indexOf(o);
    if (at >= 0) buildObs.splice(at, 1);
  }
}

/** Called after a building has been moved, so that its animals and the builders at work on it follow. */
export const buildingMoved = hook((_b: Building): void => {});

/** Moves a building. Returns its new record, with the same id. */
export function relocateBuilding(building: Building, x: number, z: number, rot: number): Building {
  if (buildings.includes(building)) removeBuilding(building);
  const kept = Object.fromEntries(MOVED_FIELDS.map((field) => [field, building[field]]));
  const moved = addBuilding(building.type, x, z, rot, { ...kept, id: building.id });
  buildingMoved(moved);
  return moved;
}

export function clearBuildings(): void {
  for (const building of [...buildings]) removeBuilding(building);
}

/** Rows: [id, type, x, z, quarter turns, fed, level, seconds since feeding]. */
export const buildingsSection = section({
  read: v.pipe(
    lenientList(
      v.tuple([
        ...PLACEMENT_SCHEMAS,
        orDefault(flag, false),
        orDefault(integer(), 0),
        orDefault(finiteNumber(0), 0),
      ]),
    ),
    v.transform(limitToLand),
  ),
  write: () => buildings.map(buildingRow),
  clear: clearBuildings,
  load: (saved = []) => {
    for (const [id, type, x, z, rot, fed, lvl, fedT] of saved) {
      const row = Object.hasOwn(BUILDS, type) ? BUILDS[type] : undefined;
      if (!row || row.hidden || row.instant) continue;
      addBuilding(type, x, z, rot, { id, fed, fedT, lvl });
    }
  },
});

/** Returns a building's row for the saved game. One that is being moved is saved where it stood. */
export const buildingRow = (building: Building) => [
  building.id,
  building.type,
  building.x,
  building.z,
  building.rot,
  building.fed ? 1 : 0,
  building.lvl,
  Math.round(building.fedT),
];

export const nextIdSection = section({
  read: integer(1),
  write: () => ids.next,
  clear: () => {
    ids.next = 1;
  },
  load: (saved = 1) => {
    ids.next = Math.max(ids.next, saved);
  },
});
STRUCTURE.buildings = () =>
  buildings.map(({ id, type, x, z, rot, lvl }) => [id, type, x, z, rot, lvl]);
