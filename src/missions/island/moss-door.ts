import { Group } from 'three';
import { game } from '../../engine/core/game';
import { add, addGroup } from '../../engine/core/meshes';
import { distanceToPath, isNear, type Pos } from '../../engine/core/points';
import { ball, gBox, gCyl } from '../../engine/core/shapes';
import { scene } from '../../engine/core/stage';
import { mergeModel } from '../../engine/models/merge';
import { PLANT_MATERIAL_SETTINGS, sharedMaterials, smooth } from '../../engine/models/palette';
import { queueWorldBuild } from '../../engine/world/build';
import { clearGround } from '../../engine/world/clear-ground';
import { obstacles } from '../../engine/world/colliders';
import { spots } from '../../engine/world/spots';
import { foliageGeometry, rockGeometry } from '../../engine/world/wild-shapes';
import { toast } from '../../farm/page';
import { distanceToPlayer } from '../../farm/player';
import { SPOT_KINDS } from '../../farm/use';
import { entrarCais } from '../../places/cove/cove';
import { AREA } from '../../places/inner/areas';
import { preloadArea } from '../../places/inner/world';
import { VIZ, vizAng, vizClear, vizL2W } from '../../places/neighbours/neighbours';
import { falaGuest } from '../../places/neighbours/tonico';
import { isMissionDone, playerMissions } from '../../places/story/mission';
import { campDoorPos } from '../chain/signs';

// A door under moss, behind the bushes at Tonico's place, leads to the hidden cove. Coordinates are relative to
// Tonico's place, in metres, as `vizL2W` expects them: he lives at 0, 0 and faces +z.

/** Tonico's way to the door: out at the front, then along the fence into the scrub behind his place. */
const CAMP_PATH = [
  [0, 0.6],
  [0, 6.8],
  [8.8, 6.8],
  [9.5, -7.8],
] as const;
/** Position of the door. */
const CAMP_DOOR = [9.5, -10] as const;
/** Where the player stands to open the door. */
const DOOR_USE_POINT = [9.5, -8.1] as const;

const tonicoSite = VIZ.find(({ id }) => id === 'tonico');
const toFarmPosition = ([x, z]: readonly [number, number]): Pos =>
  tonicoSite ? vizL2W(tonicoSite, x, z) : { x, z };

/** Tonico's way to the door, in the farm's coordinates. */
export const wayToDoor = () => CAMP_PATH.map(toFarmPosition);
campDoorPos.answer(() => toFarmPosition(DOOR_USE_POINT));

// --- model ---

const doorMaterials = sharedMaterials(
  {
    stone: [0x6f6a60, { vertexColors: true, flatShading: true }],
    paleStone: [0x8a8478, { flatShading: true, roughness: 0.95 }],
    moss: [0x4f7a32, { vertexColors: true, flatShading: true, ...PLANT_MATERIAL_SETTINGS }],
    lightMoss: [0x6a9442, { vertexColors: true, flatShading: true, ...PLANT_MATERIAL_SETTINGS }],
    plank: [0x6b4426],
    batten: [0x4a2e18],
    iron: [0x3a3a40, { metalness: 0.5, roughness: 0.5 }],
  },
  smooth,
);

/** Stones around the door: radius, then position. */
const DOOR_STONES = [
  [2.1, 0, 0.5, -1.5],
  [1.3, -1.75, 0.45, -0.5],
  [1.1, 1.7, 0.4, -0.45],
] as const;

/** Builds the model: an old door between stones, nearly overgrown. */
function buildMossDoor(): Group {
  const group = new Group();
  const materials = doorMaterials();
  DOOR_STONES.forEach(([radius, ...position], i) => {
    const stone = add(group, rockGeometry(), materials.stone, ...position);
    stone.scale.set(radius, 0.95 * radius, radius);
    stone.rotation.set(0.3 * i, 1.9 * i + 0.6, 0);
    // the moss is the same stone again, raised a little, so that it shows only on top
    const [x, y, z] = position;
    const moss = add(
      group,
      rockGeometry(),
      i % 2 ? materials.lightMoss : materials.moss,
      x,
      y + 0.17 * radius,
      z,
      false,
    );
    moss.scale.set(0.9 * radius, 0.84 * radius, 0.9 * radius);
    moss.rotation.copy(stone.rotation);
  });

  const doorLeaf = addGroup(group, [0, 0, 0.72]);
  add(doorLeaf, gBox(1.3, 2, 0.18), materials.plank, 0, 1, 0);
  for (const x of [-0.33, 0, 0.33])
    add(doorLeaf, gBox(0.04, 1.96, 0.02), materials.batten, x, 1, 0.095);
  for (const y of [0.45, 1.55]) add(doorLeaf, gBox(1.32, 0.12, 0.22), materials.iron, 0, y, 0);
  add(doorLeaf, ball(0.075), materials.iron, 0.45, 1, 0.15);
  for (const side of [-1, 1])
    add(doorLeaf, gBox(0.22, 2.2, 0.34), materials.batten, 0.76 * side, 1.1, 0);
  add(doorLeaf, gBox(1.95, 0.24, 0.42), materials.batten, 0, 2.2, 0);
  const mossTuft = add(doorLeaf, foliageGeometry(), materials.moss, 0, 2.36, 0);
  mossTuft.scale.set(1, 0.2, 0.36);

  for (const [x, length] of [
    [-0.78, 0.9],
    [-0.5, 0.4],
    [0.35, 0.55],
    [0.72, 1.1],
  ] as const) {
    add(doorLeaf, gBox(0.06, length, 0.03), materials.lightMoss, x, 2.3 - length / 2, 0.23);
    add(doorLeaf, foliageGeometry(), materials.lightMoss, x, 2.3 - length, 0.24).scale.setScalar(
      0.09,
    );
  }

  // flat stones that lead to the door
  for (const [x, z, radius] of [
    [0.05, 1.35, 0.5],
    [-0.2, 2.2, 0.42],
    [0.2, 2.95, 0.36],
  ] as const) {
    const slab = add(group, gCyl(1, 1.08, 0.08, 8), materials.paleStone, x, 0.04, z, false);
    slab.scale.set(radius, 1, 0.8 * radius);
    slab.rotation.y = 3 * z;
  }
  return group;
}

/** Radius of the collider around door and stones, in metres. */
const DOOR_COLLIDER_RADIUS = 2.3;

queueWorldBuild(() => {
  if (!tonicoSite) return;
  const door = mergeModel(buildMossDoor());
  const { x, z } = toFarmPosition(CAMP_DOOR);
  door.position.set(x, 0, z);
  door.rotation.y = vizAng(tonicoSite);
  scene.add(door);
  obstacles.push({ x, z, radius: DOOR_COLLIDER_RADIUS });
  spots.push({
    id: 'cais_porta',
    ...toFarmPosition(DOOR_USE_POINT),
    radius: 2,
    label: 'Porta de musgo',
    hint: () => (campPortaAberta() ? 'Entrar no cais escondido' : 'Trancada por dentro'),
  });
  campClear();
});

/** Distance in metres from Tonico's way within which nothing grows. */
const WAY_CLEARANCE = 2.6;
/** Distance in metres from the door within which nothing grows. */
const DOOR_CLEARANCE = 4.5;

/** Removes plants from Tonico's way to the door. */
function campClear(): void {
  const door = toFarmPosition(CAMP_DOOR);
  const path = [...wayToDoor(), door].map(({ x, z }) => [x, z] as const);
  clearGround(
    ({ x, z }) => isNear(door, x, z, DOOR_CLEARANCE) || distanceToPath(x, z, path) < WAY_CLEARANCE,
  );
}
vizClear.after(campClear);

// --- opening the door ---

/** True if the player may open the door: the journey to the island has begun. */
export const campPortaAberta = () => isMissionDone('ilha') || playerMissions.missao?.id === 'ilha';

/** Opens the moss door, or tells the player why it stays closed. */
function caisPorta(): void {
  if (falaGuest()) toast('Só quem cuida da fazenda abre essa porta.');
  else if (campPortaAberta()) entrarCais();
  else {
    toast('Uma porta coberta de musgo, trancada por dentro. O que será que tem atrás dela?');
  }
}
SPOT_KINDS.cais_porta = { use: caisPorta, buttonLabel: 'Abrir', body: { radius: 1, height: 2.2 } };

/** Distance in metres from the door at which the cove is loaded. */
const PRELOAD_DISTANCE = 16;

/** Loads the cove when the player comes near, so that the door opens without a delay. */
export function preloadCove(): void {
  if (game.state !== 'playing' || !campPortaAberta()) return;
  if (distanceToPlayer(toFarmPosition(DOOR_USE_POINT)) < PRELOAD_DISTANCE)
    void preloadArea(AREA.cais);
}
