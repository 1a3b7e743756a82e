import { sfx } from '../../../engine/sound/sfx';
import { osc, rnd } from '../../../engine/sound/synth';
import { playFrom } from '../../../farm/hearing';
import { showFarmText } from '../../../farm/news';
import type { Cao } from './dogs';

declare module '../../../engine/sound/sfx' {
  interface Sfx {
    /** a dog barks twice */
    latido(out?: Out): void;
  }
}

sfx.latido = (out) => {
  const p = rnd(0.9, 1.15);
  const bark = { type: 'sawtooth', lp: 1400, vol: 0.06, out } as const;
  osc({ ...bark, f: 520 * p, f2: 300 * p, dur: 0.12 });
  osc({ ...bark, f: 560 * p, f2: 320 * p, dur: 0.13, delay: 0.2 });
};

/** Distance in metres at which a bark can be heard. */
const HEARING_DISTANCE = 34;

/** Lets a dog bark. */
export function caoLatido(dog: Cao): void {
  playFrom(dog.pos, HEARING_DISTANCE, () => sfx.latido());
  showFarmText(dog.pos, 1.3, 'Au au!', 'info', 0.9);
  dog.lunge = 0.7;
}
