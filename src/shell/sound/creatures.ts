import { audio } from '../../engine/sound/audio';
import { sfx } from '../../engine/sound/sfx';
import { rnd } from '../../engine/sound/synth';
import { animals } from '../../farm/animals/animals';
import { animalOf } from '../../farm/animals/kinds';
import { isNight } from '../../farm/clock';
import { isAlive, slimes } from '../../farm/haunts/haunt';
import { soundOutputAt } from '../../farm/spatial-sound';

declare module '../../farm/animals/animals' {
  interface Animal {
    /** seconds until the animal's next sound, such as a moo */
    soundDelay?: number;
  }
}
declare module '../../farm/haunts/haunt' {
  interface Slime {
    /** seconds until the next sound of its hopping */
    hopSoundDelay?: number;
  }
}

/** Plays the sounds of the animals, which are rarer at night, and the hopping of the haunts (night creatures). */
export function updateCreatureSounds(dt: number): void {
  const isNightNow = isNight();
  for (const animal of animals) {
    animal.soundDelay = (animal.soundDelay ?? rnd(1, 6)) - dt;
    if (animal.soundDelay > 0) continue;
    const { call: soundInterval, audibleDistance, sfx: sound } = animalOf(animal.type);
    animal.soundDelay = rnd(...soundInterval) * (isNightNow ? 2.2 : 1);
    if (isNightNow && animal.type === 'galinha') continue;
    const output = soundOutputAt(animal.pos.x, animal.pos.z, audibleDistance, audio.amb);
    if (output) (sfx[sound] as (output: AudioNode) => void)(output);
  }
  for (const haunt of slimes) {
    if (!isAlive(haunt)) continue;
    haunt.hopSoundDelay = (haunt.hopSoundDelay ?? rnd(0.5, 2)) - dt;
    if (haunt.hopSoundDelay > 0) continue;
    haunt.hopSoundDelay = rnd(1.2, 2.8);
    const output = soundOutputAt(haunt.pos.x, haunt.pos.z, 12);
    if (output) sfx.blob(output);
  }
}
