import type { Object3D } from 'three';
import * as v from 'valibot';
import { hook } from '../../engine/core/hook';
import {
  booleanSchema,
  finiteNumber,
  integer,
  listSkippingInvalid,
  orDefault,
} from '../../engine/core/schemas';
import { section } from '../../engine/core/section';
import { scene } from '../../engine/core/stage';
import { buildObs } from '../../engine/world/colliders';
import { setGrassHidden } from '../../engine/world/greenery';
import { spots } from '../../engine/world/spots';
import { housing } from '../animals/homes';
import { type Building, buildingIdCounter, buildings, reserveId } from '../buildings';
import { BUILDS, dropExcessBuildings, footprint, PLACEMENT_SCHEMAS } from '../catalogue';
import { RELOAD_GUESTS_WHEN_CHANGED } from '../shared';
import { setUpPen } from './pen';

/**
 * Values for the fields of a new `Building` object. They come from the saved game. When a building is moved, they come
 * from its old object, which the new one replaces.
 */
export type BuildingOptions = Partial<
  Omit<Building, 'type' | 'x' | 'z' | 'quarterTurns' | 'obs' | 'model'>
>;

declare module '../catalogue' {
  interface BuildDef {
    /**
     * Sets up the colliders, spots and fields of a new building, and returns its model. Types without this
     * function are animal pens.
     */
    setup?: (building: Building, options: BuildingOptions) => Object3D;
  }
}

/** Fields that a building keeps when it is moved: feed, time since feeding, level. Other modules add theirs. */
export const FIELDS_KEPT_ON_MOVE: (keyof BuildingOptions)[] = ['fed', 'fedT', 'lvl'];

/** Shows a building with this model, instead of the previous one. */
export function setBuildingModel(building: Building, model: Object3D): void {
  building.model?.removeFromParent();
  model.position.set(building.x, 0, building.z);
  model.rotation.y = (building.quarterTurns * Math.PI) / 2;
  scene.add(model);
  building.model = model;
}

/** Adds a finished building to the farm. */
export const addBuilding = hook(
  (
    type: string,
    x: number,
    z: number,
    quarterTurns = 0,
    options: BuildingOptions = {},
  ): Building => {
    const def = BUILDS[type];
    if (!def) throw new Error(`Não há no catálogo: ${type}`);
    const building: Building = {
      fed: false,
      fedT: 0,
      lvl: 0,
      ...options,
      id: reserveId(options.id),
      type,
      x,
      z,
      quarterTurns,
      obs: [],
    };
    setBuildingModel(building, def.setup ? def.setup(building, options) : setUpPen(building));
    buildings.push(building);
    setGrassHidden(footprint(type, x, z, quarterTurns), true);
    buildObs.push(...building.obs);
    housing();
    return building;
  },
);

/** Removes a building from the farm. The `building` object itself stays unchanged. */
export const removeBuilding = hook((building: Building): void => {
  building.model?.removeFromParent();
  removeColliders(building);
  const idSuffix = `:${building.id}`;
  for (let i = spots.length - 1; i >= 0; i--) {
    // the ids of a building's spots end with the building's id ("cocho:12"), which no construction site shares
    if (spots[i]?.id.endsWith(idSuffix)) spots.splice(i, 1);
  }
  const index = buildings.indexOf(building);
  if (index < 0) return;
  buildings.splice(index, 1);
  setGrassHidden(footprint(building.type, building.x, building.z, building.quarterTurns), false);
});

/** Removes a building's colliders from the world. Needed before the building is removed or gets other colliders. */
export function removeColliders({ obs: colliders }: Building): void {
  for (const collider of colliders) {
    const index = buildObs.indexOf(collider);
    if (index >= 0) buildObs.splice(index, 1);
  }
}

/** Called after a building has been moved, so that its animals and the builders at work on it follow. */
export const buildingMoved = hook((_building: Building): void => {});

/** Moves a building: replaces it with a new one that has the same id, and returns the new one. */
export function relocateBuilding(
  building: Building,
  x: number,
  z: number,
  quarterTurns: number,
): Building {
  if (buildings.includes(building)) removeBuilding(building);
  const keptFields = Object.fromEntries(
    FIELDS_KEPT_ON_MOVE.map((field) => [field, building[field]]),
  );
  const movedBuilding = addBuilding(building.type, x, z, quarterTurns, {
    ...keptFields,
    id: building.id,
  });
  buildingMoved(movedBuilding);
  return movedBuilding;
}

export function clearBuildings(): void {
  for (const building of [...buildings]) removeBuilding(building);
}

/** Saves each building as [id, type, x, z, quarter turns, fed, level, seconds since feeding]. */
export const buildingsSection = section({
  read: v.pipe(
    listSkippingInvalid(
      v.tuple([
        ...PLACEMENT_SCHEMAS,
        orDefault(booleanSchema, false),
        orDefault(integer(), 0),
        orDefault(finiteNumber(0), 0),
      ]),
    ),
    v.transform(dropExcessBuildings),
  ),
  write: () => buildings.map(savedBuildingRow),
  clear: clearBuildings,
  load: (saved = []) => {
    for (const [id, type, x, z, quarterTurns, fed, lvl, fedT] of saved) {
      const def = Object.hasOwn(BUILDS, type) ? BUILDS[type] : undefined;
      if (!def || def.hidden || def.isBuiltInstantly) continue;
      addBuilding(type, x, z, quarterTurns, { id, fed, fedT, lvl });
    }
  },
});

/** Returns a building's row for the saved game. A building that the player is moving is saved at its old position. */
const savedBuildingRow = (building: Building) => [
  building.id,
  building.type,
  building.x,
  building.z,
  building.quarterTurns,
  building.fed ? 1 : 0,
  building.lvl,
  Math.round(building.fedT),
];

export const nextIdSection = section({
  read: integer(1),
  write: () => buildingIdCounter.nextId,
  clear: () => {
    buildingIdCounter.nextId = 1;
  },
  load: (saved = 1) => {
    buildingIdCounter.nextId = Math.max(buildingIdCounter.nextId, saved);
  },
});
RELOAD_GUESTS_WHEN_CHANGED.buildings = () =>
  buildings.map(({ id, type, x, z, quarterTurns, lvl }) => [id, type, x, z, quarterTurns, lvl]);
