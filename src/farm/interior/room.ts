import { Color, DirectionalLight, type Group, HemisphereLight, PointLight, Scene } from 'three';
import { lightIntensity } from '../../engine/core/colours';
import { game } from '../../engine/core/game';
import { hook } from '../../engine/core/hook';
import { clamp, lerp } from '../../engine/core/maths';
import { once } from '../../engine/core/once';
import { view } from '../../engine/core/page';
import { setFields } from '../../engine/core/set';
import { camera, shadowLights, stage } from '../../engine/core/stage';
import { runLater } from '../../engine/core/timers';
import { scenes } from '../../engine/effects/scenes';
import { positionInRoom, roomFurnishings } from '../../engine/models/room/plan';
import { ARROW_Y, paintPlaque } from '../../engine/models/room/plaque';
import { buildRoomModel, PLAQUE_X } from '../../engine/models/room/room';
import { POT_Y } from '../../engine/models/room/stove';
import { pushRect } from '../../engine/world/colliders';
import type { Rect } from '../../engine/world/land';
import type { Spot } from '../../engine/world/spots';
import { HOUSE_MAX, house, houseChanged, houseL, lvlOk, nextHouseLevel } from '../house';
import { PLACE_GETTERS, type Place } from '../place';
import { isInHouse, player } from '../player';
import { bedHint } from '../sleep';
import { isCooking, stove, stovePos, stoveText } from './stove';
import { addOutsideView, updateOutsideColours } from './window-view';

/**
 * The room inside the house: its model, and half its width and depth in metres. Its centre is (0, 0) in a scene of its
 * own.
 */
const roomState = {
  halfWidth: 0,
  halfDepth: 0,
  model: null as ReturnType<typeof buildRoomModel> | null,
};

/** Spots in the house. Where the areas of two overlap, a click uses the first. */
export const roomSpots: Spot[] = [];
/** Obstacles in the house. */
const roomObs: Rect[] = [];

/** Called after the house has been furnished, so that other modules can add furniture, obstacles and spots. */
export const houseFurnished = hook(
  (
    _group: Group,
    _halfSize: { halfWidth: number; halfDepth: number },
    _obstacles: Rect[],
    _spots: Spot[],
  ): void => {},
);

const AMBIENT_LIGHT_COLOURS = { day: new Color(0xfff6e6), night: new Color(0xc9c4ee) };

/** Creates the scene of the room, with its lights. */
const roomSceneWithLights = once(() => {
  const roomScene = new Scene();
  roomScene.background = new Color(0x1a120c);
  const lamp = new PointLight(0xffc48c);
  lamp.position.set(0, 3.2, 0.5);
  lamp.decay = 1.5;
  const sunlight = new DirectionalLight(0xfff1d6, lightIntensity(0.35));
  sunlight.position.set(-3, 9, 5);
  sunlight.castShadow = true;
  sunlight.shadow.mapSize.setScalar(1024);
  sunlight.shadow.radius = 3;
  sunlight.shadow.bias = -0.0008;
  setFields(sunlight.shadow.camera, { left: -9, right: 9, top: 7, bottom: -7, near: 1, far: 22 });
  const ambientLight = new HemisphereLight(0xfff0d8, 0x5a4430, lightIntensity(0.55));
  roomScene.add(ambientLight, lamp, sunlight);
  shadowLights.push(sunlight);
  scenes.push(roomScene);
  return { roomScene, lamp, sunlight, ambientLight };
});

/** Furnishes the house for its present level, and moves a player who is inside back within the new walls. */
export function furnishHouse(): void {
  const { roomHalfSize } = houseL();
  const [halfWidth, halfDepth] = roomHalfSize;
  paintPlaque(house.lvl, HOUSE_MAX);
  roomState.model?.group.removeFromParent();
  const model = buildRoomModel(house.lvl, roomHalfSize);
  setFields(roomState, { halfWidth, halfDepth, model });
  const { roomScene, lamp } = roomSceneWithLights();
  lamp.distance = 16 + 3 * (house.lvl - 2);
  roomScene.add(model.group);
  addOutsideView(roomScene, house.lvl, roomHalfSize);

  const furnishings = roomFurnishings(house.lvl, roomHalfSize);
  roomObs.length = 0;
  for (const { collider } of furnishings) if (collider) roomObs.push(collider);
  roomObs.push({
    x0: PLAQUE_X - 0.85,
    x1: PLAQUE_X + 0.85,
    z0: -halfDepth - 0.2,
    z1: -halfDepth + 0.55,
  });
  const stoveModel = furnishings.find(({ kind }) => kind === 'stove');
  if (stoveModel) setFields(stovePos, { x: stoveModel.x, z: stoveModel.z });
  const bed = furnishings.find(({ kind }) => kind === 'bed');

  roomSpots.length = 0;
  roomSpots.push(
    {
      id: 'quadro',
      ...positionInRoom([PLAQUE_X, '-', -2.5, 'back'], roomHalfSize),
      radius: 1,
      label: 'Subir de nível',
      hint: 'Ver o nível da casa e fazer a reforma',
      body: { radius: 0.9, height: 2.6, position: { x: PLAQUE_X, z: 0.2 - halfDepth } },
    },
    {
      id: 'fogao',
      ...positionInRoom([4.1, 'right', -1.85, 'back'], roomHalfSize),
      radius: 1,
      label: 'Fogão',
      hint: stoveText,
      body: { radius: 0.9, height: 1.6, position: stovePos },
    },
    {
      id: 'cama',
      ...positionInRoom([-3.5, 'left', -1.3, 'back'], roomHalfSize),
      radius: 1.5,
      label: 'Cama',
      hint: bedHint,
      ...(bed && { body: { radius: 1, height: 1.9, position: { x: bed.x, z: bed.z } } }),
    },
    {
      id: 'porta',
      ...positionInRoom([0, '-', 3.15, 'front'], roomHalfSize),
      radius: 1,
      label: 'Porta',
      hint: 'Sair de casa',
    },
  );
  houseFurnished(model.group, { halfWidth, halfDepth }, roomObs, roomSpots);
  if (isInHouse()) {
    player.pos.x = clamp(player.pos.x, 0.5 - halfWidth, halfWidth - 0.5);
    player.pos.z = clamp(player.pos.z, 0.5 - halfDepth, halfDepth - 0.3);
  }
}

/** Seconds between two steps of `prepareHouse`, because each can block a slow phone for a moment. */
const PREPARATION_STEP_DELAY = 0.25;

/**
 * Builds the inside of the house and compiles its shaders before the player enters, including those for the player's
 * model.
 */
export function prepareHouse(): void {
  const { roomScene } = roomSceneWithLights();
  const steps = [
    () => addOutsideView(roomScene, house.lvl, houseL().roomHalfSize),
    () => roomState.model || furnishHouse(),
    () => void stage.renderer?.compileAsync(roomScene, camera),
    () => player.rig && void stage.renderer?.compileAsync(player.rig.root, camera, roomScene),
  ];
  for (const [i, step] of steps.entries()) runLater(i * PREPARATION_STEP_DELAY, step);
}

// only needed while the player is inside: otherwise the house is furnished when they enter
houseChanged.after(() => isInHouse() && furnishHouse());

/** Half the width of the doorway, in metres. */
const HALF_DOORWAY_WIDTH = 1.1;

/** Called when the player has walked out through the doorway. */
export const playerWalkedOut = hook((): void => {});

/** Bounces per second of the arrow that tells the player to upgrade the house. */
const ARROW_BOUNCE_FREQUENCY = 1.6;

/** The room inside the house, as a place that the player can enter. */
export const housePlace: Place = {
  placeType: 1,
  areaIndex: 0, // tells apart the areas beyond the farm; always 0 for the house
  getScene: () => roomSceneWithLights().roomScene,
  getEntrance: () => ({ x: 0, z: roomState.halfDepth - 0.8, yaw: Math.PI }),
  onEnter: furnishHouse,
  getSpots: () => roomSpots,
  nothingNearbyText: 'Chegue perto do fogão, da cama ou da porta.',

  keepInside: (pos, radius) => {
    const { halfWidth, halfDepth } = roomState;
    const isAtDoor = Math.abs(pos.x) < HALF_DOORWAY_WIDTH;
    pos.x = clamp(pos.x, 0.45 - halfWidth, halfWidth - 0.45);
    pos.z = clamp(pos.z, 0.45 - halfDepth, halfDepth + (isAtDoor ? 0.4 : -0.1));
    for (const obstacle of roomObs) pushRect(pos, radius, obstacle);
    if (pos.z > halfDepth + 0.1) playerWalkedOut();
  },

  // the camera looks in from the open side, and from farther away if the house is larger
  placeCamera: (cameraPosition, lookTarget, zoom) => {
    const { x } = player.pos;
    const distance =
      view.portraitFactor * clamp(zoom, 0.8, 1.15) * (roomState.halfWidth / 5) ** 0.95;
    cameraPosition.set(0.35 * x, 9 * distance, 9.5 * distance);
    // in a low window, the toolbar would cover the doorway
    lookTarget.set(0.35 * x, 0.5, view.height < 480 ? 0.2 : -0.5);
  },

  updateLight: (night, evening) => {
    if (!roomState.model) return;
    updateOutsideColours(night);
    const { glass } = roomState.model;
    glass.emissive.setRGB(
      lerp(0.75, 0.08, night) + 0.25 * evening,
      lerp(0.85, 0.1, night),
      lerp(0.95, 0.28, night),
    );
    glass.color.copy(glass.emissive).multiplyScalar(0.15);
    const { lamp, sunlight, ambientLight } = roomSceneWithLights();
    lamp.intensity = lightIntensity(lerp(0.6, 1.7, night));
    sunlight.intensity = lightIntensity(lerp(0.46, 0.24, night));
    ambientLight.intensity = lightIntensity(lerp(0.72, 0.46, night));
    ambientLight.color.copy(AMBIENT_LIGHT_COLOURS.day).lerp(AMBIENT_LIGHT_COLOURS.night, night);
  },

  animate: () => {
    if (!roomState.model) return;
    const { fire, pot, arrow } = roomState.model;
    const isBurning = isCooking();
    pot.visible = stove.recipe !== null;
    fire.emissiveIntensity = isBurning
      ? 0.8 + 0.3 * Math.sin(8 * game.time)
      : pot.visible
        ? 0.25
        : 0;
    pot.position.y = POT_Y + (isBurning ? 0.02 * Math.abs(Math.sin(9 * game.time)) : 0);
    const phase = (game.time * ARROW_BOUNCE_FREQUENCY) % 1;
    const nextLevel = nextHouseLevel();
    // the arrow appears only if the player can start the next level
    arrow.visible = nextLevel !== null && lvlOk(nextLevel);
    arrow.position.y = ARROW_Y + 0.2 * (phase < 0.35 ? phase / 0.35 : 1 - (phase - 0.35) / 0.65);
  },
};
PLACE_GETTERS[housePlace.placeType] = () => housePlace;
