import { Group, type Object3D, Vector3 } from 'three';
import { game } from '../../engine/core/game';
import { angDiff, easeOut, lerp } from '../../engine/core/maths';
import { add } from '../../engine/core/meshes';
import { mulberry32, pick } from '../../engine/core/random';
import { ball, gBox, gCyl } from '../../engine/core/shapes';
import { burst } from '../../engine/effects/particles';
import type { Look } from '../../engine/models/look';
import { mergeModel } from '../../engine/models/merge';
import { mats } from '../../engine/models/palette';
import { addSack } from '../../engine/models/props';
import { toolMaterials } from '../../engine/models/tools';
import { buildWorker, type WorkerRig } from '../../engine/models/worker';
import { sfx } from '../../engine/sound/sfx';
import { player } from '../../farm/player';
import { addPuff } from '../../farm/smoke';

type HandTool = 'hammer' | 'fork' | 'ladle' | 'sack';

/** An attendant's position at work, relative to the building, with their tool and kind of work. */
export interface WorkPlace {
  x: number;
  z: number;
  y?: number;
  yaw?: number;
  scale?: number;
  tool?: HandTool;
  /** kind of work, a key of `WORK_ANIMATIONS`; with any other value, only the station animates the attendant */
  workKind: string;
}

/** The person who works at a station. */
export interface Attendant {
  rig: WorkerRig;
  /** true for a woman's voice */
  isWoman: boolean;
  /** progress of the current stroke of work, such as one blow of a hammer, 0 to 1 */
  strokeProgress: number;
  /** progress of the stroke in the previous frame */
  previousStrokeProgress: number;
  /** the working end of the tool, where effects appear */
  toolHead: Object3D | null;
  /** the sack that they carry, if that is their work */
  sack: Object3D | null;
  /** seconds until the next puff of steam */
  steamDelay: number;
  /** kind of work, from `WorkPlace.workKind` */
  workKind: string;
  /** offset in seconds, so that attendants don't all move at the same time */
  animationTimeOffset: number;
}

const SKIN_COLORS = [0xf6d2b0, 0xf0c08c, 0xd9a26e, 0xb97a4a, 0x8d5a34, 0x5e3b22];
const HAIR_COLORS = [0x2b1d14, 0x6b3f1d, 0xa0662e, 0xd9a441, 0xc0563f, 0x9a9a9a, 0x3c2a20];
const SHIRT_COLORS = [
  0xc8463c, 0x3f6fa8, 0x4f9a36, 0xe9c46a, 0xe8762b, 0x8a5ab8, 0xd98aa8, 0xf2efe6, 0x2f8a8a,
  0x9a6b3f, 0x6a8fd8,
];
const PANTS_COLORS = [0x3f6fa8, 0x2f4a6e, 0x6b4a2f, 0x5a6b3a, 0x8a3a2a, 0x9a8f80, 0x4b3f36];
const HAT_COLORS = [0xe8c872, 0xc98a3c, 0x6b4a2f, 0xf2efe6, 0xd2493f, 0x3f6fa8, 0x4f9a36, 0xe58bb0];

/** Returns a random look, always the same one for a seed. */
export function npcLook(seed: number): Look {
  const random = mulberry32((seed * 2654435761 + 12345) % 2 ** 32);
  const pickFrom = <T>(list: readonly T[]) => pick(list, random);
  const body = random() < 0.4 ? 'f' : 'm';
  const hats = ['nada', 'palha', 'cowboy', 'pescador', 'bone', 'bonetras', 'gorro'];
  const hat = pickFrom([...hats, 'palha', 'bone']);
  const skin = pickFrom(SKIN_COLORS);
  const hair = pickFrom(HAIR_COLORS);
  const hairStyles = ['curto', 'espetado', 'franja', 'comprido', 'rabo', 'coque', 'cacheado'];
  const hairS = pickFrom([...hairStyles, 'curto', 'rabo']);
  const beard =
    body === 'f' || random() < 0.55 ? 'nada' : pickFrom(['bigode', 'curta', 'cheia'] as const);
  const shirt = pickFrom(SHIRT_COLORS);
  const pants = pickFrom(PANTS_COLORS);
  const bottom = pickFrom(
    body === 'f'
      ? ['calca', 'saia', 'jardineira', 'short']
      : ['calca', 'calca', 'macacao', 'short'],
  );
  const hatC = pickFrom(HAT_COLORS);
  return { body, hat, hatC, hairS, hair, beard, bottom, shirt, pants, boots: 0x4b3323, skin };
}

/** Builds the tool for an attendant's hand; `head` is the end that does the work. */
function buildHandTool(tool: HandTool): { group: Group; head: Object3D } {
  const group = new Group();
  const { wood } = mats();
  const { iron } = toolMaterials();
  if (tool === 'sack') {
    addSack(group, mats().sack, mats().brown, 0, 0, 0.2);
    return { group: mergeModel(group), head: group };
  }
  if (tool === 'hammer') {
    add(group, gCyl(0.03, 0.035, 0.5, 8), wood, 0, -0.2, 0);
    const head = add(group, gBox(0.13, 0.12, 0.26), iron, 0, -0.45, 0);
    return mergeModel({ group, head });
  }
  if (tool === 'fork') {
    add(group, gCyl(0.025, 0.03, 1.1, 8), wood, 0, -0.35, 0);
    add(group, gBox(0.26, 0.03, 0.03), iron, 0, -0.9, 0);
    for (const x of [-0.11, 0, 0.11]) add(group, gCyl(0.012, 0.006, 0.3, 5), iron, x, -1.05, 0);
    const head = new Group();
    head.position.y = -1.15;
    group.add(head);
    return mergeModel({ group, head });
  }
  add(group, gCyl(0.022, 0.026, 0.7, 8), wood, 0, -0.28, 0);
  const head = add(group, ball(0.09, 10, 8), wood, 0, -0.65, 0);
  head.scale.y = 0.6;
  return mergeModel({ group, head });
}

/** Creates an attendant inside a building's model, hidden at first. */
export function npcMake(parent: Object3D, workPlace: WorkPlace & { seed?: number }): Attendant {
  const look = npcLook(workPlace.seed ?? 1);
  const rig = buildWorker(look.shirt, look);
  rig.root.scale.setScalar(workPlace.scale ?? 0.9);
  rig.root.position.set(workPlace.x, workPlace.y ?? 0, workPlace.z);
  rig.root.rotation.y = workPlace.yaw ?? 0;
  rig.root.visible = false;
  parent.add(rig.root);
  const attendant: Attendant = {
    rig,
    isWoman: look.body === 'f',
    strokeProgress: 0,
    previousStrokeProgress: 0,
    toolHead: null,
    sack: null,
    steamDelay: 0,
    workKind: workPlace.workKind,
    animationTimeOffset: 0,
  };
  if (workPlace.tool) {
    const { group, head } = buildHandTool(workPlace.tool);
    attendant.toolHead = head;
    if (workPlace.tool === 'sack') {
      attendant.sack = group;
      group.position.set(0, 1, 0.4);
      group.visible = false;
      rig.body.add(group);
    } else rig.hand.add(group);
  }
  return attendant;
}

/** Moves an attendant's arms and body towards the resting pose. `share` is the part of the way that they move now. */
export function npcRest({ rig }: Attendant, share: number): void {
  for (const arm of [rig.armR, rig.armL]) {
    arm.rotation.x = lerp(arm.rotation.x, -0.1, share);
    arm.rotation.z = lerp(arm.rotation.z, 0, share);
  }
  rig.hand.rotation.x = lerp(rig.hand.rotation.x, 0, share);
  rig.body.rotation.x = lerp(rig.body.rotation.x, 0, share);
  rig.body.position.y = 0.01 * Math.sin(2 * game.time);
}

const scratchPosition = new Vector3();

/**
 * Animates an attendant who waits for the player to collect the finished goods: they go to `waitPos`, turn to the
 * player and wave now and then.
 */
export function npcWait(
  attendant: Attendant,
  dt: number,
  waitPos?: { x: number; y: number; z: number },
): void {
  const { root, legs, armR } = attendant.rig;
  if (waitPos)
    root.position.lerp(scratchPosition.set(waitPos.x, waitPos.y, waitPos.z), Math.min(1, 3 * dt));
  scratchPosition.copy(player.pos);
  root.parent?.worldToLocal(scratchPosition);
  const yaw = Math.atan2(scratchPosition.x - root.position.x, scratchPosition.z - root.position.z);
  root.rotation.y += angDiff(root.rotation.y, yaw) * Math.min(1, 6 * dt);
  npcRest(attendant, Math.min(1, 10 * dt));
  for (const leg of legs) leg.rotation.x = 0;
  if ((game.time + attendant.animationTimeOffset) % 4 < 2.6) {
    armR.rotation.x = lerp(armR.rotation.x, -2.7, Math.min(1, 10 * dt));
    armR.rotation.z = 0.4 * Math.sin(9 * game.time);
  }
  if (attendant.sack) attendant.sack.visible = false;
}

/** Strokes per second, for each kind of work. */
const NPC_SPEED: Record<string, number> = { hammer: 1.4, fork: 1.1, sack: 0.8, stir: 1 };

const effectPosition = new Vector3();
const effectPositionOf = (attendant: Attendant) =>
  (attendant.toolHead ?? attendant.rig.hand).getWorldPosition(effectPosition);

/** How an attendant moves in one kind of work, such as hammering, and its effects. */
interface WorkAnimation {
  /** sets the attendant's pose; `progress` goes from 0 to 1 in each stroke */
  pose(
    attendant: Attendant,
    progress: number,
    dt: number,
    steamOffset?: { dx: number; dz: number },
  ): void;
  /** plays the effects of the work at the end of each stroke, such as dust and a sound */
  playWorkEffects?(attendant: Attendant, isNear: boolean): void;
}

const setArms = ({ rig }: Attendant, rightAngle: number, leftAngle: number) => {
  rig.armR.rotation.x = rightAngle;
  rig.armL.rotation.x = leftAngle;
};

const WORK_ANIMATIONS: Record<string, WorkAnimation> = {
  hammer: {
    pose: (attendant, progress) => {
      const isRising = progress < 0.72;
      const arm = isRising
        ? lerp(-0.5, -2.6, easeOut(progress / 0.72))
        : lerp(-2.6, -0.35, (progress - 0.72) / 0.28);
      setArms(attendant, arm, -0.35);
      attendant.rig.body.position.y = isRising ? 0 : -0.03;
    },
    playWorkEffects: (attendant, isNear) => {
      const position = effectPositionOf(attendant);
      burst(position, 0xffd84a, 4, 1.4, 2, 0.3, 0.6);
      addPuff(position.x, position.y, position.z, 0.4);
      if (isNear) sfx.chop();
    },
  },
  fork: {
    pose: (attendant, progress) => {
      const arm =
        progress < 0.45
          ? lerp(-0.5, -1.9, easeOut(progress / 0.45))
          : progress < 0.65
            ? lerp(-1.9, -0.5, (progress - 0.45) / 0.2)
            : lerp(-0.5, -0.7, (progress - 0.65) / 0.35);
      setArms(attendant, arm, 0.8 * arm);
      attendant.rig.body.rotation.x = progress > 0.45 && progress < 0.65 ? 0.18 : 0;
    },
    playWorkEffects: (attendant, isNear) => {
      const position = effectPositionOf(attendant);
      position.y += 0.3;
      burst(position, 0x5a3f28, 6, 1.2, 2.4, 0.5);
      if (isNear) sfx.till();
    },
  },
  sack: {
    pose: (attendant, progress) => {
      const lift = progress < 0.5 ? easeOut(progress * 2) : 1 - easeOut(progress * 2 - 1);
      const arm = lerp(-0.8, -1.6, lift);
      setArms(attendant, arm, arm);
      attendant.rig.body.rotation.x = lerp(0.15, -0.05, lift);
      if (attendant.sack) {
        attendant.sack.visible = true;
        attendant.sack.position.y = lerp(0.85, 1.3, lift);
      }
    },
    playWorkEffects: (attendant, isNear) => {
      const position = effectPositionOf(attendant);
      addPuff(position.x, position.y, position.z, 0.6);
      if (isNear) sfx.pickup();
    },
  },
  stir: {
    pose: (attendant, _progress, dt, steamOffset) => {
      const stirAngle = 6 * game.time;
      setArms(attendant, -1.1 + 0.15 * Math.sin(stirAngle), -0.5);
      attendant.rig.hand.rotation.x = 0.5 + 0.2 * Math.cos(stirAngle);
      attendant.steamDelay -= dt;
      if (attendant.steamDelay > 0) return;
      attendant.steamDelay = 0.45;
      const position = effectPositionOf(attendant);
      addPuff(
        position.x + (steamOffset?.dx ?? 0),
        position.y + 0.15,
        position.z + (steamOffset?.dz ?? 0),
        0.5,
      );
    },
  },
};

/** Animates an attendant at work; the work only makes sounds if the player is near. */
export function npcWork(
  attendant: Attendant,
  dt: number,
  isNear: boolean,
  steamOffset?: { dx: number; dz: number },
): void {
  attendant.previousStrokeProgress = attendant.strokeProgress;
  attendant.strokeProgress =
    (attendant.strokeProgress + dt * (NPC_SPEED[attendant.workKind] ?? 1)) % 1;
  const animation = WORK_ANIMATIONS[attendant.workKind];
  animation?.pose(attendant, attendant.strokeProgress, dt, steamOffset);
  if (attendant.strokeProgress < attendant.previousStrokeProgress)
    animation?.playWorkEffects?.(attendant, isNear);
}

/** Hides an attendant who has no more work, with a puff of smoke. */
export function npcGone(attendant: Attendant): void {
  const { root } = attendant.rig;
  if (!root.visible) return;
  root.visible = false;
  if (attendant.sack) attendant.sack.visible = false;
  root.getWorldPosition(effectPosition);
  const { x, y, z } = effectPosition;
  burst({ x, y: y + 0.8, z }, 0xfff6df, 10, 1.4, 2, 0.5);
  addPuff(x, y + 1, z, 0.9);
}
