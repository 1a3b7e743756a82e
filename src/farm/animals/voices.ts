import { tone } from '../../engine/sound/audio';
import { sfx } from '../../engine/sound/sfx';
import { osc } from '../../engine/sound/synth';

declare module '../../engine/sound/sfx' {
  interface Sfx {
    cluck(out?: AudioNode | null): void;
    moo(out?: AudioNode | null): void;
    oink(out?: AudioNode | null): void;
    piu(out?: AudioNode | null): void;
    quack(out?: AudioNode | null): void;
    baa(out?: AudioNode | null): void;
  }
}

/** No two calls sound alike. */
const pitch = (a: number, b: number) => a + (b - a) * Math.random();

sfx.cluck = (out) => {
  const p = pitch(0.9, 1.15);
  const clucks = Math.random() < 0.35 ? 3 : 2;
  for (let i = 0; i < clucks; i++) {
    const short = { f: 760 * p, f2: 520 * p, dur: 0.07, vol: 0.045, delay: 0.11 * i };
    osc({ ...short, type: 'square', lp: 2400, out });
  }
  if (Math.random() > 0.3) return;
  const rising = { f: 600 * p, f2: 900 * p, dur: 0.22, vol: 0.035, delay: 0.11 * clucks + 0.04 };
  osc({ ...rising, type: 'square', lp: 2200, out });
};
sfx.moo = (out) => {
  const p = pitch(0.92, 1.08);
  osc({
    ...{ type: 'sawtooth', f: 125 * p, f2: 100 * p, dur: 1.05, vol: 0.11, att: 0.18, hold: 0.55 },
    ...{ lp: 280, lp2: 950, vib: 5, vibAmt: 2.5, out },
  });
};
sfx.oink = (out) => {
  const p = pitch(0.9, 1.1);
  tone(260 * p, 0.16, 'square', 0.03, 180 * p, 0, out);
  tone(240 * p, 0.14, 'square', 0.027, 160 * p, 0.2, out);
};
sfx.piu = (out) => {
  const p = pitch(0.95, 1.1);
  tone(2300 * p, 0.06, 'sine', 0.04, 2700 * p, 0, out);
  tone(2400 * p, 0.07, 'sine', 0.04, 2900 * p, 0.11, out);
};
sfx.quack = (out) => {
  const p = pitch(0.92, 1.08);
  tone(520 * p, 0.16, 'sawtooth', 0.035, 360 * p, 0, out);
  tone(500 * p, 0.15, 'sawtooth', 0.03, 340 * p, 0.22, out);
};
sfx.baa = (out) => {
  const p = pitch(0.92, 1.1);
  // it trembles: short notes, one after the other
  for (let i = 0; i < 7; i++) {
    tone((440 - 8 * i) * p, 0.11, 'sawtooth', 0.03, (424 - 8 * i) * p, 0.09 * i, out);
  }
};
