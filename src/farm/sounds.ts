import { noise, tone } from '../engine/sound/audio';
import { sfx } from '../engine/sound/sfx';

declare module '../engine/sound/sfx' {
  interface Sfx {
    till(): void;
    /** an axe bites into wood */
    chop(): void;
    /** a tree falls */
    timber(): void;
    /** a pickaxe strikes stone */
    pick(): void;
    /** a rock breaks */
    fall(): void;
    water(): void;
    plant(): void;
    coin(): void;
    eat(): void;
  }
}

sfx.till = () => noise(0.12, 0.25, 400, 1, 200);
sfx.chop = () => {
  noise(0.05, 0.35, 1800, 2.5);
  tone(205 + 35 * Math.random(), 0.12, 'triangle', 0.22, 110);
  noise(0.14, 0.2, 420, 0.8, 240);
};
sfx.timber = () => {
  // the trunk creaks, the leaves rush, the ground answers
  for (const [at, f] of [0, 0.13, 0.24, 0.33].map((t, i) => [t, 190 - 24 * i] as const)) {
    tone(f, 0.14, 'sawtooth', 0.05, f * 0.8, at);
  }
  noise(0.5, 0.12, 5200, 0.6, 3000, null, 0.35);
  noise(0.7, 0.45, 700, 0.7, 110, null, 0.5);
  tone(75, 0.5, 'sine', 0.32, 36, 0.5);
};
sfx.pick = () => {
  noise(0.07, 0.3, 2200, 3, 1500);
  tone(320, 0.06, 'square', 0.05, 200);
};
sfx.fall = () => {
  noise(0.5, 0.25, 300, 0.8, 90);
  tone(70, 0.4, 'sine', 0.2, 45);
};
sfx.water = () => noise(0.35, 0.12, 2500, 0.6, 1200);
sfx.plant = () => tone(520, 0.08, 'triangle', 0.1, 700);
sfx.coin = () => {
  tone(988, 0.08, 'square', 0.06);
  tone(1319, 0.16, 'square', 0.06, 0, 0.07);
};
sfx.eat = () => noise(0.25, 0.2, 300, 1.5, 150);
