import type { Object3D } from 'three';
import * as v from 'valibot';
import { hook } from '../../engine/core/hook';
import { flag, or, real, rows, whole } from '../../engine/core/outside';
import { section } from '../../engine/core/section';
import { scene } from '../../engine/core/stage';
import { clearMeadow } from '../../engine/world/greenery';
import { buildObs } from '../../engine/world/solid';
import { spots } from '../../engine/world/spots';
import { housing } from '../animals/homes';
import { type Building, buildings, ids, takeId } from '../buildings';
import { BUILDS, footprint, onLand, STANDS } from '../catalogue';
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
    setup?: (b: Building, opts: BuildingOptions) => Object3D;
  }
}

/** Fields that a building keeps when it is moved. Other modules add theirs. */
export const KEPT: (keyof BuildingOptions)[] = ['fed', 'fedT', 'lvl'];

/** Shows a building with this model, instead of the previous one. */
export function showBuilding(b: Building, model: Object3D): void {
  b.group?.removeFromParent();
  model.position.set(b.x, 0, b.z);
  model.rotation.y = (b.rot * Math.PI) / 2;
  scene.add(model);
  b.group = model;
}

/** Adds a finished building to the farm. */
export const addBuilding = hook(
  (type: string, x: number, z: number, rot = 0, opts: BuildingOptions = {}): Building => {
    const row = BUILDS[type];
    if (!row) throw new Error(`Não há no catálogo: ${type}`);
    const b: Building = {
      fed: false,
      fedT: 0,
      lvl: 0,
      ...opts,
      id: takeId(opts.id),
      type,
      x,
      z,
      rot,
      obs: [],
    };
    showBuilding(b, row.setup ? row.setup(b, opts) : setUpPen(b));
    buildings.push(b);
    clearMeadow(footprint(type, x, z, rot), true);
    buildObs.push(...b.obs);
    housing();
    return b;
  },
);

/** Removes a building from the farm. Its record stays unchanged. */
export const removeBuilding = hook((b: Building): void => {
  b.group?.removeFromParent();
  dropObs(b);
  const ref = `:${b.id}`;
  for (let i = spots.length - 1; i >= 0; i--) {
    // construction sites share these ids, so no other spot ends with this one
    if (spots[i]?.id.endsWith(ref)) spots.splice(i, 1);
  }
  const at = buildings.indexOf(b);
  if (at < 0) return;
  buildings.splice(at, 1);
  clearMeadow(footprint(b.type, b.x, b.z, b.rot), false);
});

/** Removes a building's colliders, before it disappears or gets new ones. */
export function dropObs({ obs }: Building): void {
  for (const o of obs) {
    const at = buildObs.indexOf(o);
    if (at >= 0) buildObs.splice(at, 1);
  }
}

/** Called after a building has been moved, so that its animals and workers follow. */
export const buildingMoved = hook((_b: Building): void => {});

/** Moves a building. Returns its new record, with the same id. */
export function relocateBuilding(b: Building, x: number, z: number, rot: number): Building {
  if (buildings.includes(b)) removeBuilding(b);
  const kept = Object.fromEntries(KEPT.map((field) => [field, b[field]]));
  const moved = addBuilding(b.type, x, z, rot, { ...kept, id: b.id });
  buildingMoved(moved);
  return moved;
}

export function clearBuildings(): void {
  for (const b of [...buildings]) removeBuilding(b);
}

/** Rows: [id, type, x, z, quarter turns, fed, level, seconds since feeding]. */
export const buildingsSection = section({
  read: v.pipe(
    rows(v.tuple([...STANDS, or(flag, false), or(whole(), 0), or(real(0), 0)])),
    v.transform(onLand),
  ),
  write: () => buildings.map(savedBuilding),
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
export const savedBuilding = (b: Building) => [
  b.id,
  b.type,
  b.x,
  b.z,
  b.rot,
  b.fed ? 1 : 0,
  b.lvl,
  Math.round(b.fedT),
];

export const nextIdSection = section({
  read: whole(1),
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
