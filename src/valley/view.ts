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

/** Free space in metres that the camera needs behind the player to stand low. */
const CAMERA_ROOM = 11;

/**
 * Places the camera in the valley. It stands low, so that people, house fronts and the waterfall are in the picture. It
 * rises if a roof or a tree would cover the lower part of the picture, and near the mountain's wall.
 */
export function placeValleyCamera(
  trees: readonly ValleyTree[],
  at: Vector3,
  look: Vector3,
  zoom: number,
): void {
  const origin = originOf(AREA.vale);
  const x = player.pos.x - origin.x;
  const z = player.pos.z - origin.z;
  const maxLow = smoothstep(clamp((1 - valeE(x, z + CAMERA_ROOM)) / 0.16, 0, 1));
  const aside = Math.abs(x - VALE_T.x);
  // at the tunnel, the camera stands in the gap between the hills
  const atTunnel = clamp((7 - aside) / 4, 0, 1) * smoothstep(clamp((z - 22) / 8, 0, 1));
  const inTunnel = clamp((VALE_T.z0 + 3 - z) / 4, 0, 1);
  const baseTurn = WATERFALL_TURN * atTunnel * inTunnel - ROOF_TURN * roofNearness(x, z);
  const talkTurn = speakerTurn(baseTurn);
  let turn = baseTurn + talkTurn;
  let low = maxLow;
  let leastCovered = 1;
  // if a roof covers the picture, tries the other side of the person who is talking
  for (
    let extraTurn = talkTurn, sides = talkTurn ? 2 : 1;
    sides && leastCovered > MAX_COVERED;
    sides--, extraTurn = -extraTurn
  ) {
    findTall(trees, x, z, baseTurn + extraTurn);
    for (
      let triedLow = maxLow;
      leastCovered > MAX_COVERED && triedLow >= 0;
      triedLow -= HEIGHT_STEP
    ) {
      placeCamera(at, look, zoom, triedLow);
      const covered = coveredHeight(at, look);
      if (covered >= leastCovered) continue;
      leastCovered = covered;
      low = triedLow;
      turn = baseTurn + extraTurn;
    }
  }
  placeCamera(at, look, zoom, lerp(smoothHeight(low), inTunnel, atTunnel));
  rotateAround(at, player.pos, turn);
  rotateAround(look, player.pos, turn);
  if (atTunnel) at.z = Math.min(at.z, origin.z + CAMERA_MAX_Z);
}

/** Camera height in the last frame (1 is low), its time, and the player's position then. */
const lastCamera = { low: 0, time: 0, x: 0, z: 0 };

/**
 * Smooths the camera's height. It rises fast, so that nothing hides the player, and sinks slowly, because otherwise it
 * would go up and down all the time among trees.
 */
function smoothHeight(low: number): number {
  const { time } = game;
  const { x, z } = player.pos;
  const passed = time - lastCamera.time;
  const goesOn = passed > 0 && passed < 0.5 && isNear(lastCamera, x, z, 3);
  const share = low < lastCamera.low ? damp(5, passed) : damp(0.5, passed);
  lastCamera.low = goesOn ? lerp(lastCamera.low, low, share) : low;
  lastCamera.time = time;
  lastCamera.x = x;
  lastCamera.z = z;
  return lastCamera.low;
}

/** The camera stays north of this z: behind it, the rock over the tunnel would fill the picture. */
const CAMERA_MAX_Z = 53.5;

/** Step of the search for the best camera height, as a share of the whole range. */
const HEIGHT_STEP = 0.04;
/** How far up a roof or a tree may reach in the picture: -1 is the lower edge, 0 the middle. */
const MAX_COVERED = -0.55;
/** Tangent of half the camera's field of view. */
const HALF_VIEW_TANGENT = Math.tan((camera.fov * Math.PI) / 360);

/** The hills on both sides of the tunnel, from north to south: position, half width and height in metres. */
const HILLS = [
  [{ x: -49.5, z: 40 }, 8, 9],
  [{ x: -30.5, z: 41 }, 7, 4.8],
  [{ x: -30.5, z: 45 }, 7, 4.8],
  [{ x: -29.5, z: 48 }, 6, 11],
] as const;

/** Tall things between the player and the camera: their distance from the player, and their height there, in metres. */
const tallThings = { count: 0, behind: new Float32Array(16), high: new Float32Array(16) };

function findTall(trees: readonly ValleyTree[], x: number, z: number, turn: number): void {
  tallThings.count = 0;
  const cos = Math.cos(turn);
  const sin = Math.sin(turn);
  const note = (origin: Pos, wide: number, high: number) => {
    const behind = cos * (origin.z - z) - sin * (origin.x - x);
    // things near the camera look wider
    const aside =
      Math.abs(cos * (origin.x - x) + sin * (origin.z - z)) / (wide + 0.3 + 0.09 * behind);
    if (aside >= 1 || behind < 0 || behind > 20 || tallThings.count === tallThings.high.length)
      return;
    tallThings.behind[tallThings.count] = behind;
    tallThings.high[tallThings.count++] = high * Math.sqrt(1 - aside ** 2);
  };
  for (const house of VALE_CASAS) note(house, 3.2, 5.1);
  for (const [hill, wide, high] of HILLS) note(hill, wide, high);
  for (const tree of trees) if (tree.st === 'arvore') note(tree, 1.9 * tree.s, 4.7 * tree.sy);
}

/** Returns how far up the picture the tall things reach, on the same scale as MAX_COVERED. */
function coveredHeight(at: Vector3, look: Vector3): number {
  const pitch = (at.y - look.y) / (at.z - look.z);
  let most = -1;
  for (let i = 0; i < tallThings.count; i++) {
    const far = at.z - player.pos.z - (tallThings.behind[i] as number);
    const below = at.y - (tallThings.high[i] as number);
    if (far < 0.5) {
      if (far > -3 && below < 1) return 1; // the camera would be inside a tree's crown
      continue;
    }
    const down = below / far;
    most = Math.max(most, (pitch - down) / (1 + pitch * down) / HALF_VIEW_TANGENT);
  }
  return most;
}

/** Angle in radians by which the camera turns at the tunnel's exit, so that the waterfall is in the picture. */
const WATERFALL_TURN = 0.24;

/** Angle in radians by which the camera turns to look past the roof of the jeweller's house, south of the square. */
const ROOF_TURN = 0.42;

/** Distance in metres between the player and the person who is talking, as seen in the picture. */
const SPEAKER_DISTANCE = 1.4;
/** Maximum angle in radians by which the camera turns during a conversation. */
const MAX_SPEAKER_TURN = 0.8;
/** Side on which the other person stands, 1 or -1. It stays the same while both are in line with the camera. */
let side = 1;

/**
 * Returns the angle by which the camera turns during a conversation, so that both people are seen side by side. From
 * straight behind, the player would cover the other person.
 */
function speakerTurn(turn: number): number {
  for (const npc of VV.npcs) {
    if (!isTalking(npc.talker) || distanceToPlayer(npc) > 3) continue;
    const right = Math.cos(turn) * (npc.x - player.pos.x) + Math.sin(turn) * (npc.z - player.pos.z);
    if (Math.abs(right) > 0.2) side = Math.sign(right);
    return -side * MAX_SPEAKER_TURN * Math.max(0, 1 - Math.abs(right) / SPEAKER_DISTANCE);
  }
  return 0;
}

/** How near the player is to the eastern side of the jeweller's house, 0 to 1. */
function roofNearness(x: number, z: number): number {
  const inside = (from: number, to: number) => smoothstep(clamp(from / to, 0, 1));
  return inside(x + 4.5, 2.5) * inside(4.5 - x, 3.5) * inside(z - 23, 5) * inside(38 - z, 3);
}

function rotateAround(point: Vector3, { x, z }: Pos, extraTurn: number): void {
  const dx = point.x - x;
  const dz = point.z - z;
  const cos = Math.cos(extraTurn);
  const sin = Math.sin(extraTurn);
  point.x = x + cos * dx - sin * dz;
  point.z = z + sin * dx + cos * dz;
}
