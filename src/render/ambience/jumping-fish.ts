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
import { distanceToPlayer } from '../../farm/player';
import { soundOutputAt } from '../../farm/spatial-sound';

/** Duration of a fish's leap, in seconds. */
const LEAP_TIME = 0.85;

const fishModel = once(() => {
  const fish = buildFish({ color: 0xc9d8e2, finColor: 0x9fb4c2 });
  fish.scale.setScalar(0.26);
  return fish;
});

const leapState = {
  /** the fish that is leaping out of the pond, or null */
  fish: null as { x: number; z: number; angle: number; startTime: number } | null,
  /** seconds until the next leap */
  leapDelay: 12,
};

function splash(x: number, z: number) {
  burst({ x, y: 0.15, z }, 0xcfe8f7, 10, 2.2, 2.6, 0.5);
  ringFx(pointAbove({ x, z }, 0), 0xe6f4fb, 0.4, 1.2, 0.7);
  const output = soundOutputAt(x, z, 30);
  if (output) nz({ frequency: 1800, resonance: 0.9, duration: 0.16, vol: 0.09, output });
}

function startLeap() {
  const angle = 2 * Math.PI * Math.random();
  const distance = POND.radius * (0.25 + 0.5 * Math.random());
  scene.add(fishModel());
  const x = POND.x + Math.cos(angle) * distance;
  const z = POND.z + Math.sin(angle) * distance;
  leapState.fish = { x, z, angle: angle + 1.5, startTime: game.time };
  splash(x, z);
}

/** Lets a fish leap out of the pond now and then, by day. */
export function updateJumpingFish(dt: number): void {
  const { fish } = leapState;
  if (!fish) {
    if (view.prefersReducedMotion || isNight() || distanceToPlayer(POND) >= 36) return;
    leapState.leapDelay -= dt;
    if (leapState.leapDelay > 0) return;
    leapState.leapDelay = 9 + 14 * Math.random();
    startLeap();
    return;
  }
  const progress = Math.min(1, (game.time - fish.startTime) / LEAP_TIME);
  const x = fish.x + 0.9 * progress * Math.cos(fish.angle);
  const z = fish.z + 0.9 * progress * Math.sin(fish.angle);
  const { position, rotation } = fishModel();
  position.set(x, 0.9 * Math.sin(Math.PI * progress) - 0.05, z);
  // the nose points up when the fish leaves the water, and down when it falls back
  rotation.set(0, -fish.angle, Math.cos(Math.PI * progress));
  if (progress < 1) return;
  splash(x, z);
  fishModel().removeFromParent();
  leapState.fish = null;
}
