import { noise, tone } from '../engine/sound/audio';
import { sfx } from '../engine/sound/sfx';

declare module '../engine/sound/sfx' {
  interface Sfx {
    till(): void;
    /** a tree comes down */
    fall(): void;
    water(): void;
    plant(): void;
    coin(): void;
    eat(): void;
  }
}

sfx.till = () => noise(0.12, 0.25, 400, 1, 200);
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
