import { game } from '../../engine/core/game';
import { FRAME_STEPS } from '../../engine/core/steps';
import { queueWorldBuild } from '../../engine/world/build';
import { updateAnimals } from '../../farm/animals/walking';
import { lampLight } from '../../farm/building/lamps';
import { lightingHour, updateLighting } from '../../farm/lighting';
import { raiseDust } from './dust';
import { updateButterflies, updateFireflies } from './fliers';
import { ambBichos } from './idle-movements';
import { updateJumpingFish } from './jumping-fish';
import { adjustLight } from './light';
import { updateNightGlow } from './night-glow';
import { rooster } from './rooster';
import { lullAnimals, poseSleepers } from './sleep';
import { playDrips, updateStorm } from './storm';
import { ambSol } from './sun-path';
import { ambPrepara, updateWind } from './wind';

const loggedErrors = new Set<string>();

/** Updates a decoration. If that fails, the error is logged once, and the rest of the frame is still updated. */
function updateDecoration(label: string, update: () => void) {
  try {
    update();
  } catch (error) {
    if (!loggedErrors.has(label)) console.error(`Falhou: ${label}`, error);
    loggedErrors.add(label);
  }
}

function ambFrame() {
  const hour = lightingHour();
  adjustLight(hour, ambSol(hour));
  updateWind();
  raiseDust();
}

// Most of these updates change what the farm has just set, such as the light or an animal's pose, so they run after it.
queueWorldBuild(() => updateDecoration('vento', ambPrepara));
updateLighting.after(() => updateDecoration('ambiente', ambFrame));
updateAnimals.wrap((inner) => (dt) => {
  updateDecoration('sono dos bichos', lullAnimals);
  inner(dt);
  updateDecoration('sono dos bichos', poseSleepers);
  updateDecoration('gestos dos bichos', () => ambBichos(dt));
});

/** Updates the small decorations around the player, such as butterflies, once per frame. */
export function vidaFrame(dt: number): void {
  if (game.state === 'menu') return;
  rooster();
  updateFireflies(dt);
  updateButterflies(dt);
  updateJumpingFish(dt);
  playDrips(dt);
  updateStorm(dt);
  updateNightGlow(lampLight.brightness, dt);
}
FRAME_STEPS['vida miúda'] = vidaFrame;
