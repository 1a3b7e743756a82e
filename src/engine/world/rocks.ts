import { nearest } from '../core/maths';
import { isNear } from '../core/points';
import { noise2 } from '../core/random';
import { inClearing } from './clearings';
import { finishInst, type Instances, makeInst, setInst } from './instances';
import { keepClear } from './landmarks';
import { onBeach } from './sea';
import { trees } from './trees';
import { rockShape } from './wild-shapes';

export interface Rock {
  x: number;
  z: number;
  s: number;
  rot: number;
  stage: 'rock' | 'gone';
  /** blows of the pickaxe left */
  hp: number;
  /** seconds since it broke */
  timer: number;
  /** seconds of wobble left after a blow */
  shake: number;
  /** gives more stone */
  big: boolean;
  /** its index in the instanced mesh */
  ri: number;
  /** removed for good, see `clearGround` */
  cleared?: true;
}

/** All rocks. Saved games and other players refer to a rock by its index. */
export const rocks: Rock[] = [];

export const ROCK_HP = 6;
/** Seconds until a broken rock comes back. */
export const ROCK_RESPAWN = 240;

/** Adds a rock if there is room for it. */
function tryRock(rnd: () => number, x: number, z: number, s: number): void {
  if (inClearing(x, z, 1.8)) return;
  const inWay = keepClear().some(
    (r) => x > r.x0 - 1 && x < r.x1 + 1 && z > r.z0 - 1 && z < r.z1 + 1,
  );
  if (inWay) return;
  if (trees.some((t) => isNear(t, x, z, t.s + s + 0.6))) return;
  if (rocks.some((k) => isNear(k, x, z, k.s + s + 0.4))) return;
  rocks.push({
    x,
    z,
    s,
    rot: 6.28 * rnd(),
    stage: 'rock',
    hp: ROCK_HP,
    timer: 0,
    shake: 0,
    big: s > 0.85,
    ri: rocks.length,
  });
}

/**
 * Places the rocks with the world's random generator. Every device must get the same ones, so this runs after
 * `genTrees`, and no random number may be added or left out.
 */
export function genRocks(rnd: () => number): void {
  for (let i = 0; i < 60 && rocks.length < 4; i++) {
    const x = -10 + 20 * rnd();
    const z = -10 + 20 * rnd();
    tryRock(rnd, x, z, 0.55 + 0.25 * rnd());
  }
  for (let i = 0; i < 2000 && rocks.length < 95; i++) {
    const a = 6.283 * rnd();
    const d = 14 + 56 * Math.sqrt(rnd());
    const x = d * Math.cos(a);
    const z = d * Math.sin(a);
    const stony = noise2(0.08 * x - 20, 0.08 * z + 4) >= 0.55;
    if (stony && !onBeach(x, z, 1)) tryRock(rnd, x, z, 0.55 + 0.55 * rnd());
  }
}

/** The instanced mesh that draws all rocks, and whether it has changes that aren't shown yet. */
const rockMeshes = {} as { rocks: Instances; dirty: boolean };

const ROCK_COLORS = [0x8d8a83, 0x9c988f, 0x7c7a74];

export function buildRocks(): void {
  rockMeshes.rocks = makeInst(rockShape(), 0x8d8a83, rocks.length, true);
  rocks.forEach((k, i) => {
    k.ri = i;
    setRockVisual(k);
  });
  flushRocks();
}

/** Updates the instance that draws a rock. The change shows after `flushRocks`. */
export function setRockVisual(k: Rock): void {
  if (k.cleared) {
    k.stage = 'gone';
    k.timer = 0;
  }
  const G = k.stage === 'rock' ? k.s : 0;
  const o = k.shake > 0 ? Math.sin(70 * k.shake) * 0.06 : 0;
  setInst(
    rockMeshes.rocks,
    k.ri,
    k.x + o,
    0.32 * G,
    k.z,
    G,
    0.7 * G,
    0.9 * G,
    k.rot,
    ROCK_COLORS[k.ri % 3],
  );
  rockMeshes.dirty = true;
}

/** Shows what `setRockVisual` has changed. */
export function flushRocks(): void {
  if (!rockMeshes.dirty) return;
  rockMeshes.dirty = false;
  finishInst(rockMeshes.rocks);
}

/** Radius of a rock's collider, in metres. */
export const rockRadius = ({ s }: Rock) => 0.75 * s;

/** Returns the nearest rock that is less than `rad` metres away, or null. */
export const rockAt = (x: number, z: number, rad: number) =>
  nearest(rocks, (k) => (k.stage === 'gone' ? Infinity : Math.hypot(k.x - x, k.z - z)), rad);
