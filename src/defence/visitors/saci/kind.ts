import { game } from '../../../engine/core/game';
import { sfx } from '../../../engine/sound/sfx';
import { nz, osc, rnd } from '../../../engine/sound/synth';
import type { Animal } from '../../../farm/animals/animals';
import type { Slime } from '../../../farm/haunts/haunt';
import { SLIME_KINDS } from '../../../farm/haunts/kinds';
import { buildSaci } from './model';

declare module '../../../engine/sound/sfx' {
  interface Sfx {
    /** the Saci's laugh */
    risada(out?: Out): void;
    /** whistle of a whirlwind in the woods */
    assobio(out?: Out): void;
  }
}

declare module '../../../farm/haunts/kinds' {
  interface SlimeKindDef {
    /** set for the Saci, who has his own movement: other haunts stop at fences and follow people */
    saci?: boolean;
  }
}

sfx.risada = (out) => {
  const p = rnd(0.95, 1.08);
  for (let k = 0; k < 4; k++) {
    osc({
      type: 'triangle',
      f: 980 * p + 40 * k,
      f2: 1250 * p + 30 * k,
      dur: 0.11,
      vol: 0.05,
      lp: 3200,
      vib: 22,
      vibAmt: 40,
      delay: 0.13 * k,
      out,
    });
  }
};
sfx.assobio = (out) => {
  osc({ f: 1500, f2: 2400, dur: 0.5, vol: 0.05, out });
  osc({ f: 2400, f2: 1300, dur: 0.7, vol: 0.045, delay: 0.5, out });
  nz({ type: 'bandpass', f: 600, f2: 1800, q: 1.2, dur: 1.2, vol: 0.05, out });
};

SLIME_KINDS.saci = {
  name: 'Saci',
  um: 'O',
  color: 0xc8302a,
  emissive: 0,
  scale: 1,
  hp: 100,
  speed: 1,
  dmg: 0,
  aggro: 0,
  knock: 0.55,
  coins: 70,
  goo: 0,
  prey: [],
  wind: 0.4,
  saci: true,
  worth: 0, // no damage to the farm while the player sleeps
  voices: ['risada'],
  build: buildSaci,
};

export const saciE = ({ K }: Slime) => K.saci === true;

/** State of the visit of the Saci, a figure of folklore who comes by day to steal an animal. */
export const SACI = {
  /** the Saci while he is on the farm, and the animal on his rope */
  s: null as Slime | null,
  a: null as Animal | null,
  /** true if the last animal is lost for good; sent to guests */
  levou: false,
  /** last day for which a visit was decided, and its hour; 0 for no visit */
  dia: -1,
  hora: 0,
  /** seconds left between the warning and the Saci's arrival; 0 before the warning */
  avisoT: 0,
  /** `game.time` at which the Saci disappears with the animal */
  fim: 0,
};

/** Returns the seconds until the Saci disappears with the animal. */
export const secondsLeft = () => Math.max(0, Math.ceil(SACI.fim - game.time));
