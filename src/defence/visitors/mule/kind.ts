import { game } from '../../../engine/core/game';
import { sfx } from '../../../engine/sound/sfx';
import { nz, osc, rnd } from '../../../engine/sound/synth';
import { isAlive, slimes } from '../../../farm/haunts/haunt';
import { SLIME_KINDS } from '../../../farm/haunts/kinds';
import { SEASON_LEN } from '../../../farm/seasons';
import { forcaMul } from '../../combat/strength';
import { FENCE_DPS } from '../../fence/haunts';
import { PEN_SMASH } from '../../fence/pens';
import { buildMula } from './model';

declare module '../../../engine/sound/sfx' {
  interface Sfx {
    neigh(out?: Out): void;
    /** sounds of something catching fire, and of water on a fire */
    fwoosh(out?: Out): void;
    chiado(out?: Out): void;
  }
}
declare module '../../../farm/haunts/kinds' {
  interface SlimeKindDef {
    /** set for the headless mule, which sets fences on fire */
    mule?: boolean;
  }
}

sfx.neigh = (out) => {
  const p = rnd(0.95, 1.1);
  osc({
    type: 'sawtooth',
    f: 820 * p,
    f2: 1500 * p,
    dur: 0.2,
    vol: 0.045,
    lp: 2600,
    vib: 14,
    vibAmt: 60,
    out,
  });
  osc({
    type: 'sawtooth',
    f: 1500 * p,
    f2: 480 * p,
    dur: 0.75,
    vol: 0.05,
    delay: 0.17,
    lp: 2400,
    vib: 13,
    vibAmt: 95,
    out,
  });
  nz({ type: 'bandpass', f: 1800, f2: 900, q: 1.5, dur: 0.5, vol: 0.03, delay: 0.2, out });
};
sfx.fwoosh = (out) => {
  nz({ type: 'lowpass', f: 300, f2: 1500, dur: 0.5, vol: 0.13, out });
  nz({ type: 'highpass', f: 2500, dur: 0.3, vol: 0.06, delay: 0.1, out });
};
sfx.chiado = (out) => nz({ type: 'highpass', f: 5200, f2: 2600, dur: 0.7, vol: 0.12, out });

/** Number of ordinary haunts that the mule counts for. */
export const MULA_WORTH = 3;

SLIME_KINDS.mula = {
  name: 'Mula sem cabeça',
  um: 'A',
  color: 0x6a4630,
  emissive: 0x5a2206,
  scale: 1.25,
  hp: 180,
  speed: 1.45,
  dmg: 14,
  aggro: 6,
  knock: 0.3,
  coins: 60,
  goo: 0,
  prey: ['crop', 'animal'],
  wind: 0.6,
  voices: ['neigh', 'neigh', 'crackle'],
  mule: true,
  worth: MULA_WORTH,
  grows: true,
  build: buildMula,
};
FENCE_DPS.mula = 2;
PEN_SMASH.add('mula');

/** State of the mule's visit. */
export const mula = {
  /** seconds until the mule appears tonight; 0 if it isn't due */
  t: 0,
  /** day for which the last visit was scheduled */
  dia: 0,
};

/** Returns the mule while it is on the farm. */
export const findMule = () => slimes.find((s) => s.K.mule && isAlive(s));

/** Returns the mule's current strength, which grows with every season. */
export function mulaForca() {
  const n = Math.max(0, Math.floor((game.day - 1) / SEASON_LEN));
  return {
    n,
    hp: Math.round(SLIME_KINDS.rainha.hp * forcaMul()),
    dmg: Math.min(30, 14 + 2 * n),
    /** damage per second of its fire, and of its kicks */
    fdps: Math.min(12, 4 + 1.5 * n),
    kick: Math.min(8, 2 + n),
    coins: 60 + 25 * n,
  };
}
