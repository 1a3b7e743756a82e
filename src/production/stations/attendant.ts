import { Group, type Object3D, Vector3 } from 'three';
import { game } from '../../engine/core/game';
import { angDiff, easeOut, lerp } from '../../engine/core/maths';
import { add } from '../../engine/core/meshes';
import { mulberry32, pick } from '../../engine/core/random';
import { ball, gBox, gCyl } from '../../engine/core/shapes';
import { burst } from '../../engine/effects/particles';
import type { Look } from '../../engine/models/look';
import { merged } from '../../engine/models/merge';
import { mats } from '../../engine/models/palette';
import { sack } from '../../engine/models/props';
import { toolMats } from '../../engine/models/tools';
import { buildWorker, type WorkerRig } from '../../engine/models/worker';
import { sfx } from '../../engine/sound/sfx';
import { player } from '../../farm/player';
import { addPuff } from '../../farm/smoke';

type NpcTool = 'hammer' | 'fork' | 'ladle' | 'sack';

/** Where an attendant works, relative to the building, and how. */
export interface Post {
  x: number;
  z: number;
  y?: number;
  yaw?: number;
  scale?: number;
  tool?: NpcTool;
  /** way of working, a key of `WORK_ANIMATIONS`; with any other value, only the station animates the attendant */
  anim: string;
}

/** The person who works at a station. */
export interface Attendant {
  /** the model */
  r: WorkerRig;
  /** true for a woman's voice */
  fem: boolean;
  /** progress of the current stroke, 0 to 1 */
  ph: number;
  /** the same in the frame before */
  prev: number;
  /** the working end of the tool, where effects appear */
  head: Object3D | null;
  /** the sack that they carry, if that is their work */
  sack: Object3D | null;
  /** seconds until the next puff of steam */
  steam: number;
  /** way of working, from `Post.anim` */
  kind: string;
  /** offset in seconds, so that attendants don't all wave at the same time */
  seed: number;
}

const SKINS = [0xf6d2b0, 0xf0c08c, 0xd9a26e, 0xb97a4a, 0x8d5a34, 0x5e3b22];
const HAIRS = [0x2b1d14, 0x6b3f1d, 0xa0662e, 0xd9a441, 0xc0563f, 0x9a9a9a, 0x3c2a20];
const SHIRTS = [
  0xc8463c, 0x3f6fa8, 0x4f9a36, 0xe9c46a, 0xe8762b, 0x8a5ab8, 0xd98aa8, 0xf2efe6, 0x2f8a8a,
  0x9a6b3f, 0x6a8fd8,
];
const PANTS = [0x3f6fa8, 0x2f4a6e, 0x6b4a2f, 0x5a6b3a, 0x8a3a2a, 0x9a8f80, 0x4b3f36];
const HATS = [0xe8c872, 0xc98a3c, 0x6b4a2f, 0xf2efe6, 0xd2493f, 0x3f6fa8, 0x4f9a36, 0xe58bb0];

/** Returns a random look, always the same one for a seed. */
export function npcLook(seed: number): Look {
  const draw = mulberry32((seed * 2654435761 + 12345) % 2 ** 32);
  const any = <T>(list: readonly T[]) => pick(list, draw);
  const body = draw() < 0.4 ? 'f' : 'm';
  const hats = ['nada', 'palha', 'cowboy', 'pescador', 'bone', 'bonetras', 'gorro'];
  const hat = any([...hats, 'palha', 'bone']);
  const skin = any(SKINS);
  const hair = any(HAIRS);
  const cuts = ['curto', 'espetado', 'franja', 'comprido', 'rabo', 'coque', 'cacheado'];
  const hairS = any([...cuts, 'curto', 'rabo']);
  const beard = body === 'f' || draw() < 0.55 ? 'nada' : any(['bigode', 'curta', 'cheia'] as const);
  const shirt = any(SHIRTS);
  const pants = any(PANTS);
  const bottom = any(
    body === 'f'
      ? ['calca', 'saia', 'jardineira', 'short']
      : ['calca', 'calca', 'macacao', 'short'],
  );
  const hatC = any(HATS);
  return { body, hat, hatC, hairS, hair, beard, bottom, shirt, pants, boots: 0x4b3323, skin };
}

/** Builds the tool for an attendant's hand; `head` is the end that does the work. */
function handTool(tool: NpcTool): { group: Group; head: Object3D } {
  const group = new Group();
  const { wood } = mats();
  const { iron } = toolMats();
  if (tool === 'sack') {
    sack(group, mats().sack, mats().stem, 0, 0, 0.2);
    return { group: merged(group), head: group };
  }
  if (tool === 'hammer') {
    add(group, gCyl(0.03, 0.035, 0.5, 8), wood, 0, -0.2, 0);
    const head = add(group, gBox(0.13, 0.12, 0.26), iron, 0, -0.45, 0);
    return merged({ group, head });
  }
  if (tool === 'fork') {
    add(group, gCyl(0.025, 0.03, 1.1, 8), wood, 0, -0.35, 0);
    add(group, gBox(0.26, 0.03, 0.03), iron, 0, -0.9, 0);
    for (const x of [-0.11, 0, 0.11]) add(group, gCyl(0.012, 0.006, 0.3, 5), iron, x, -1.05, 0);
    const head = new Group();
    head.position.y = -1.15;
    group.add(head);
    return merged({ group, head });
  }
  add(group, gCyl(0.022, 0.026, 0.7, 8), wood, 0, -0.28, 0);
  const head = add(group, ball(0.09, 10, 8), wood, 0, -0.65, 0);
  head.scale.y = 0.6;
  return merged({ group, head });
}

/** Creates an attendant inside a building's model, hidden at first. */
export function npcMake(parent: Object3D, post: Post & { seed?: number }): Attendant {
  const look = npcLook(post.seed ?? 1);
  const r = buildWorker(look.shirt, look);
  r.root.scale.setScalar(post.scale ?? 0.9);
  r.root.position.set(post.x, post.y ?? 0, post.z);
  r.root.rotation.y = post.yaw ?? 0;
  r.root.visible = false;
  parent.add(r.root);
  const npc: Attendant = {
    r,
    fem: look.body === 'f',
    ph: 0,
    prev: 0,
    head: null,
    sack: null,
    steam: 0,
    kind: post.anim,
    seed: 0,
  };
  if (post.tool) {
    const { group, head } = handTool(post.tool);
    npc.head = head;
    if (post.tool === 'sack') {
      npc.sack = group;
      group.position.set(0, 1, 0.4);
      group.visible = false;
      r.body.add(group);
    } else r.hand.add(group);
  }
  return npc;
}

/** Moves the attendant towards the resting pose; `k` is the share of the way. */
export function npcRest({ r }: Attendant, k: number): void {
  for (const arm of [r.armR, r.armL]) {
    arm.rotation.x = lerp(arm.rotation.x, -0.1, k);
    arm.rotation.z = lerp(arm.rotation.z, 0, k);
  }
  r.hand.rotation.x = lerp(r.hand.rotation.x, 0, k);
  r.body.rotation.x = lerp(r.body.rotation.x, 0, k);
  r.body.position.y = 0.01 * Math.sin(2 * game.time);
}

const to = new Vector3();

/** Animates an attendant who has finished: they turn to the player and wave now and then. `at` is where they wait. */
export function npcWait(n: Attendant, dt: number, at?: { x: number; y: number; z: number }): void {
  const { root, legs, armR } = n.r;
  if (at) root.position.lerp(to.set(at.x, at.y, at.z), Math.min(1, 3 * dt));
  to.copy(player.pos);
  root.parent?.worldToLocal(to);
  const yaw = Math.atan2(to.x - root.position.x, to.z - root.position.z);
  root.rotation.y += angDiff(root.rotation.y, yaw) * Math.min(1, 6 * dt);
  npcRest(n, Math.min(1, 10 * dt));
  for (const leg of legs) leg.rotation.x = 0;
  if ((game.time + n.seed) % 4 < 2.6) {
    armR.rotation.x = lerp(armR.rotation.x, -2.7, Math.min(1, 10 * dt));
    armR.rotation.z = 0.4 * Math.sin(9 * game.time);
  }
  if (n.sack) n.sack.visible = false;
}

/** Strokes per second, by way of working. */
const NPC_SPEED: Record<string, number> = { hammer: 1.4, fork: 1.1, sack: 0.8, stir: 1 };

const point = new Vector3();
const effectAt = (n: Attendant) => (n.head ?? n.r.hand).getWorldPosition(point);

/** A way of working. `pose` sets the pose at `progress`, 0 to 1 in each stroke; `beat` plays the effects at its end. */
interface Way {
  pose(n: Attendant, q: number, dt: number, at?: { dx: number; dz: number }): void;
  beat?(n: Attendant, near: boolean): void;
}

const arms = ({ r }: Attendant, right: number, left: number) => {
  r.armR.rotation.x = right;
  r.armL.rotation.x = left;
};

const WAYS: Record<string, Way> = {
  hammer: {
    pose: (n, q) => {
      const up = q < 0.72;
      const arm = up ? lerp(-0.5, -2.6, easeOut(q / 0.72)) : lerp(-2.6, -0.35, (q - 0.72) / 0.28);
      arms(n, arm, -0.35);
      n.r.body.position.y = up ? 0 : -0.03;
    },
    beat: (n, near) => {
      const p = effectAt(n);
      burst(p, 0xffd84a, 4, 1.4, 2, 0.3, 0.6);
      addPuff(p.x, p.y, p.z, 0.4);
      if (near) sfx.chop();
    },
  },
  fork: {
    pose: (n, q) => {
      const arm =
        q < 0.45
          ? lerp(-0.5, -1.9, easeOut(q / 0.45))
          : q < 0.65
            ? lerp(-1.9, -0.5, (q - 0.45) / 0.2)
            : lerp(-0.5, -0.7, (q - 0.65) / 0.35);
      arms(n, arm, 0.8 * arm);
      n.r.body.rotation.x = q > 0.45 && q < 0.65 ? 0.18 : 0;
    },
    beat: (n, near) => {
      const p = effectAt(n);
      p.y += 0.3;
      burst(p, 0x5a3f28, 6, 1.2, 2.4, 0.5);
      if (near) sfx.till();
    },
  },
  sack: {
    pose: (n, q) => {
      const e = q < 0.5 ? easeOut(q * 2) : 1 - easeOut(q * 2 - 1);
      const arm = lerp(-0.8, -1.6, e);
      arms(n, arm, arm);
      n.r.body.rotation.x = lerp(0.15, -0.05, e);
      if (n.sack) {
        n.sack.visible = true;
        n.sack.position.y = lerp(0.85, 1.3, e);
      }
    },
    beat: (n, near) => {
      const p = effectAt(n);
      addPuff(p.x, p.y, p.z, 0.6);
      if (near) sfx.pickup();
    },
  },
  stir: {
    pose: (n, _q, dt, at) => {
      const turn = 6 * game.time;
      arms(n, -1.1 + 0.15 * Math.sin(turn), -0.5);
      n.r.hand.rotation.x = 0.5 + 0.2 * Math.cos(turn);
      n.steam -= dt;
      if (n.steam > 0) return;
      n.steam = 0.45;
      const p = effectAt(n);
      addPuff(p.x + (at?.dx ?? 0), p.y + 0.15, p.z + (at?.dz ?? 0), 0.5);
    },
  },
};

/** Animates an attendant at work; the work only makes sounds if the player is near. */
export function npcWork(
  n: Attendant,
  dt: number,
  near: boolean,
  at?: { dx: number; dz: number },
): void {
  n.prev = n.ph;
  n.ph = (n.ph + dt * (NPC_SPEED[n.kind] ?? 1)) % 1;
  const way = WAYS[n.kind];
  way?.pose(n, n.ph, dt, at);
  if (n.ph < n.prev) way?.beat?.(n, near);
}

/** Hides the attendant, with a puff of smoke. */
export function npcGone(n: Attendant): void {
  const { root } = n.r;
  if (!root.visible) return;
  root.visible = false;
  if (n.sack) n.sack.visible = false;
  root.getWorldPosition(point);
  const { x, y, z } = point;
  burst({ x, y: y + 0.8, z }, 0xfff6df, 10, 1.4, 2, 0.5);
  addPuff(x, y + 1, z, 0.9);
}
