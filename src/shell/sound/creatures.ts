import { audio } from '../../engine/sound/audio';
import { sfx } from '../../engine/sound/sfx';
import { rnd } from '../../engine/sound/synth';
import { animals } from '../../farm/animals/animals';
import { animalOf } from '../../farm/animals/kinds';
import { isNight } from '../../farm/clock';
import { isAlive, slimes } from '../../farm/haunts/haunt';
import { at } from '../../farm/hearing';

declare module '../../farm/animals/animals' {
  interface Animal {
    /** seconds until its next call */
    callT?: number;
  }
}
declare module '../../farm/haunts/haunt' {
  interface Slime {
    /** seconds until the next sound of its hopping */
    blobT?: number;
  }
}

/** Plays the calls of the animals, which are rarer at night, and the hopping of the haunts. */
export function updateCreatureSounds(dt: number): void {
  const night = isNight();
  for (const animal of animals) {
    animal.callT = (animal.callT ?? rnd(1, 6)) - dt;
    if (animal.callT > 0) continue;
    const { call, range, sfx: voice } = animalOf(animal.type);
    animal.callT = rnd(...call) * (night ? 2.2 : 1);
    if (night && animal.type === 'galinha') continue;
    const out = at(animal.pos.x, animal.pos.z, range, audio.amb);
    if (out) (sfx[voice] as (out: AudioNode) => void)(out);
  }
  for (const haunt of slimes) {
    if (!isAlive(haunt)) continue;
    haunt.blobT = (haunt.blobT ?? rnd(0.5, 2)) - dt;
    if (haunt.blobT > 0) continue;
    haunt.blobT = rnd(1.2, 2.8);
    const out = at(haunt.pos.x, haunt.pos.z, 12);
    if (out) sfx.blob(out);
  }
}
