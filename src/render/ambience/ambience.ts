import { game } from '../../engine/core/game';
import { view } from '../../engine/core/page';
import { STEPS } from '../../engine/core/steps';
import { addToWorld } from '../../engine/world/build';
import { updateAnimals } from '../../farm/animals/walking';
import { dusk } from '../../farm/building/lamps';
import { lightHour, updateLighting } from '../../farm/lighting';
import { dust } from './dust';
import { butterflies, fireflies } from './fliers';
import { ambBichos } from './idles';
import { jumpingFish } from './jumping-fish';
import { mood } from './light';
import { nightGlow } from './night-glow';
import { rooster } from './rooster';
import { lullAnimals, poseSleepers } from './sleep';
import { drips, storm } from './storm';
import { ambSol } from './sun-path';
import { ambPrepara, blow } from './wind';

const told = new Set<string>();

/** Runs the update of a decoration. If it fails, light and animals go on without it, and the error is logged once. */
function decorate(label: string, work: () => void) {
  try {
    work();
  } catch (error) {
    if (!told.has(label)) console.error(`Falhou: ${label}`, error);
    told.add(label);
  }
}

function ambFrame() {
  const h = lightHour();
  mood(h, ambSol(h));
  blow();
  dust();
}

// These updates build on what the farm does with its own light and animals.
addToWorld(() => decorate('vento', ambPrepara));
updateLighting.after(() => decorate('ambiente', ambFrame));
updateAnimals.wrap((inner) => (dt) => {
  decorate('sono dos bichos', lullAnimals);
  inner(dt);
  decorate('sono dos bichos', poseSleepers);
  if (!view.reduceMotion) decorate('gestos dos bichos', () => ambBichos(dt));
});

/** Updates the small life around the player, once per frame. */
export function vidaFrame(dt: number): void {
  if (game.state === 'menu') return;
  rooster();
  fireflies(dt);
  butterflies(dt);
  jumpingFish(dt);
  drips(dt);
  storm(dt);
  nightGlow(dusk.n, dt);
}
STEPS['vida miúda'] = vidaFrame;
