import { game } from '../../engine/core/game';
import { hook } from '../../engine/core/hook';
import { randomBetween } from '../../engine/core/random';
import { integer } from '../../engine/core/schemas';
import { section } from '../../engine/core/section';
import { removeCrop } from '../beds';
import { isNight } from '../clock';
import { multiplayerRole } from '../deed';
import { calmMode, nightRaid } from '../night';
import { defineSyncedState, STATES_BY_MESSAGE_KEY } from '../shared';
import { nightThreat } from '../sleep';
import { exposedCrops } from './goals';
import { isAlive, slimes, spawnSlime } from './haunt';
import { queenAhead } from './queen';

declare module './haunt' {
  interface Slime {
    /** true for haunts that count towards `nightCap`; the queen, her wisps and the headless mule don't */
    countsTowardsNightCap?: true;
  }
}

/** Returns how many haunts (night creatures) come out of the woods tonight. */
export const nightCap = hook((): number => (calmMode() ? 0 : Math.min(2 + game.day, 12)));

/** On a guest's device: the host's result of `slimesAhead`, because only the host counts the haunts. */
const hostNight = { threat: 0 };

/**
 * Returns how many haunts threaten the farm tonight: those that have come and those that will. Strong ones count as
 * several.
 */
export const slimesAhead = hook((): number => {
  if (multiplayerRole() === 'guest') return hostNight.threat;
  if (calmMode()) return 0;
  let count = Math.max(0, nightCap() - game.hauntsSpawned) + queenAhead();
  for (const haunt of slimes) if (isAlive(haunt)) count += haunt.def.threatValue ?? 1;
  return count;
});

STATES_BY_MESSAGE_KEY.ameaca = defineSyncedState({
  getState: slimesAhead,
  schema: integer(),
  applyState: (threat) => {
    hostNight.threat = threat;
  },
});

/** True if haunts threaten the farm tonight. The game then pauses while nobody uses the page. */
export const isFarmThreatened = () => isNight() && slimesAhead() > 0;

/** Adds the night's next haunt when its time has come. */
export function spawnHaunts(dt: number): void {
  game.hauntDelay -= dt;
  if (game.hauntDelay > 0 || game.hauntsSpawned >= nightCap()) return;
  spawnSlime().countsTowardsNightCap = true;
  game.hauntsSpawned++;
  game.hauntDelay = randomBetween(3, 6);
}

/** Saves how many of tonight's haunts were defeated, so that they don't come again if the farm is loaded tonight. */
export const nightSection = section({
  read: integer(),
  write: () =>
    Math.max(
      0,
      game.hauntsSpawned -
        slimes.filter((haunt) => haunt.countsTowardsNightCap && isAlive(haunt)).length,
    ),
  load: (defeatedCount = 0) => {
    game.hauntsSpawned = defeatedCount;
  },
});

/**
 * Simulates an attack on the fence while the player sleeps. `raidStrength` is the number of haunts; a strong one counts
 * as several. Returns how many get in (`left`), and how many pieces of fence they break. `held` is 1 if the fence
 * stopped them all. Implemented by the fence module; without it, all get in.
 */
export const fenceSleep = hook(
  (raidStrength: number): { left: number; brokenFencePieceCount: number; held?: number } => ({
    left: raidStrength,
    brokenFencePieceCount: 0,
  }),
);

nightRaid.answer(() => {
  const raidStrength = slimesAhead();
  const exposedBeds = exposedCrops();
  const {
    left: intruderCount,
    brokenFencePieceCount,
    held: stoppedAll = 0,
  } = fenceSleep(raidStrength);
  let lostPlantCount = 0;
  while (lostPlantCount < intruderCount && exposedBeds.length) {
    const [bed] = exposedBeds.splice(Math.floor(randomBetween(0, exposedBeds.length)), 1);
    if (bed) removeCrop(bed);
    lostPlantCount++;
  }
  return { raidStrength, lost: lostPlantCount, brokenFencePieceCount, held: stoppedAll > 0 };
});

nightThreat.answer(() => ({
  raidStrength: slimesAhead(),
  exposedPlantCount: exposedCrops().length,
}));
