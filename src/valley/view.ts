import type { Vector3 } from 'three';
import { game } from '../engine/core/game';
import { clamp, damp, lerp, smoothstep } from '../engine/core/maths';
import { near, type Pos } from '../engine/core/points';
import { camera } from '../engine/core/stage';
import { player, toPlayer } from '../farm/player';
import { AREA, originOf } from '../places/inner/areas';
import { wideView } from '../places/scenery/view';
import { talksWith } from '../places/speech/say';
import { VALE_CASAS, VALE_T, valeE } from './shape';
import type { ValleyTree } from './trees';
import { VV } from './village/residents';

/** Free space in metres that the camera needs behind the player to stand low. */
const ROOM = 11;

/**
 * Places the camera in the valley. It stands low, so that people, house fronts and the waterfall are in the picture. It
 * rises if a roof or a tree would cover the lower part of the picture, and near the mountain's wall.
 */
export function valeView(
  trees: readonly ValleyTree[],
  at: Vector3,
  look: Vector3,
  k: number,
): void {
  const o = originOf(AREA.vale);
  const x = player.pos.x - o.x;
  const z = player.pos.z - o.z;
  const room = smoothstep(clamp((1 - valeE(x, z + ROOM)) / 0.16, 0, 1));
  const aside = Math.abs(x - VALE_T.x);
  // at the tunnel, the camera stands in the gap between the hills
  const gate = clamp((7 - aside) / 4, 0, 1) * smoothstep(clamp((z - 22) / 8, 0, 1));
  const deep = clamp((VALE_T.z0 + 3 - z) / 4, 0, 1);
  const calm = TOWARDS * gate * deep - PAST * besideRoof(x, z);
  const beside = besideSpeaker(calm);
  let turn = calm + beside;
  let low = room;
  let least = 1;
  // if a roof covers the picture, tries the other side of the person who is talking
  for (let by = beside, sides = beside ? 2 : 1; sides && least > MOST; sides--, by = -by) {
    findTall(trees, x, z, calm + by);
    for (let tried = room; least > MOST && tried >= 0; tried -= STEP) {
      wideView(at, look, k, tried);
      const much = covered(at, look);
      if (much >= least) continue;
      least = much;
      low = tried;
      turn = calm + by;
    }
  }
  wideView(at, look, k, lerp(calmly(low), deep, gate));
  turnAbout(at, player.pos, turn);
  turnAbout(look, player.pos, turn);
  if (gate) at.z = Math.min(at.z, o.z + CLEFT_END);
}

/** Camera height in the last frame (1 is low), its time, and the player's position then. */
const stood = { low: 0, time: 0, x: 0, z: 0 };

/**
 * Smooths the camera's height. It rises fast, so that nothing hides the player, and sinks slowly, because otherwise it
 * would go up and down all the time among trees.
 */
function calmly(low: number): number {
  const { time } = game;
  const { x, z } = player.pos;
  const passed = time - stood.time;
  const goesOn = passed > 0 && passed < 0.5 && near(stood, x, z, 3);
  const share = low < stood.low ? damp(5, passed) : damp(0.5, passed);
  stood.low = goesOn ? lerp(stood.low, low, share) : low;
  stood.time = time;
  stood.x = x;
  stood.z = z;
  return stood.low;
}

/** The camera stays north of this z: behind it, the rock over the tunnel would fill the picture. */
const CLEFT_END = 53.5;

/** Step of the search for the best camera height, as a share of the whole range. */
const STEP = 0.04;
/** How far up a roof or a tree may reach in the picture: -1 is the lower edge, 0 the middle. */
const MOST = -0.55;
/** Tangent of half the camera's field of view. */
const HALF = Math.tan((camera.fov * Math.PI) / 360);

/** The hills on both sides of the tunnel, from north to south: position, half width and height in metres. */
const HILLS = [
  [{ x: -49.5, z: 40 }, 8, 9],
  [{ x: -30.5, z: 41 }, 7, 4.8],
  [{ x: -30.5, z: 45 }, 7, 4.8],
  [{ x: -29.5, z: 48 }, 6, 11],
] as const;

/** Tall things between the player and the camera: their distance from the player, and their height there, in metres. */
const tall = { count: 0, behind: new Float32Array(16), high: new Float32Array(16) };

function findTall(trees: readonly ValleyTree[], x: number, z: number, turn: number): void {
  tall.count = 0;
  const c = Math.cos(turn);
  const s = Math.sin(turn);
  const note = (o: Pos, wide: number, high: number) => {
    const behind = c * (o.z - z) - s * (o.x - x);
    // things near the camera look wider
    const aside = Math.abs(c * (o.x - x) + s * (o.z - z)) / (wide + 0.3 + 0.09 * behind);
    if (aside >= 1 || behind < 0 || behind > 20 || tall.count === tall.high.length) return;
    tall.behind[tall.count] = behind;
    tall.high[tall.count++] = high * Math.sqrt(1 - aside ** 2);
  };
  for (const house of VALE_CASAS) note(house, 3.2, 5.1);
  for (const [hill, wide, high] of HILLS) note(hill, wide, high);
  for (const tree of trees) if (tree.st === 'arvore') note(tree, 1.9 * tree.s, 4.7 * tree.sy);
}

/** Returns how far up the picture the tall things reach, on the same scale as MAX_COVERED. */
function covered(at: Vector3, look: Vector3): number {
  const pitch = (at.y - look.y) / (at.z - look.z);
  let most = -1;
  for (let i = 0; i < tall.count; i++) {
    const far = at.z - player.pos.z - (tall.behind[i] as number);
    const below = at.y - (tall.high[i] as number);
    if (far < 0.5) {
      if (far > -3 && below < 1) return 1; // the camera would be inside a tree's crown
      continue;
    }
    const down = below / far;
    most = Math.max(most, (pitch - down) / (1 + pitch * down) / HALF);
  }
  return most;
}

/** Angle in radians by which the camera turns at the tunnel's exit, so that the waterfall is in the picture. */
const TOWARDS = 0.24;

/** Angle in radians by which the camera turns to look past the roof of the jeweller's house, south of the square. */
const PAST = 0.42;

/** Distance in metres between the player and the person who is talking, as seen in the picture. */
const APART = 1.4;
/** Maximum angle in radians by which the camera turns during a conversation. */
const FARTHEST = 0.8;
/** Side on which the other person stands, 1 or -1. It stays the same while both are in line with the camera. */
let side = 1;

/**
 * Returns the angle by which the camera turns during a conversation, so that both people are seen side by side. From
 * straight behind, the player would cover the other person.
 */
function besideSpeaker(turn: number): number {
  for (const npc of VV.npcs) {
    if (!talksWith(npc.talker) || toPlayer(npc) > 3) continue;
    const right = Math.cos(turn) * (npc.x - player.pos.x) + Math.sin(turn) * (npc.z - player.pos.z);
    if (Math.abs(right) > 0.2) side = Math.sign(right);
    return -side * FARTHEST * Math.max(0, 1 - Math.abs(right) / APART);
  }
  return 0;
}

/** How near the player is to the eastern side of the jeweller's house, 0 to 1. */
function besideRoof(x: number, z: number): number {
  const inside = (from: number, to: number) => smoothstep(clamp(from / to, 0, 1));
  return inside(x + 4.5, 2.5) * inside(4.5 - x, 3.5) * inside(z - 23, 5) * inside(38 - z, 3);
}

function turnAbout(point: Vector3, { x, z }: Pos, by: number): void {
  const dx = point.x - x;
  const dz = point.z - z;
  const c = Math.cos(by);
  const s = Math.sin(by);
  point.x = x + c * dx - s * dz;
  point.z = z + s * dx + c * dz;
}
