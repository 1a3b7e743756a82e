import { type Sfx, sfx } from '../../engine/sound/sfx';
import { makeRecordedSound, nz, osc, rnd } from '../../engine/sound/synth';

declare module '../../engine/sound/sfx' {
  interface Sfx {
    howl(out?: Out): void;
    moan(out?: Out): void;
    boo(out?: Out): void;
    cackle(out?: Out): void;
    creak(out?: Out): void;
    crackle(out?: Out): void;
    growl(out?: Out): void;
    /** a haunt disappears */
    poof(out?: Out): void;
    /** a light step on straw */
    straw(out?: Out): void;
    /** a heavy step */
    thud(out?: Out): void;
    /** a haunt draws back: a warning to step aside */
    windup(ghost?: boolean, out?: Out): void;
    /** a haunt strikes */
    whoosh(out?: Out): void;
    /** a haunt hits a fence */
    ugh(ghost?: boolean, out?: Out): void;
  }
}

/** The sounds that a haunt can make by itself: those that need no argument but the output. */
export type Voice = {
  [K in keyof Sfx]: Sfx[K] extends (out?: AudioNode | null) => void ? K : never;
}[keyof Sfx];

/** Number of recorded variants of sounds that are played many times a second. */
const STEP_VARIANTS = 10;
/** Number of recorded variants of sounds that are played every few seconds. */
const VOICE_VARIANTS = 5;

sfx.howl = (out) => {
  osc({ f: 330, f2: 640, dur: 0.75, vol: 0.08, att: 0.25, vib: 6, vibAmt: 8, out });
  osc({ f: 640, f2: 430, dur: 1.2, vol: 0.08, delay: 0.7, vib: 5, vibAmt: 10, out });
};
sfx.moan = makeRecordedSound(0.75, VOICE_VARIANTS, (out) => {
  const pitch = rnd(0.9, 1.1);
  osc({
    type: 'sawtooth',
    f: 150 * pitch,
    f2: 105 * pitch,
    dur: 0.7,
    vol: 0.045,
    att: 0.15,
    out,
    lp: 520,
    vib: 5,
    vibAmt: 6,
  });
});
sfx.boo = makeRecordedSound(0.7, 1, (out) =>
  osc({ f: 520, f2: 330, dur: 0.65, vol: 0.06, att: 0.12, vib: 7, vibAmt: 18, out }),
);
sfx.cackle = makeRecordedSound(0.47, VOICE_VARIANTS, (out) => {
  const pitch = rnd(0.9, 1.15);
  for (let k = 0; k < 4; k++) {
    osc({
      type: 'square',
      f: 330 * pitch - 12 * k,
      f2: 250 * pitch,
      dur: 0.09,
      vol: 0.028,
      out,
      lp: 1300,
      delay: 0.11 * k,
    });
  }
});
sfx.creak = makeRecordedSound(0.37, VOICE_VARIANTS, (out) => {
  osc({
    type: 'sawtooth',
    f: 230,
    f2: 150,
    dur: 0.32,
    vol: 0.03,
    out,
    lp: 900,
    vib: 19,
    vibAmt: 12,
  });
  nz({ f: 900, f2: 400, dur: 0.25, vol: 0.05, q: 3, out });
});
sfx.crackle = makeRecordedSound(0.35, VOICE_VARIANTS, (out) => {
  for (let k = 0; k < 5; k++) {
    const delay = 0.06 * k + rnd(0, 0.03);
    nz({ type: 'highpass', f: rnd(3000, 5000), dur: 0.03, vol: 0.08, delay, out });
  }
});
sfx.growl = (out) =>
  osc({
    type: 'sawtooth',
    f: 85,
    f2: 70,
    dur: 0.7,
    vol: 0.06,
    att: 0.08,
    out,
    lp: 420,
    vib: 28,
    vibAmt: 9,
  });
sfx.poof = (out) => {
  nz({ type: 'lowpass', f: 1400, f2: 300, dur: 0.35, vol: 0.16, out });
  osc({ type: 'triangle', f: 300, f2: 900, dur: 0.3, vol: 0.05, delay: 0.05, out });
};
sfx.straw = makeRecordedSound(0.12, STEP_VARIANTS, (out) =>
  nz({ type: 'highpass', f: 3800, f2: 2200, dur: 0.07, vol: 0.045, out }),
);
sfx.thud = makeRecordedSound(0.18, STEP_VARIANTS, (out) => {
  osc({ f: 95, f2: 50, dur: 0.13, vol: 0.07, out });
  nz({ type: 'lowpass', f: 320, dur: 0.08, vol: 0.035, out });
});
const windups = {
  ghost: makeRecordedSound(0.45, 1, (out) =>
    osc({ f: 320, f2: 820, dur: 0.4, vol: 0.06, vib: 9, vibAmt: 25, out }),
  ),
  body: makeRecordedSound(0.5, 1, (out) =>
    osc({ type: 'sawtooth', f: 120, f2: 300, dur: 0.45, vol: 0.045, lp: 800, lp2: 1600, out }),
  ),
};
sfx.windup = (ghost, out) => windups[ghost ? 'ghost' : 'body'](out);
sfx.whoosh = makeRecordedSound(0.25, STEP_VARIANTS, (out) =>
  nz({ f: 500, f2: 2600, dur: 0.2, vol: 0.12, q: 0.7, out }),
);
const ughs = {
  ghost: makeRecordedSound(0.19, 1, (out) => osc({ f: 520, f2: 380, dur: 0.14, vol: 0.035, out })),
  body: makeRecordedSound(0.17, 1, (out) =>
    osc({ type: 'sawtooth', f: 135, f2: 92, dur: 0.12, vol: 0.04, lp: 520, out }),
  ),
};
sfx.ugh = (ghost, out) => ughs[ghost ? 'ghost' : 'body'](out);
