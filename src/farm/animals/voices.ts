import { sfx } from '../../engine/sound/sfx';
import { osc, rnd } from '../../engine/sound/synth';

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

sfx.cluck = (out) => {
  const pitch = rnd(0.9, 1.15); // a random pitch, so that no two calls sound alike
  const clucks = Math.random() < 0.35 ? 3 : 2;
  for (let i = 0; i < clucks; i++) {
    const short = { f: 760 * pitch, f2: 520 * pitch, dur: 0.07, vol: 0.045, delay: 0.11 * i };
    osc({ ...short, type: 'square', lp: 2400, out });
  }
  if (Math.random() > 0.3) return;
  const rising = {
    f: 600 * pitch,
    f2: 900 * pitch,
    dur: 0.22,
    vol: 0.035,
    delay: 0.11 * clucks + 0.04,
  };
  osc({ ...rising, type: 'square', lp: 2200, out });
};
sfx.moo = (out) => {
  const pitch = rnd(0.92, 1.08);
  osc({
    type: 'sawtooth',
    f: 125 * pitch,
    f2: 100 * pitch,
    dur: 1.05,
    vol: 0.11,
    att: 0.18,
    hold: 0.55,
    lp: 280,
    lp2: 950,
    vib: 5,
    vibAmt: 2.5,
    out,
  });
};
sfx.oink = (out) => {
  const pitch = rnd(0.9, 1.1);
  const grunt = { type: 'square', lp: 900, out } as const;
  osc({ ...grunt, f: 260 * pitch, f2: 180 * pitch, dur: 0.16, vol: 0.05 });
  osc({ ...grunt, f: 240 * pitch, f2: 160 * pitch, dur: 0.14, vol: 0.045, delay: 0.2 });
};
sfx.piu = (out) => {
  const pitch = rnd(0.95, 1.1);
  osc({ f: 2300 * pitch, f2: 2700 * pitch, dur: 0.06, vol: 0.04, out });
  osc({ f: 2400 * pitch, f2: 2900 * pitch, dur: 0.07, vol: 0.04, delay: 0.11, out });
};
sfx.quack = (out) => {
  const pitch = rnd(0.92, 1.08);
  const call = { type: 'sawtooth', lp: 1100, out } as const;
  osc({ ...call, f: 520 * pitch, f2: 360 * pitch, dur: 0.16, vol: 0.05 });
  osc({ ...call, f: 500 * pitch, f2: 340 * pitch, dur: 0.15, vol: 0.045, delay: 0.22 });
};
sfx.baa = (out) => {
  const pitch = rnd(0.92, 1.1);
  osc({
    type: 'sawtooth',
    f: 440 * pitch,
    f2: 380 * pitch,
    dur: 0.7,
    vol: 0.05,
    lp: 1400,
    out,
    att: 0.05,
    hold: 0.4,
    vib: 9,
    vibAmt: 14,
  });
};
