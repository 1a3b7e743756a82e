import { sfx } from '../../engine/sound/sfx';
import { osc, rnd } from '../../engine/sound/synth';

declare module '../../engine/sound/sfx' {
  interface Sfx {
    cluck(output?: AudioNode | null): void;
    moo(output?: AudioNode | null): void;
    oink(output?: AudioNode | null): void;
    piu(output?: AudioNode | null): void;
    quack(output?: AudioNode | null): void;
    baa(output?: AudioNode | null): void;
  }
}

sfx.cluck = (output) => {
  const pitch = rnd(0.9, 1.15); // a random pitch, so that no two calls sound alike
  const cluckCount = Math.random() < 0.35 ? 3 : 2;
  for (let i = 0; i < cluckCount; i++) {
    const cluck = {
      frequency: 760 * pitch,
      endFrequency: 520 * pitch,
      duration: 0.07,
      vol: 0.045,
      delay: 0.11 * i,
    };
    osc({ ...cluck, type: 'square', lowPass: 2400, output });
  }
  if (Math.random() > 0.3) return;
  const risingCall = {
    frequency: 600 * pitch,
    endFrequency: 900 * pitch,
    duration: 0.22,
    vol: 0.035,
    delay: 0.11 * cluckCount + 0.04,
  };
  osc({ ...risingCall, type: 'square', lowPass: 2200, output });
};
sfx.moo = (output) => {
  const pitch = rnd(0.92, 1.08);
  osc({
    type: 'sawtooth',
    frequency: 125 * pitch,
    endFrequency: 100 * pitch,
    duration: 1.05,
    vol: 0.11,
    attack: 0.18,
    hold: 0.55,
    lowPass: 280,
    endLowPass: 950,
    vibratoRate: 5,
    vibratoDepth: 2.5,
    output,
  });
};
sfx.oink = (output) => {
  const pitch = rnd(0.9, 1.1);
  const grunt = { type: 'square', lowPass: 900, output } as const;
  osc({ ...grunt, frequency: 260 * pitch, endFrequency: 180 * pitch, duration: 0.16, vol: 0.05 });
  osc({
    ...grunt,
    frequency: 240 * pitch,
    endFrequency: 160 * pitch,
    duration: 0.14,
    vol: 0.045,
    delay: 0.2,
  });
};
sfx.piu = (output) => {
  const pitch = rnd(0.95, 1.1);
  osc({ frequency: 2300 * pitch, endFrequency: 2700 * pitch, duration: 0.06, vol: 0.04, output });
  osc({
    frequency: 2400 * pitch,
    endFrequency: 2900 * pitch,
    duration: 0.07,
    vol: 0.04,
    delay: 0.11,
    output,
  });
};
sfx.quack = (output) => {
  const pitch = rnd(0.92, 1.08);
  const quack = { type: 'sawtooth', lowPass: 1100, output } as const;
  osc({ ...quack, frequency: 520 * pitch, endFrequency: 360 * pitch, duration: 0.16, vol: 0.05 });
  osc({
    ...quack,
    frequency: 500 * pitch,
    endFrequency: 340 * pitch,
    duration: 0.15,
    vol: 0.045,
    delay: 0.22,
  });
};
sfx.baa = (output) => {
  const pitch = rnd(0.92, 1.1);
  osc({
    type: 'sawtooth',
    frequency: 440 * pitch,
    endFrequency: 380 * pitch,
    duration: 0.7,
    vol: 0.05,
    lowPass: 1400,
    output,
    attack: 0.05,
    hold: 0.4,
    vibratoRate: 9,
    vibratoDepth: 14,
  });
};
