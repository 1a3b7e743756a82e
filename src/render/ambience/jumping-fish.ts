import { game } from '../../engine/core/game';
import { once } from '../../engine/core/once';
import { view } from '../../engine/core/page';
import { pointAbove } from '../../engine/core/points';
import { scene } from '../../engine/core/stage';
import { burst } from '../../engine/effects/particles';
import { ringFx } from '../../engine/effects/rings';
import { buildFish } from '../../engine/models/fish';
import { nz } from '../../engine/sound/synth';
import { POND } from '../../engine/world/pond';
import { isNight } from '../../farm/clock';
import { at } from '../../farm/hearing';
import { distanceToPlayer, inside } from '../../farm/player';

/** Length of a leap, in seconds. */
const LEAP_TIME = 0.85;

const model = once(() => {
  const fish = buildFish({ color: 0xc9d8e2, fin: 0x9fb4c2 });
  fish.scale.setScalar(0.26);
  return fish;
});

/** The fish that is leaping, and the seconds until the next leap. */
const leaps = {
  fish: null as { x: number; z: number; a: number; since: number } | null,
  wait: 12,
};

function splash(x: number, z: number) {
  burst({ x, y: 0.15, z }, 0xcfe8f7, 10, 2.2, 2.6, 0.5);
  ringFx(pointAbove({ x, z }, 0), 0xe6f4fb, 0.4, 1.2, 0.7);
  const out = at(x, z, 30);
  if (out) nz({ f: 1800, q: 0.9, dur: 0.16, vol: 0.09, out });
}

function startLeap() {
  const a = 2 * Math.PI * Math.random();
  const d = POND.r * (0.25 + 0.5 * Math.random());
  scene.add(model());
  const x = POND.x + Math.cos(a) * d;
  const z = POND.z + Math.sin(a) * d;
  leaps.fish = { x, z, a: a + 1.5, since: game.time };
  splash(x, z);
}

/** Lets a fish leap out of the pond now and then, by day. */
export function updateJumpingFish(dt: number): void {
  const { fish } = leaps;
  if (!fish) {
    if (inside.indoors || view.reduceMotion || isNight() || distanceToPlayer(POND) >= 36) return;
    leaps.wait -= dt;
    if (leaps.wait > 0) return;
    leaps.wait = 9 + 14 * Math.random();
    startLeap();
    return;
  }
  const u = Math.min(1, (game.time - fish.since) / LEAP_TIME);
  const x = fish.x + 0.9 * u * Math.cos(fish.a);
  const z = fish.z + 0.9 * u * Math.sin(fish.a);
  const { position, rotation } = model();
  position.set(x, 0.9 * Math.sin(Math.PI * u) - 0.05, z);
  // nose up on the way out, down on the way in
  rotation.set(0, -fish.a, Math.cos(Math.PI * u));
  if (u < 1) return;
  splash(x, z);
  model().removeFromParent();
  leaps.fish = null;
}
