import { noise, tone } from '../engine/sound/audio';
import { sfx } from '../engine/sound/sfx';
import { makeRecordedSound, nz, osc, rnd } from '../engine/sound/synth';

declare module '../engine/sound/sfx' {
  interface Sfx {
    till(output?: SoundOutput): void;
    /** an axe bites into wood */
    chop(output?: SoundOutput): void;
    /** a tree falls */
    timber(output?: SoundOutput): void;
    /** a pickaxe strikes stone */
    pick(output?: SoundOutput): void;
    /** a rock breaks */
    fall(output?: SoundOutput): void;
    water(output?: SoundOutput): void;
    plant(output?: SoundOutput): void;
    coin(output?: SoundOutput): void;
    eat(output?: SoundOutput): void;
    /** a night creature hops */
    blob(output?: SoundOutput): void;
    /** a deer is brought down */
    deerDown(output?: SoundOutput): void;
  }
}

sfx.till = (output) => noise(0.12, 0.25, 400, 1, 200, output);
sfx.chop = (output) => {
  nz({ frequency: 1800, resonance: 2.5, duration: 0.05, vol: 0.35, output });
  osc({
    type: 'triangle',
    frequency: rnd(205, 240),
    endFrequency: 110,
    duration: 0.12,
    vol: 0.22,
    output,
  });
  nz({ type: 'lowpass', frequency: 520, endFrequency: 240, duration: 0.14, vol: 0.18, output });
};
sfx.timber = (output) => {
  // the trunk creaks, the leaves rustle, the trunk hits the ground
  osc({
    type: 'sawtooth',
    frequency: 190,
    endFrequency: 95,
    duration: 0.55,
    vol: 0.05,
    output,
    lowPass: 700,
    vibratoRate: 11,
    vibratoDepth: 12,
  });
  nz({
    type: 'highpass',
    frequency: 4000,
    duration: 0.5,
    vol: 0.1,
    attack: 0.1,
    delay: 0.35,
    output,
  });
  nz({
    type: 'lowpass',
    frequency: 1200,
    endFrequency: 110,
    duration: 0.75,
    vol: 0.42,
    delay: 0.5,
    output,
  });
  osc({ frequency: 75, endFrequency: 36, duration: 0.5, vol: 0.32, delay: 0.5, output });
};
sfx.pick = (output) => {
  noise(0.07, 0.3, 2200, 3, 1500, output);
  tone(320, 0.06, 'square', 0.05, 200, 0, output);
};
sfx.fall = (output) => {
  noise(0.5, 0.25, 300, 0.8, 90, output);
  tone(70, 0.4, 'sine', 0.2, 45, 0, output);
};
sfx.water = (output) => noise(0.35, 0.12, 2500, 0.6, 1200, output);
sfx.plant = (output) => tone(520, 0.08, 'triangle', 0.1, 700, 0, output);
sfx.coin = (output) => {
  tone(988, 0.08, 'square', 0.06, 0, 0, output);
  tone(1319, 0.16, 'square', 0.06, 0, 0.07, output);
};
sfx.eat = (output) => noise(0.25, 0.2, 300, 1.5, 150, output);
sfx.blob = makeRecordedSound(0.17, 10, (output) => {
  osc({
    frequency: rnd(170, 230),
    endFrequency: rnd(320, 380),
    duration: 0.12,
    vol: 0.08,
    vibratoRate: 30,
    vibratoDepth: 25,
    output,
  });
});
sfx.deerDown = (output) => {
  osc({
    type: 'sawtooth',
    frequency: 560,
    endFrequency: 380,
    duration: 0.3,
    vol: 0.045,
    lowPass: 1400,
    output,
  });
  nz({
    type: 'lowpass',
    frequency: 600,
    endFrequency: 120,
    duration: 0.35,
    vol: 0.3,
    delay: 0.18,
    output,
  });
  osc({ frequency: 95, endFrequency: 42, duration: 0.35, vol: 0.28, delay: 0.18, output });
};
