import { DoubleSide, Fog, HemisphereLight, MeshLambertMaterial, Scene } from 'three';
import { lightIntensity } from '../../engine/core/colours';
import { mulberry32 } from '../../engine/core/random';
import { touch } from '../../shell/controls/touch';
import type { Person } from '../wire';
import { mapCamera } from './camera';
import { bridgeGeometry, createGround } from './ground';
import {
  createGroundImage,
  type GroundImage,
  markCircle,
  markPath,
  TRAIL_CHANNEL,
  WATER_CHANNEL,
  YARD_CHANNEL,
} from './ground-texture';
import { CASTLE_LEVEL, farmModels } from './houses';
import {
  addInstance,
  buildInstanceMeshes,
  createInstancedObjects,
  disposeInstancedObjects,
  type InstancedObjects,
} from './instances';
import { type Lot, type MapPlan, planMap, TRAIL_DISTANCE } from './plan';
import { createRenderer, disposeMap, disposeRenderer, showMap } from './renderer';
import { makeSun } from './shadow';
import { type MapHouse, mapa } from './state';
import { matrixOnGround, plantGeometries, plantWoods } from './woods';
import './hook-answers';

export { disposeRenderer };

const HAZE_COLOUR = 0xf3dcb6;

/** Builds and shows the map of these people's farms; false if it can't be drawn. */
export function buildMap(people: readonly Person[]): boolean {
  if (!createRenderer()) return false;
  disposeMap();
  const plan = planMap(people.length);
  const orderedPeople = moveDeveloperToBackRow(people.slice(0, plan.farmCount), plan.lots);
  const instancedObjects = createInstancedObjects();
  const groundImage = drawPaths(plan);
  mapa.farms = orderedPeople.map((owner, i) =>
    addFarm(instancedObjects, groundImage, owner, plan.lots[i] as Lot),
  );
  mapa.isLargerThanScreen = plan.villageCount > 1 || plan.columnCount > (touch.on ? 3 : 4);
  for (const { x, z } of plan.bridges)
    addInstance(instancedObjects, bridgeGeometry(), matrixOnGround(x, z, 1, 0.08));
  plantWoods(instancedObjects, groundImage, plan, mulberry32(7));

  const scene = new Scene();
  const fog = new Fog(HAZE_COLOUR);
  scene.fog = fog;
  scene.background = fog.color;
  const sun = makeSun();
  const { x0, x1, z0, z1 } = plan;
  const { mesh, textures } = createGround(
    groundImage,
    (x0 + x1) / 2,
    (z0 + z1) / 2,
    x1 - x0,
    z1 - z0,
  );
  // by default, only faces turned away from the sun throw shadows, but `prepareForMap` has removed many of these
  const material = new MeshLambertMaterial({ vertexColors: true, shadowSide: DoubleSide });
  const shadowReceivers = new Set([
    ...farmModels().map((farm) => farm?.geometry),
    bridgeGeometry(),
  ]);
  buildInstanceMeshes(instancedObjects, material, (geometry) => shadowReceivers.has(geometry));
  scene.add(
    new HemisphereLight(0xd6ecff, 0x8a9a5f, lightIntensity(0.62)),
    sun,
    sun.target,
    mesh,
    instancedObjects.group,
  );

  initializeMapCamera(plan);
  showMap({
    scene,
    fog,
    sun,
    instancedObjects,
    dispose: () => {
      disposeInstancedObjects(instancedObjects);
      for (const resource of [...textures, mesh.geometry, mesh.material, material, sun]) {
        (resource as { dispose(): void }).dispose();
      }
      mapa.farms = [];
    },
  });
  return true;
}

/**
 * Moves the developer's farm to a back row, because in the front row the castle would hide the farm behind it: swaps it
 * with the nearest farm that isn't the player's own.
 */
export function moveDeveloperToBackRow(people: readonly Person[], lots: readonly Lot[]): Person[] {
  const orderedPeople = [...people];
  const developerIndex = orderedPeople.findIndex(
    ({ dev: isDeveloper, eu: isOwn }) => isDeveloper && !isOwn,
  );
  if (developerIndex < 0 || lots[developerIndex]?.isInBackRow) return orderedPeople;
  for (let offset = 1; offset < orderedPeople.length; offset++) {
    const otherIndex = [developerIndex + offset, developerIndex - offset].find(
      (i) => orderedPeople[i] && !orderedPeople[i]?.eu && lots[i]?.isInBackRow,
    );
    if (otherIndex === undefined) continue;
    [orderedPeople[developerIndex], orderedPeople[otherIndex]] = [
      orderedPeople[otherIndex] as Person,
      orderedPeople[developerIndex] as Person,
    ];
    break;
  }
  return orderedPeople;
}

function drawPaths(plan: MapPlan): GroundImage {
  const groundImage = createGroundImage(plan);
  for (const points of plan.trails) markPath(groundImage, TRAIL_CHANNEL, points, 2.6);
  for (const points of plan.brooks) markPath(groundImage, WATER_CHANNEL, points, 3.6);
  return groundImage;
}

/** Adds a person's farm to the map, on its lot. */
function addFarm(
  instancedObjects: InstancedObjects,
  groundImage: GroundImage,
  owner: Person,
  lot: Lot,
): MapHouse {
  const { x, z, isInBackRow } = lot;
  const level = owner.dev ? CASTLE_LEVEL : Math.min(4, Math.max(1, owner.casa));
  const model = farmModels()[level];
  if (!model) throw new Error(`Não há fazenda de nível ${level}`);
  addInstance(instancedObjects, model.geometry, matrixOnGround(x, z));
  markCircle(groundImage, YARD_CHANNEL, x, z + 1, 7);
  for (let distance = 2; distance < TRAIL_DISTANCE; distance += 0.5)
    markCircle(groundImage, TRAIL_CHANNEL, x, z + distance, 0.65);

  const { trees, pines, flowers } = plantGeometries();
  const addPlantAt = (geometry = trees[0], dx = 0, dz = 0, size = 1) => {
    if (geometry) addInstance(instancedObjects, geometry, matrixOnGround(x + dx, z + dz, size, dx));
  };
  if (level === CASTLE_LEVEL) {
    addPlantAt(pines[0], 4.9, -2.4, 0.9);
    addPlantAt(pines[1], 2, -3.6, 0.7);
    addPlantAt(flowers, -4.9, 1.6);
    addPlantAt(flowers, 4.9, 2.2);
    addPlantAt(flowers, -1.8, 5.2);
  } else if (level > 2) {
    addPlantAt(flowers, 3.6, 1.9);
    addPlantAt(flowers, -3.6, 5.4);
    addPlantAt(trees[0], 4.8, -1.5, 0.7);
  }
  return {
    x,
    z,
    owner,
    namePlateY: model.namePlateY,
    namePlateX: x + model.namePlateX,
    namePlateZ: z + model.namePlateZ,
    // the castle's name plate is higher, and needs more room above
    cameraTargetZ: lot.cameraTargetZ - (level === CASTLE_LEVEL && isInBackRow ? 2.5 : 0),
  };
}

/**
 * Points the camera at the first farm, which is the player's own. If a castle is near, the target is chosen so that its
 * name plate is visible, too.
 */
function initializeMapCamera({ lots, cameraTargetZ }: MapPlan) {
  const [firstFarm] = mapa.farms;
  const nearbyHouses = mapa.farms.filter(
    (house) => firstFarm && Math.abs(house.cameraTargetZ - firstFarm.cameraTargetZ) <= 3,
  );
  mapCamera.target = {
    x: firstFarm?.x ?? 0,
    z: Math.min(
      ...nearbyHouses.map((house) => house.cameraTargetZ),
      firstFarm?.cameraTargetZ ?? cameraTargetZ,
    ),
  };
  const lotXs = lots.map(({ x }) => x);
  const cameraTargetZs = lots.map((lot) => lot.cameraTargetZ);
  mapCamera.limits = {
    x0: Math.min(...lotXs) - 4,
    x1: Math.max(...lotXs) + 4,
    z0: Math.min(...cameraTargetZs) - 6,
    z1: Math.max(...cameraTargetZs) + 6,
  };
}
