import { game } from '../../../engine/core/game';
import { sfx } from '../../../engine/sound/sfx';
import { nz, osc, rnd } from '../../../engine/sound/synth';
import { livingBoss } from '../../../farm/haunts/haunt';
import { SLIME_KINDS } from '../../../farm/haunts/kinds';
import { SEASON_LEN } from '../../../farm/seasons';
import { forcaMul } from '../../combat/strength';
import { FENCE_DPS } from '../../fence/haunts';
import { PEN_SMASH } from '../../fence/pens';
import { buildMula } from './model';

declare module '../../../engine/sound/sfx' {
  interface Sfx {
    neigh(output?: SoundOutput): void;
    /** sound of something catching fire */
    fwoosh(output?: SoundOutput): void;
    /** hiss of water on a fire */
    chiado(output?: SoundOutput): void;
  }
}

sfx.neigh = (output) => {
  const pitch = rnd(0.95, 1.1);
  osc({
    type: 'sawtooth',
    frequency: 820 * pitch,
    endFrequency: 1500 * pitch,
    duration: 0.2,
    vol: 0.045,
    lowPass: 2600,
    vibratoRate: 14,
    vibratoDepth: 60,
    output,
  });
  osc({
    type: 'sawtooth',
    frequency: 1500 * pitch,
    endFrequency: 480 * pitch,
    duration: 0.75,
    vol: 0.05,
    delay: 0.17,
    lowPass: 2400,
    vibratoRate: 13,
    vibratoDepth: 95,
    output,
  });
  nz({
    type: 'bandpass',
    frequency: 1800,
    endFrequency: 900,
    resonance: 1.5,
    duration: 0.5,
    vol: 0.03,
    delay: 0.2,
    output,
  });
};
sfx.fwoosh = (output) => {
  nz({ type: 'lowpass', frequency: 300, endFrequency: 1500, duration: 0.5, vol: 0.13, output });
  nz({ type: 'highpass', frequency: 2500, duration: 0.3, vol: 0.06, delay: 0.1, output });
};
sfx.chiado = (output) =>
  nz({ type: 'highpass', frequency: 5200, endFrequency: 2600, duration: 0.7, vol: 0.12, output });

/** Number of ordinary haunts (night creatures) that are as dangerous for the farm as the mule. */
export const MULE_THREAT_VALUE = 3;

SLIME_KINDS.mula = {
  name: 'Mula sem cabeça',
  um: 'A',
  color: 0x6a4630,
  glowColor: 0x5a2206,
  scale: 1.25,
  hp: 180,
  speedFactor: 1.45,
  damage: 14,
  aggroDistance: 6,
  knockbackFactor: 0.3,
  coins: 60,
  strawCount: 0,
  prey: ['crop', 'animal'],
  windupTime: 0.6,
  voices: ['neigh', 'neigh', 'crackle'],
  threatValue: MULE_THREAT_VALUE,
  scalesWithLevel: true,
  buildModel: buildMula,
};
FENCE_DPS.mula = 2;
PEN_SMASH.add('mula');

/** State of the mule's visit. */
export const mula = {
  /** seconds until the mule appears tonight; 0 if it isn't due */
  arrivalDelay: 0,
  /** day of the mule's last visit, set before the mule appears; prevents a second visit in the same night */
  lastVisitDay: 0,
};

/** Returns the mule while it is on the farm. */
export const findMule = () => livingBoss('mula');

/** Returns the mule's current strength, which grows with every season. */
export function mulaForca() {
  const seasonCount = Math.max(0, Math.floor((game.day - 1) / SEASON_LEN));
  return {
    seasonCount,
    hp: Math.round(SLIME_KINDS.rainha.hp * forcaMul()),
    damage: Math.min(30, 14 + 2 * seasonCount),
    /** damage of its fire to a burning piece of fence */
    fireDamagePerSecond: Math.min(12, 4 + 1.5 * seasonCount),
    /** damage of its kicks to a fence */
    kickDamagePerSecond: Math.min(8, 2 + seasonCount),
    coins: 60 + 25 * seasonCount,
  };
}
