import { noise, tone } from '../../engine/sound/audio';
import { soundsFrom } from '../../farm/hearing';
import { type FencePiece, stoneTier } from './piece';

/** Distance in metres within which a blow on the fence can be heard. */
export const HEARD = 30;

/** Plays the sound of a blow on a piece. Stone sounds higher than wood. */
export function fenceThock(p: FencePiece): void {
  const stone = stoneTier(p);
  soundsFrom(p, HEARD, () => {
    noise(0.12, 0.3, stone ? 1300 : 650, 2, 260);
    tone(stone ? 140 : 95, 0.12, 'square', 0.05, 60);
  });
}
