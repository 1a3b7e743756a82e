import type { Vector3 } from 'three';
import { game } from '../engine/core/game';
import { clamp, damp, lerp, smoothstep } from '../engine/core/maths';
import { isNear, type Pos } from '../engine/core/points';
import { camera } from '../engine/core/stage';
import { distanceToPlayer, player } from '../farm/player';
import { AREA, originOf } from '../places/inner/areas';
import { placeCamera } from '../places/scenery/view';
import { isTalking } from '../places/speech/say';
import { VALE_CASAS, VALE_T, valeE } from './shape';
import type { ValleyTree } from './trees';
import { VV } from './village/residents';

/** Returns a value that rises softly from 0 to 1 while `distance` grows from 0 to `width`. */
const rampUp = (distance: number, width: number) => smoothstep(clamp(distance / width, 0, 1));

/** The camera stands low only if the valley continues for this many metres behind the player. */
const SPACE_BEHIND_PLAYER = 11;

/**
 * Places the camera in the valley. It stands low, so that people, house fronts and the waterfall are in the picture. It
 * rises if a roof or a tree would cover the lower part of the picture, and near the mountain's wall. The higher it must
 * stand, the less `zoom` changes its distance: nearer, a tree would fill the picture, and further away the mountain.
 */
export function placeValleyCamera(
  trees: readonly ValleyTree[],
  cameraPos: Vector3,
  lookAt: Vector3,
  zoom: number,
): void {
  const origin = originOf(AREA.vale);
  const x = player.pos.x - origin.x;
  const z = player.pos.z - origin.z;
  // how low the camera may stand: 0 is the usual height, 1 the lowest except at the tunnel's exit
  const maxCameraLowness = smoothstep(clamp((1 - valeE(x, z + SPACE_BEHIND_PLAYER)) / 0.16, 0, 1));
  // at the tunnel, the camera stands in the gap between the hills, further west than the player
  const tunnelExitNearness =
    rampUp(x - VALE_T.x + 3.5, 3) * rampUp(VALE_T.x + 7 - x, 4) * rampUp(z - 22, 8);
  // 0 in the tunnel, 1 once the player has left it
  const tunnelExitProgress = clamp((VALE_T.z0 + 3 - z) / 4, 0, 1);
  const baseTurn =
    TURN_TO_WATERFALL * tunnelExitNearness * tunnelExitProgress -
    TURN_PAST_ROOF * jewellerHouseNearness(x, z);
  const talkTurn = speakerTurn(baseTurn);
  let turn = baseTurn + talkTurn;
  let cameraLowness = 0;
  let minCoveredHeight = 1;
  // during a conversation, the camera can look from the left or the right: if too much is covered on the first side,
  // tries the other one
  for (
    let extraTurn = talkTurn, sidesToTry = talkTurn ? 2 : 1;
    sidesToTry && minCoveredHeight > MAX_COVERED_HEIGHT;
    sidesToTry--, extraTurn = -extraTurn
  ) {
    findTallThings(trees, x, z, baseTurn + extraTurn);
    for (
      let triedLowness = maxCameraLowness;
      minCoveredHeight > MAX_COVERED_HEIGHT && triedLowness >= 0;
      triedLowness -= LOWNESS_STEP
    ) {
      placeCamera(cameraPos, lookAt, lerp(1, zoom, triedLowness), triedLowness);
      const coveredHeight = measureCoveredHeight(cameraPos, lookAt);
      if (coveredHeight >= minCoveredHeight) continue;
      minCoveredHeight = coveredHeight;
      cameraLowness = triedLowness;
      turn = baseTurn + extraTurn;
    }
  }
  cameraLowness = smoothHeight(cameraLowness);
  placeCamera(
    cameraPos,
    lookAt,
    lerp(1, zoom, cameraLowness * (1 - tunnelExitNearness)),
    lerp(cameraLowness, ARRIVAL_CAMERA_LOWNESS * tunnelExitProgress, tunnelExitNearness),
  );
  lookAt.z -= LOOK_AHEAD_AT_WALL * (1 - maxCameraLowness) * (1 - tunnelExitNearness);
  rotateAround(cameraPos, player.pos, turn);
  rotateAround(lookAt, player.pos, turn);
  if (tunnelExitNearness) {
    const maxZ = lerp(CAMERA_MAX_Z, ARRIVAL_CAMERA_MAX_Z, tunnelExitProgress * tunnelExitNearness);
    const distance = cameraPos.z - player.pos.z;
    const freeDistance = Math.min(distance, maxZ - z);
    cameraPos.z = player.pos.z + freeDistance;
    // the nearer the camera is, the less it looks ahead, because the toolbar would cover the player
    lookAt.lerpVectors(player.pos, lookAt, freeDistance / distance);
  }
}

/** The player's position and the camera's height in the last frame, which `smoothHeight` compares with the new ones. */
const lastFrame = {
  /** Height of the camera: 0 is the usual height, 1 the lowest. */
  cameraLowness: 0,
  /** Game time of that frame, in seconds. */
  time: 0,
  x: 0,
  z: 0,
};

/**
 * Smooths the camera's height. It rises fast, so that nothing hides the player, and sinks slowly, because otherwise it
 * would go up and down all the time among trees.
 */
function smoothHeight(cameraLowness: number): number {
  const { time } = game;
  const { x, z } = player.pos;
  const secondsPassed = time - lastFrame.time;
  const isContinuous = secondsPassed > 0 && secondsPassed < 0.5 && isNear(lastFrame, x, z, 3);
  const changeShare =
    cameraLowness < lastFrame.cameraLowness ? damp(5, secondsPassed) : damp(0.5, secondsPassed);
  lastFrame.cameraLowness = isContinuous
    ? lerp(lastFrame.cameraLowness, cameraLowness, changeShare)
    : cameraLowness;
  lastFrame.time = time;
  lastFrame.x = x;
  lastFrame.z = z;
  return lastFrame.cameraLowness;
}

/** The camera stays north of this z: behind it, the rock over the tunnel would fill the picture. */
const CAMERA_MAX_Z = 53.5;
/** The same once the player has left the tunnel: behind it, the hill beside the tunnel would be in the picture. */
const ARRIVAL_CAMERA_MAX_Z = 45.5;

/** Metres by which the camera looks ahead at the mountain's wall, so that fewer rocks are in the picture. */
const LOOK_AHEAD_AT_WALL = 2.5;

/** Step of the search for the best camera height, as a share of the whole range. */
const LOWNESS_STEP = 0.04;
/** How far up a roof or a tree may reach in the picture: -1 is the lower edge, 0 the middle. */
const MAX_COVERED_HEIGHT = -0.55;
/** Tangent of half the camera's field of view. */
const HALF_VIEW_TANGENT = Math.tan((camera.fov * Math.PI) / 360);

/** The hills on both sides of the tunnel, from north to south: position, half width and height in metres. */
const HILLS = [
  [{ x: -49.5, z: 41 }, 7, 4.8],
  [{ x: -49.5, z: 45 }, 7, 4.8],
  [{ x: -30.5, z: 41 }, 7, 4.8],
  [{ x: -30.5, z: 45 }, 7, 4.8],
  [{ x: -29.5, z: 48 }, 6, 11],
] as const;

/** Tall things between the player and the camera: their distances from the player, and their heights, in metres. */
const tallThings = { count: 0, distances: new Float32Array(16), heights: new Float32Array(16) };

/** Finds the houses, hills and trees between the player and a camera that is turned by `turn` radians. */
function findTallThings(trees: readonly ValleyTree[], x: number, z: number, turn: number): void {
  tallThings.count = 0;
  const cos = Math.cos(turn);
  const sin = Math.sin(turn);
  const addTallThing = (pos: Pos, halfWidth: number, height: number) => {
    const distance = cos * (pos.z - z) - sin * (pos.x - x);
    // things near the camera cover more of the picture, so they count even if they stand further aside
    const relativeOffset =
      Math.abs(cos * (pos.x - x) + sin * (pos.z - z)) / (halfWidth + 0.3 + 0.09 * distance);
    if (
      relativeOffset >= 1 ||
      distance < 0 ||
      distance > 20 ||
      tallThings.count === tallThings.heights.length
    )
      return;
    tallThings.distances[tallThings.count] = distance;
    tallThings.heights[tallThings.count++] = height * Math.sqrt(1 - relativeOffset ** 2);
  };
  for (const house of VALE_CASAS) addTallThing(house, 3.2, 5.1);
  for (const [hill, halfWidth, height] of HILLS) addTallThing(hill, halfWidth, height);
  for (const tree of trees)
    if (tree.state === 'arvore') addTallThing(tree, 1.9 * tree.widthScale, 4.7 * tree.heightScale);
}

/** Returns how far up the picture the tall things reach, on the same scale as MAX_COVERED_HEIGHT. */
function measureCoveredHeight(cameraPos: Vector3, lookAt: Vector3): number {
  const viewSlope = (cameraPos.y - lookAt.y) / (cameraPos.z - lookAt.z);
  let highestPoint = -1;
  for (let i = 0; i < tallThings.count; i++) {
    const distance = cameraPos.z - player.pos.z - (tallThings.distances[i] as number);
    const heightBelowCamera = cameraPos.y - (tallThings.heights[i] as number);
    if (distance < 0.5) {
      if (distance > -3 && heightBelowCamera < 1) return 1; // the camera would be inside a tree's crown
      continue;
    }
    const slope = heightBelowCamera / distance;
    highestPoint = Math.max(
      highestPoint,
      (viewSlope - slope) / (1 + viewSlope * slope) / HALF_VIEW_TANGENT,
    );
  }
  return highestPoint;
}

/** Camera height at the tunnel's exit, as a `cameraLowness`: so low that the buttons don't cover the waterfall. */
const ARRIVAL_CAMERA_LOWNESS = 1.25;
/** Angle in radians by which the camera turns at the tunnel's exit, so that the waterfall is in the picture. */
const TURN_TO_WATERFALL = 0.24;

/** Angle in radians by which the camera turns to look past the roof of the jeweller's house, south of the square. */
const TURN_PAST_ROOF = 0.42;

/**
 * Sideways distance in metres, as seen from the camera, at which the player doesn't cover the person who is talking.
 * The camera turns only if the distance is smaller.
 */
const MIN_SPEAKER_OFFSET = 1.4;
/** Maximum angle in radians by which the camera turns during a conversation. */
const MAX_SPEAKER_TURN = 0.8;
/**
 * Side of the player on which the other person is seen: 1 right, -1 left. It stays the same while both people are in
 * line with the camera, because the camera would swing to and fro otherwise.
 */
let speakerSide = 1;

/**
 * Returns the angle by which the camera turns during a conversation, so that both people are seen side by side. From
 * straight behind, the player would cover the other person.
 */
function speakerTurn(turn: number): number {
  for (const resident of VV.residents) {
    if (!isTalking(resident.speaker) || distanceToPlayer(resident) > 3) continue;
    const rightOffset =
      Math.cos(turn) * (resident.x - player.pos.x) + Math.sin(turn) * (resident.z - player.pos.z);
    if (Math.abs(rightOffset) > 0.2) speakerSide = Math.sign(rightOffset);
    return (
      -speakerSide * MAX_SPEAKER_TURN * Math.max(0, 1 - Math.abs(rightOffset) / MIN_SPEAKER_OFFSET)
    );
  }
  return 0;
}

/**
 * Returns 1 if the player is north-east of the jeweller's house, where its roof would cover them, and 0 away from
 * there, with a soft change between.
 */
function jewellerHouseNearness(x: number, z: number): number {
  return rampUp(x + 4.5, 2.5) * rampUp(4.5 - x, 3.5) * rampUp(z - 23, 5) * rampUp(38 - z, 3);
}

function rotateAround(point: Vector3, { x, z }: Pos, extraTurn: number): void {
  const dx = point.x - x;
  const dz = point.z - z;
  const cos = Math.cos(extraTurn);
  const sin = Math.sin(extraTurn);
  point.x = x + cos * dx - sin * dz;
  point.z = z + sin * dx + cos * dz;
}
