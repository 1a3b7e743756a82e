import { nearest } from '../core/maths';
import { isNear } from '../core/points';
import { noise2 } from '../core/random';
import { setFields } from '../core/set';
import { inClearing } from './clearings';
import { finishInst, type Instances, makeInst, setInst } from './instances';
import { containsPoint } from './land';
import { keepClear } from './landmarks';
import { onBeach } from './sea';
import { trees } from './trees';
import { rockGeometry } from './wild-shapes';

export interface Rock {
  x: number;
  z: number;
  size: number;
  yaw: number;
  stage: 'rock' | 'gone';
  /** blows of the pickaxe left */
  hp: number;
  /** seconds since the rock was broken */
  timer: number;
  /** seconds of wobble left after a blow */
  shake: number;
  /** true if it gives more stone than others */
  isBig: boolean;
  /** index of its instance in the instanced mesh */
  instanceIndex: number;
  /** true if something else stands here, such as the mine: the rock never comes back */
  isRemovedForGood?: true;
}

/** All rocks. Saved games and other players refer to a rock by its index. */
export const rocks: Rock[] = [];

export const ROCK_HP = 6;
/** Seconds until a broken rock comes back. */
export const ROCK_RESPAWN = 240;

/** Adds a rock if there is room for it. */
function tryAddRock(random: () => number, x: number, z: number, size: number): void {
  if (inClearing(x, z, 1.8)) return;
  if (keepClear().some((area) => containsPoint(area, { x, z }, 1))) return;
  if (trees.some((tree) => isNear(tree, x, z, tree.size + size + 0.6))) return;
  if (rocks.some((rock) => isNear(rock, x, z, rock.size + size + 0.4))) return;
  rocks.push({
    x,
    z,
    size,
    yaw: 6.28 * random(),
    stage: 'rock',
    hp: ROCK_HP,
    timer: 0,
    shake: 0,
    isBig: size > 0.85,
    instanceIndex: rocks.length,
  });
}

/**
 * Places the rocks with the world's random generator. Every device must get the same ones, so this runs after
 * `genTrees`, and no random number may be added or left out.
 */
export function genRocks(random: () => number): void {
  for (let i = 0; i < 60 && rocks.length < 4; i++) {
    const x = -10 + 20 * random();
    const z = -10 + 20 * random();
    tryAddRock(random, x, z, 0.55 + 0.25 * random());
  }
  for (let i = 0; i < 2000 && rocks.length < 95; i++) {
    const angle = 6.283 * random();
    const distance = 14 + 56 * Math.sqrt(random());
    const x = distance * Math.cos(angle);
    const z = distance * Math.sin(angle);
    const isStony = noise2(0.08 * x - 20, 0.08 * z + 4) >= 0.55;
    if (isStony && !onBeach(x, z, 1)) tryAddRock(random, x, z, 0.55 + 0.55 * random());
  }
}

/** The instanced mesh that draws all rocks. `hasChanges` is true if a rock has changed since `flushRocks` last ran. */
const rockInstances = {} as { mesh: Instances; hasChanges: boolean };

const ROCK_COLOURS = [0x8d8a83, 0x9c988f, 0x7c7a74];

export function buildRocks(): void {
  rockInstances.mesh = makeInst(rockGeometry(), 0x8d8a83, rocks.length, true);
  rocks.forEach((rock, index) => {
    rock.instanceIndex = index;
    setRockVisual(rock);
  });
  flushRocks();
}

/** Updates the instance that draws a rock. The change shows after `flushRocks`. */
export function setRockVisual(rock: Rock): void {
  if (rock.isRemovedForGood) {
    rock.stage = 'gone';
    rock.timer = 0;
  }
  const size = rock.stage === 'rock' ? rock.size : 0;
  const shakeOffset = rock.shake > 0 ? Math.sin(70 * rock.shake) * 0.06 : 0;
  setInst(
    rockInstances.mesh,
    rock.instanceIndex,
    rock.x + shakeOffset,
    0.32 * size,
    rock.z,
    size,
    0.7 * size,
    0.9 * size,
    rock.yaw,
    ROCK_COLOURS[rock.instanceIndex % 3],
  );
  rockInstances.hasChanges = true;
}

/** Breaks a rock `timer` seconds ago, or brings it back. The change shows after `flushRocks`. */
export function setRockStage(rock: Rock, stage: Rock['stage'], timer = 0): void {
  setFields(rock, { stage, timer, shake: 0 });
  if (stage === 'rock') rock.hp = ROCK_HP;
  setRockVisual(rock);
}

/** Shows what `setRockVisual` has changed. */
export function flushRocks(): void {
  if (!rockInstances.hasChanges) return;
  rockInstances.hasChanges = false;
  finishInst(rockInstances.mesh);
}

/** Radius of a rock's collider, in metres. */
export const rockRadius = ({ size }: Rock) => 0.75 * size;

/** Returns the nearest rock that is less than `maxDistance` metres away, or null. */
export const rockAt = (x: number, z: number, maxDistance: number) =>
  nearest(
    rocks,
    (rock) => (rock.stage === 'gone' ? Infinity : Math.hypot(rock.x - x, rock.z - z)),
    maxDistance,
  );
