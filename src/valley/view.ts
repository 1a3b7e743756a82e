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

/** Metres behind the farmer that the camera needs to stand low. */
const ROOM = 11;

/**
 * Low over the meadows, so that people, fronts and the ridge with its waterfall stand in the picture;
 * higher where a roof or a tree would cover its lower part, and below the wall.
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
  // at the tunnel it stands in the cleft through which one came
  const gate = clamp((7 - aside) / 4, 0, 1) * smoothstep(clamp((z - 22) / 8, 0, 1));
  const deep = clamp((VALE_T.z0 + 3 - z) / 4, 0, 1);
  const calm = TOWARDS * gate * deep - PAST * besideRoof(x, z);
  const beside = besideSpeaker(calm);
  let turn = calm + beside;
  let low = room;
  let least = 1;
  // where a roof stands on that side of the speaker, he is seen from the other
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

/** How low it stood a moment ago, and where the farmer was. */
const stood = { low: 0, time: 0, x: 0, z: 0 };

/** It rises at once, so that nothing hides him, and sinks slowly: among many trees it would rock. */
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

/** South of this rock stands over the tunnel: from beyond it nothing else would be seen. */
const CLEFT_END = 53.5;

/** So finely the right height is searched. */
const STEP = 0.04;
/** Up to here a roof or a crown may reach in the picture: -1 is its lower edge, 0 its middle. */
const MOST = -0.55;
const HALF = Math.tan((camera.fov * Math.PI) / 360);

/** The hills on both sides of the tunnel, from north to south: where, how wide and how high. */
const HILLS = [
  [{ x: -49.5, z: 40 }, 8, 9],
  [{ x: -30.5, z: 41 }, 7, 4.8],
  [{ x: -30.5, z: 45 }, 7, 4.8],
  [{ x: -29.5, z: 48 }, 6, 11],
] as const;

/** What stands behind the farmer in the picture's middle: metres behind him, and how high it is there. */
const tall = { count: 0, behind: new Float32Array(16), high: new Float32Array(16) };

function findTall(trees: readonly ValleyTree[], x: number, z: number, turn: number): void {
  tall.count = 0;
  const c = Math.cos(turn);
  const s = Math.sin(turn);
  const note = (o: Pos, wide: number, high: number) => {
    const behind = c * (o.z - z) - s * (o.x - x);
    // what is nearer to the camera is broader in the picture
    const aside = Math.abs(c * (o.x - x) + s * (o.z - z)) / (wide + 0.3 + 0.09 * behind);
    if (aside >= 1 || behind < 0 || behind > 20 || tall.count === tall.high.length) return;
    tall.behind[tall.count] = behind;
    tall.high[tall.count++] = high * Math.sqrt(1 - aside ** 2);
  };
  for (const house of VALE_CASAS) note(house, 3.2, 5.1);
  for (const [hill, wide, high] of HILLS) note(hill, wide, high);
  for (const tree of trees) if (tree.st === 'arvore') note(tree, 1.9 * tree.s, 4.7 * tree.sy);
}

/** How far up the picture from there something tall reaches, as for MOST. */
function covered(at: Vector3, look: Vector3): number {
  const pitch = (at.y - look.y) / (at.z - look.z);
  let most = -1;
  for (let i = 0; i < tall.count; i++) {
    const far = at.z - player.pos.z - (tall.behind[i] as number);
    const below = at.y - (tall.high[i] as number);
    if (far < 0.5) {
      if (far > -3 && below < 1) return 1; // it would stand in the leaves
      continue;
    }
    const down = below / far;
    most = Math.max(most, (pitch - down) / (1 + pitch * down) / HALF);
  }
  return most;
}

/** At the gate the picture turns a little to the right, where the waterfall is. */
const TOWARDS = 0.24;

/** The jeweller's house stands south of the square: there the picture looks past its roof. */
const PAST = 0.42;

/** Metres between farmer and speaker in the picture, and how far it turns for them, in radians. */
const APART = 1.4;
const FARTHEST = 0.8;
/** The side on which the speaker stands: it stays while they are in line. */
let side = 1;

/** A low camera would see only the farmer's back in a talk: it turns until both stand side by side. */
function besideSpeaker(turn: number): number {
  for (const npc of VV.npcs) {
    if (!talksWith(npc.talker) || toPlayer(npc) > 3) continue;
    const right = Math.cos(turn) * (npc.x - player.pos.x) + Math.sin(turn) * (npc.z - player.pos.z);
    if (Math.abs(right) > 0.2) side = Math.sign(right);
    return -side * FARTHEST * Math.max(0, 1 - Math.abs(right) / APART);
  }
  return 0;
}

/** How near he is to that house's eastern side, 0 to 1. */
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
