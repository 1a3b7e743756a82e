import { game } from '../../engine/core/game';
import { view } from '../../engine/core/page';
import { STEPS } from '../../engine/core/steps';
import { addToWorld } from '../../engine/world/build';
import { updateAnimals } from '../../farm/animals/walking';
import { dusk } from '../../farm/building/lamps';
import { lightHour, updateLighting } from '../../farm/lighting';
import { raiseDust } from './dust';
import { updateButterflies, updateFireflies } from './fliers';
import { ambBichos } from './idles';
import { updateJumpingFish } from './jumping-fish';
import { adjustLight } from './light';
import { updateNightGlow } from './night-glow';
import { rooster } from './rooster';
import { lullAnimals, poseSleepers } from './sleep';
import { playDrips, updateStorm } from './storm';
import { ambSol } from './sun-path';
import { ambPrepara, updateWind } from './wind';

const loggedErrors = new Set<string>();

/** Runs the update of a decoration. If it fails, light and animals go on without it, and the error is logged once. */
function runDecoration(label: string, work: () => void) {
  try {
    work();
  } catch (error) {
    if (!loggedErrors.has(label)) console.error(`Falhou: ${label}`, error);
    loggedErrors.add(label);
  }
}

function ambFrame() {
  const h = lightHour();
  adjustLight(h, ambSol(h));
  updateWind();
  raiseDust();
}

// These updates build on what the farm does with its own light and animals.
addToWorld(() => runDecoration('vento', ambPrepara));
updateLighting.after(() => runDecoration('ambiente', ambFrame));
updateAnimals.wrap((inner) => (dt) => {
  runDecoration('sono dos bichos', lullAnimals);
  inner(dt);
  runDecoration('sono dos bichos', poseSleepers);
  if (!view.reduceMotion) runDecoration('gestos dos bichos', () => ambBichos(dt));
});

/** Updates the small life around the player, once per frame. */
export function vidaFrame(dt: number): void {
  if (game.state === 'menu') return;
  rooster();
  updateFireflies(dt);
  updateButterflies(dt);
  updateJumpingFish(dt);
  playDrips(dt);
  updateStorm(dt);
  updateNightGlow(dusk.n, dt);
}
STEPS['vida miúda'] = vidaFrame;
