/*
 * Puts the entrance of the hidden forest on the farm: a door in a mossy mound, with its obstacle,
 * its spot for the player and cleared ground around it. The model is built in its own coordinates,
 * with the front towards positive z, and then moved to `PORTA` and turned by `DOOR_YAW`.
 * `pointBeforeDoor` uses the same angle, so points calculated with it stay in front of the door. A
 * separate step in `FRAME_STEPS` has the forest loaded as soon as the player comes near.
 */
import { Group, Sprite, SpriteMaterial } from 'three';
import { game } from '../../engine/core/game';
import { add, addGroup } from '../../engine/core/meshes';
import { gBox, gCyl, torusGeometry } from '../../engine/core/shapes';
import { scene } from '../../engine/core/stage';
import { FRAME_STEPS } from '../../engine/core/steps';
import { glowMaterialSettings } from '../../engine/models/lamp';
import { mergeModel } from '../../engine/models/merge';
import { PLANT_MATERIAL_SETTINGS, sharedMaterials, smooth } from '../../engine/models/palette';
import { queueWorldBuild } from '../../engine/world/build';
import { clearGround } from '../../engine/world/clear-ground';
import { obstacles } from '../../engine/world/colliders';
import { spots } from '../../engine/world/spots';
import { foliageGeometry, rockGeometry } from '../../engine/world/wild-shapes';
import { distanceToPlayer } from '../../farm/player';
import { AREA } from '../inner/areas';
import { preloadArea } from '../inner/world';
import { PORTA, portaSub } from '../story/old-door';
import { buildMushroom } from './mushrooms';

/** Direction of the old door in radians: it faces the middle of the farm. */
const DOOR_YAW = Math.atan2(-PORTA.x, -PORTA.z);

/** Returns the point in front of the old door at this distance, in metres. */
export const pointBeforeDoor = (distance: number) => ({
  x: PORTA.x + distance * Math.sin(DOOR_YAW),
  z: PORTA.z + distance * Math.cos(DOOR_YAW),
});

/**
 * The materials with `vertexColors` suit only geometries that carry colours, here the rocks and
 * the foliage. A plain box without them would turn black.
 */
const doorMaterials = sharedMaterials(
  {
    grey: [0x8d8a84, { vertexColors: true, flatShading: true }],
    dim: [0x78756e, { vertexColors: true, flatShading: true }],
    moss: [0x5a8f42, { vertexColors: true, flatShading: true, ...PLANT_MATERIAL_SETTINGS }],
    frame: [0x3f2a1a],
    plank: [0x6a4426],
    groove: [0x4a2e18],
    iron: [0x34353a, { metalness: 0.45, roughness: 0.5 }],
    vine: [0x4f8a3a, PLANT_MATERIAL_SETTINGS],
    glass: [0xbfe8ff, { emissive: 0x7fcfff, emissiveIntensity: 1.2 }],
  },
  smooth,
);

/** Rocks behind the door: radius, x, y, z and colour. */
const ROCKS = [
  [2.7, 0, 1.2, -2.5, 'grey'],
  [1.9, -2.2, 0.8, -1.3, 'dim'],
  [1.9, 2.2, 0.8, -1.4, 'grey'],
  [2.2, -1.2, 1.9, -2.7, 'dim'],
  [2.2, 1.5, 1.7, -2.9, 'grey'],
] as const;

/** Builds an old door in a mound of mossy rocks. */
function buildOldDoor(): Group {
  const group = new Group();
  const materials = doorMaterials();
  ROCKS.forEach(([radius, x, y, z, colour], i) => {
    const rock = add(group, rockGeometry(), materials[colour], x, y, z);
    rock.scale.set(radius, 0.95 * radius, radius);
    rock.rotation.set(0.25 * i, 1.3 * i, 0);
    // moss: the same rock again in green, slightly smaller and higher, so that it only shows on top
    const moss = add(group, rockGeometry(), materials.moss, x, y + 0.05 * radius, z, false);
    // At the top the moss reaches 0.92 + 0.05 = 0.97 of the radius against 0.95 for the rock, so
    // it shows there. At the sides it has 0.95 against 1 and stays hidden. Both need the same
    // rotation, or their bumps would not coincide.
    moss.scale.set(0.95 * radius, 0.92 * radius, 0.95 * radius);
    moss.rotation.copy(rock.rotation);
  });

  // The layers are stacked towards the front: the frame ends at z = 0.19, the planks at 0.25, the
  // grooves at 0.26 and the iron bands at 0.277. Surfaces in the same plane would flicker, so keep
  // these small differences.
  add(group, gBox(1.5, 2.3, 0.18), materials.frame, 0, 1.15, 0.1);
  add(group, gBox(1.3, 2.15, 0.1), materials.plank, 0, 1.09, 0.2);
  for (let i = -2; i <= 2; i++)
    add(group, gBox(0.03, 2.1, 0.02), materials.groove, 0.22 * i, 1.09, 0.25);
  for (const y of [0.4, 1.1, 1.8]) add(group, gBox(1.32, 0.12, 0.03), materials.iron, 0, y, 0.262);
  add(group, gBox(0.2, 0.3, 0.04), materials.iron, 0.42, 1.02, 0.28);
  add(group, torusGeometry(0.1, 0.022, 16), materials.iron, 0.42, 0.98, 0.33);
  for (const side of [-1, 1])
    add(group, gBox(0.28, 2.45, 0.34), materials.groove, 0.88 * side, 1.22, 0.16);
  add(group, gBox(2.25, 0.3, 0.42), materials.groove, 0, 2.52, 0.18);

  for (let i = 0; i < 6; i++) {
    const x = -0.95 + 0.36 * i;
    // The lengths are 0.45, 0.75, 1.05, 1.35, 0.45 and 0.75. Half the length is subtracted from
    // 2.66 below, so that the vines share their upper end however long they are.
    const length = 0.45 + 0.3 * ((i * 5) % 4);
    const vine = add(group, gBox(0.07, length, 0.03), materials.vine, x, 2.66 - length / 2, 0.41);
    vine.rotation.z = 0.08 * ((i % 3) - 1);
    const leaf = add(group, foliageGeometry(), materials.moss, x, 2.68, 0.22);
    leaf.scale.set(0.3, 0.13, 0.25);
    add(group, foliageGeometry(), materials.moss, x + 0.03, 2.66 - length, 0.42).scale.setScalar(
      0.09,
    );
  }

  // The lamp's arm reaches back into the right-hand post. The first glow in the world build
  // repeats this position by hand, so move both together.
  const lamp = addGroup(group, [0.98, 2.06, 0.52]);
  add(lamp, gBox(0.05, 0.05, 0.34), materials.iron, 0, 0.26, -0.14);
  add(lamp, gCyl(0.02, 0.13, 0.09, 10), materials.iron, 0, 0.16, 0);
  add(lamp, gCyl(0.09, 0.1, 0.24, 10), materials.glass, 0, 0, 0);
  add(lamp, gCyl(0.12, 0.12, 0.04, 10), materials.iron, 0, -0.14, 0);
  return group;
}

/** Distances from the door in metres: no trees grow within the first one, and no rocks lie within the second. */
const MIN_TREE_AND_ROCK_DISTANCES = [9, 8] as const;

queueWorldBuild(() => {
  const door = mergeModel(buildOldDoor());
  for (const [x, z, size] of [
    [-1.25, 0.75, 1.1],
    [-1.6, 0.5, 0.7],
  ] as const) {
    // Mushrooms and glows are added after the merge, as children of the door. Their positions are
    // therefore relative to it and turn with it.
    const mushroom = buildMushroom();
    mushroom.position.set(x, 0, z);
    mushroom.scale.setScalar(size);
    door.add(mushroom);
  }
  for (const [x, y, z, size] of [
    [0.98, 2.06, 0.6, 1.9],
    [-1.4, 0.4, 0.8, 1.6],
  ] as const) {
    const glowSprite = new Sprite(
      new SpriteMaterial({ ...glowMaterialSettings(), color: 0x5ab0ff, opacity: 0.5 }),
    );
    glowSprite.position.set(x, y, z);
    glowSprite.scale.setScalar(size);
    door.add(glowSprite);
  }
  door.position.set(PORTA.x, 0, PORTA.z);
  door.rotation.y = DOOR_YAW;
  scene.add(door);
  // This rectangle is in world coordinates and follows neither `PORTA` nor the door's angle, so it
  // must be changed by hand if the door moves.
  obstacles.push({ rect: true, x0: 18.6, x1: 25.4, z0: -61.8, z1: -58.2 });
  spots.push({
    id: 'porta_velha',
    ...pointBeforeDoor(1.6),
    radius: 1.8,
    label: 'Porta velha',
    hint: portaSub,
  });
  // At 8.5 metres from the door, for example, the test is true for a tree and false for a rock.
  clearGround(
    ({ x, z }, isRock) =>
      Math.hypot(x - PORTA.x, z - PORTA.z) < MIN_TREE_AND_ROCK_DISTANCES[isRock ? 1 : 0],
  );
});

/** Distance from the door in metres at which the forest is built in advance. */
const PRELOAD_DISTANCE = 16;

// Within range this calls `preloadArea` again each time the step runs, so repeated calls have to
// be cheap. Nothing waits for the result.
FRAME_STEPS['porta velha'] = () => {
  if (game.state !== 'playing' || distanceToPlayer(PORTA) > PRELOAD_DISTANCE) return;
  void preloadArea(AREA.bosque);
};
