import { sfx } from '../../../engine/sound/sfx';
import { osc, rnd } from '../../../engine/sound/synth';
import { floatTextOnFarm } from '../../../farm/news';
import { playSoundsAt } from '../../../farm/spatial-sound';
import type { Cao } from './dogs';

declare module '../../../engine/sound/sfx' {
  interface Sfx {
    /** a dog barks twice */
    latido(output?: SoundOutput): void;
  }
}

sfx.latido = (output) => {
  const pitch = rnd(0.9, 1.15);
  const barkSound = { type: 'sawtooth', lowPass: 1400, vol: 0.06, output } as const;
  osc({ ...barkSound, frequency: 520 * pitch, endFrequency: 300 * pitch, duration: 0.12 });
  osc({
    ...barkSound,
    frequency: 560 * pitch,
    endFrequency: 320 * pitch,
    duration: 0.13,
    delay: 0.2,
  });
};

/** Distance in metres within which a bark can be heard. */
const BARK_HEARING_DISTANCE = 34;

/** Makes a dog bark. */
export function caoLatido(dog: Cao): void {
  playSoundsAt(dog.pos, BARK_HEARING_DISTANCE, () => sfx.latido());
  floatTextOnFarm(dog.pos, 1.3, 'Au au!', 'info', 0.9);
  dog.headThrust = 0.7;
}
