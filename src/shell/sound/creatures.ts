import { audio } from '../../engine/sound/audio';
import { sfx } from '../../engine/sound/sfx';
import { rnd } from '../../engine/sound/synth';
import { animals } from '../../farm/animals/animals';
import { animalOf } from '../../farm/animals/kinds';
import { isNight } from '../../farm/clock';
import { alive, slimes } from '../../farm/haunts/haunt';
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
  for (const a of animals) {
    a.callT = (a.callT ?? rnd(1, 6)) - dt;
    if (a.callT > 0) continue;
    const { call, range, sfx: voice } = animalOf(a.type);
    a.callT = rnd(...call) * (night ? 2.2 : 1);
    if (night && a.type === 'galinha') continue;
    const out = at(a.pos.x, a.pos.z, range, audio.amb);
    if (out) (sfx[voice] as (out: AudioNode) => void)(out);
  }
  for (const s of slimes) {
    if (!alive(s)) continue;
    s.blobT = (s.blobT ?? rnd(0.5, 2)) - dt;
    if (s.blobT > 0) continue;
    s.blobT = rnd(1.2, 2.8);
    const out = at(s.pos.x, s.pos.z, 12);
    if (out) sfx.blob(out);
  }
}
