import type { Object3D } from 'three';
import { randomBetween, randomSource } from '../../engine/core/random';
import { player } from '../../farm/player';
import { AREA, originOf } from '../inner/areas';
import { groundOf } from '../inner/world';
import { ilhaPeixeProto } from './catch-models';

/** An animal that jumps out of the net. */
interface CatchFlight {
  g: Object3D;
  /** velocity in m/s */
  vx: number;
  vz: number;
  vy: number;
  /** seconds since its jump, or since it landed; negative while it waits for its turn */
  t: number;
  /** scale of its model */
  s: number;
  /** height at which it comes to rest */
  fy: number;
  fish: boolean;
  /** rotation in radians per second; after landing, the direction in which it lies */
  spin: number;
  /** true once it has landed */
  land: boolean;
}

const pescados: CatchFlight[] = [];

const GRAVITY = 9;
/** Seconds in which an animal grows to its full size. */
const GROW_TIME = 0.22;
/** Seconds for which it stays on the ground. */
const REST_TIME = 2.6;
/** Seconds in which it disappears. */
const FADE_TIME = 0.4;

/** Makes the catch jump out of the net beside the player, one animal after another. */
export function ilhaPescado(kinds: readonly string[]): void {
  const { group } = groundOf(AREA.ilha);
  if (!group.children.length || !Array.isArray(kinds)) return;
  const o = originOf(AREA.ilha);
  for (const [i, kind] of kinds.entries()) {
    const { model, s, fish, half } = ilhaPeixeProto(kind);
    const g = model.clone();
    g.position.set(player.pos.x - o.x, 0.95, player.pos.z - o.z);
    g.scale.setScalar(0.01);
    g.visible = false;
    group.add(g);
    pescados.push({
      g,
      s,
      fish,
      fy: 0.1 + half,
      land: false,
      t: -0.09 * i,
      vx: randomBetween(0.3, 0.55),
      vy: randomBetween(3, 3.5),
      vz: randomBetween(1.6, 2.1) * (i % 2 ? 1 : -1) + randomBetween(-0.15, 0.15),
      spin: randomBetween(7, 12) * (randomSource.next() < 0.5 ? -1 : 1),
    });
  }
}

export function ilhaPescFrame(dt: number): void {
  for (const animal of [...pescados]) {
    const { g } = animal;
    animal.t += dt;
    if (animal.t < 0) continue;
    g.visible = true;
    if (animal.land) rest(animal);
    else fly(animal, dt);
  }
}

function fly(animal: CatchFlight, dt: number) {
  const { g, fy, s, fish } = animal;
  g.scale.setScalar(s * Math.min(1, Math.max(0.01, animal.t / GROW_TIME)));
  animal.vy -= GRAVITY * dt;
  g.position.x += animal.vx * dt;
  g.position.y += animal.vy * dt;
  g.position.z += animal.vz * dt;
  g.rotation.x += animal.spin * dt;
  if (g.position.y > fy || animal.vy > 0) return;
  g.position.y = fy;
  g.scale.setScalar(s);
  // a fish lies on its side
  g.rotation.set(0, animal.spin, fish ? Math.PI / 2 : 0);
  animal.land = true;
  animal.t = 0;
}

/** Animates an animal on the ground. Its movements get weaker, then it shrinks and is removed. */
function rest(animal: CatchFlight) {
  const { g, t, fy, s, fish, spin } = animal;
  const left = Math.max(0, 1 - t / REST_TIME);
  const beat = Math.abs(Math.sin((fish ? 11 : 16) * t)) * left;
  g.position.y = fy + (fish ? 0.14 : 0.03) * beat;
  g.rotation.y = spin + (fish ? 0.35 : 0.12) * Math.sin(11 * t) * left;
  if (t < REST_TIME) return;
  g.scale.setScalar(s * Math.max(0.01, 1 - (t - REST_TIME) / FADE_TIME));
  if (t < REST_TIME + FADE_TIME) return;
  g.removeFromParent();
  pescados.splice(pescados.indexOf(animal), 1);
}
