import { audio } from '../../engine/sound/audio';
import { sfx } from '../../engine/sound/sfx';
import { rnd } from '../../engine/sound/synth';
import { animals } from '../../farm/animals/animals';
import { animalOf } from '../../farm/animals/kinds';
import { isNight } from '../../farm/clock';
import { hauntsOut } from '../../farm/haunts/night';
import { at } from '../../farm/hearing';

declare module '../../farm/animals/animals' {
  interface Animal {
    /** seconds to its next call */
    callT?: number;
  }
}

/** Seconds to the next hop of each haunt, by its place in their list. */
const hopT: number[] = [];

/** Animals call, less at night, and haunts can be heard as they hop. */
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
  const haunts = hauntsOut();
  for (let i = 0; i < haunts.length; i++) {
    const left = (hopT[i] ?? rnd(0.5, 2)) - dt;
    hopT[i] = left > 0 ? left : rnd(1.2, 2.8);
    if (left > 0) continue;
    const { x, z } = haunts[i] as { x: number; z: number };
    const out = at(x, z, 12);
    if (out) sfx.blob(out);
  }
}
