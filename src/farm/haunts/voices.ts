import { type Sfx, sfx } from '../../engine/sound/sfx';
import { makeRecordedSound, nz, osc, rnd } from '../../engine/sound/synth';

declare module '../../engine/sound/sfx' {
  interface Sfx {
    howl(output?: SoundOutput): void;
    moan(output?: SoundOutput): void;
    boo(output?: SoundOutput): void;
    cackle(output?: SoundOutput): void;
    creak(output?: SoundOutput): void;
    crackle(output?: SoundOutput): void;
    growl(output?: SoundOutput): void;
    /** a haunt (night creature) disappears */
    poof(output?: SoundOutput): void;
    /** a light step on straw */
    straw(output?: SoundOutput): void;
    /** a heavy step */
    thud(output?: SoundOutput): void;
    /** a haunt draws back: a warning to step aside */
    windup(isGhost?: boolean, output?: SoundOutput): void;
    /** a haunt strikes */
    whoosh(output?: SoundOutput): void;
    /** a haunt hits a fence */
    ugh(isGhost?: boolean, output?: SoundOutput): void;
  }
}

/** Key of a sound that haunts can make as their voice: one that needs no argument except the output. */
export type Voice = {
  [K in keyof Sfx]: Sfx[K] extends (output?: AudioNode | null) => void ? K : never;
}[keyof Sfx];

/** Number of recorded variants of sounds that are played many times a second. */
const FREQUENT_SOUND_VARIANT_COUNT = 10;
/** Number of recorded variants of sounds that are played every few seconds. */
const VOICE_VARIANT_COUNT = 5;

sfx.howl = (output) => {
  osc({
    frequency: 330,
    endFrequency: 640,
    duration: 0.75,
    vol: 0.08,
    attack: 0.25,
    vibratoRate: 6,
    vibratoDepth: 8,
    output,
  });
  osc({
    frequency: 640,
    endFrequency: 430,
    duration: 1.2,
    vol: 0.08,
    delay: 0.7,
    vibratoRate: 5,
    vibratoDepth: 10,
    output,
  });
};
sfx.moan = makeRecordedSound(0.75, VOICE_VARIANT_COUNT, (output) => {
  const pitch = rnd(0.9, 1.1);
  osc({
    type: 'sawtooth',
    frequency: 150 * pitch,
    endFrequency: 105 * pitch,
    duration: 0.7,
    vol: 0.045,
    attack: 0.15,
    output,
    lowPass: 520,
    vibratoRate: 5,
    vibratoDepth: 6,
  });
});
sfx.boo = makeRecordedSound(0.7, 1, (output) =>
  osc({
    frequency: 520,
    endFrequency: 330,
    duration: 0.65,
    vol: 0.06,
    attack: 0.12,
    vibratoRate: 7,
    vibratoDepth: 18,
    output,
  }),
);
sfx.cackle = makeRecordedSound(0.47, VOICE_VARIANT_COUNT, (output) => {
  const pitch = rnd(0.9, 1.15);
  for (let i = 0; i < 4; i++) {
    osc({
      type: 'square',
      frequency: 330 * pitch - 12 * i,
      endFrequency: 250 * pitch,
      duration: 0.09,
      vol: 0.028,
      output,
      lowPass: 1300,
      delay: 0.11 * i,
    });
  }
});
sfx.creak = makeRecordedSound(0.37, VOICE_VARIANT_COUNT, (output) => {
  osc({
    type: 'sawtooth',
    frequency: 230,
    endFrequency: 150,
    duration: 0.32,
    vol: 0.03,
    output,
    lowPass: 900,
    vibratoRate: 19,
    vibratoDepth: 12,
  });
  nz({ frequency: 900, endFrequency: 400, duration: 0.25, vol: 0.05, resonance: 3, output });
});
sfx.crackle = makeRecordedSound(0.35, VOICE_VARIANT_COUNT, (output) => {
  for (let i = 0; i < 5; i++) {
    const delay = 0.06 * i + rnd(0, 0.03);
    nz({ type: 'highpass', frequency: rnd(3000, 5000), duration: 0.03, vol: 0.08, delay, output });
  }
});
sfx.growl = (output) =>
  osc({
    type: 'sawtooth',
    frequency: 85,
    endFrequency: 70,
    duration: 0.7,
    vol: 0.06,
    attack: 0.08,
    output,
    lowPass: 420,
    vibratoRate: 28,
    vibratoDepth: 9,
  });
sfx.poof = (output) => {
  nz({ type: 'lowpass', frequency: 1400, endFrequency: 300, duration: 0.35, vol: 0.16, output });
  osc({
    type: 'triangle',
    frequency: 300,
    endFrequency: 900,
    duration: 0.3,
    vol: 0.05,
    delay: 0.05,
    output,
  });
};
sfx.straw = makeRecordedSound(0.12, FREQUENT_SOUND_VARIANT_COUNT, (output) =>
  nz({ type: 'highpass', frequency: 3800, endFrequency: 2200, duration: 0.07, vol: 0.045, output }),
);
sfx.thud = makeRecordedSound(0.18, FREQUENT_SOUND_VARIANT_COUNT, (output) => {
  osc({ frequency: 95, endFrequency: 50, duration: 0.13, vol: 0.07, output });
  nz({ type: 'lowpass', frequency: 320, duration: 0.08, vol: 0.035, output });
});
const windupSounds = {
  ghost: makeRecordedSound(0.45, 1, (output) =>
    osc({
      frequency: 320,
      endFrequency: 820,
      duration: 0.4,
      vol: 0.06,
      vibratoRate: 9,
      vibratoDepth: 25,
      output,
    }),
  ),
  body: makeRecordedSound(0.5, 1, (output) =>
    osc({
      type: 'sawtooth',
      frequency: 120,
      endFrequency: 300,
      duration: 0.45,
      vol: 0.045,
      lowPass: 800,
      endLowPass: 1600,
      output,
    }),
  ),
};
sfx.windup = (isGhost, output) => windupSounds[isGhost ? 'ghost' : 'body'](output);
sfx.whoosh = makeRecordedSound(0.25, FREQUENT_SOUND_VARIANT_COUNT, (output) =>
  nz({ frequency: 500, endFrequency: 2600, duration: 0.2, vol: 0.12, resonance: 0.7, output }),
);
const fenceHitSounds = {
  ghost: makeRecordedSound(0.19, 1, (output) =>
    osc({ frequency: 520, endFrequency: 380, duration: 0.14, vol: 0.035, output }),
  ),
  body: makeRecordedSound(0.17, 1, (output) =>
    osc({
      type: 'sawtooth',
      frequency: 135,
      endFrequency: 92,
      duration: 0.12,
      vol: 0.04,
      lowPass: 520,
      output,
    }),
  ),
};
sfx.ugh = (isGhost, output) => fenceHitSounds[isGhost ? 'ghost' : 'body'](output);
