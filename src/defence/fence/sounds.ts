import { noise, tone } from '../../engine/sound/audio';
import { playSoundsAt } from '../../farm/spatial-sound';
import { type FencePiece, stoneTier } from './piece';

/** Distance in metres within which a blow on the fence can be heard. */
export const BLOW_HEARING_DISTANCE = 30;

/** Plays the sound of a blow on a piece. Stone sounds higher than wood. */
export function fenceThock(piece: FencePiece): void {
  const isStone = stoneTier(piece);
  playSoundsAt(piece, BLOW_HEARING_DISTANCE, () => {
    noise(0.12, 0.3, isStone ? 1300 : 650, 2, 260);
    tone(isStone ? 140 : 95, 0.12, 'square', 0.05, 60);
  });
}
