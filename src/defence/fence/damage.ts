import { game } from '../../engine/core/game';
import { type Pos, pointAbove } from '../../engine/core/points';
import { burst } from '../../engine/effects/particles';
import { shake } from '../../engine/effects/shake';
import { noise } from '../../engine/sound/audio';
import { kindName, type SlimeKindDef } from '../../farm/haunts/kinds';
import { showNews } from '../../farm/news';
import { distanceToPlayer } from '../../farm/player';
import { playSoundsAt } from '../../farm/spatial-sound';
import { markHit, setHp } from './fence';
import { type FencePiece, stoneTier } from './piece';

/** Article and name of the night creature that damaged the fence, for the message about it. */
export type Culprit = Pick<SlimeKindDef, 'um' | 'name'>;

const CHIP_COLOURS = { stone: 0xa39d90, wood: 0x9a6a3c, newStone: 0xd8d2c4, newWood: 0xd9a868 };
const chipColour = (piece: FencePiece) =>
  stoneTier(piece) ? CHIP_COLOURS.stone : CHIP_COLOURS.wood;

/** Distance in metres within which the player sees and hears a piece break. */
const NOTICE_DISTANCE = 30;

/** `game.time` of the last message about a broken piece. */
const lastBreakMessage = { time: -99 };
/** Minimum interval between two messages about broken pieces, in seconds. */
const BREAK_MESSAGE_INTERVAL = 6;

/** Shows chips flying off a piece: dark ones if it is hit, light ones if the player works on it (`isNewWork`). */
export function throwChips(
  piece: FencePiece,
  count: number,
  height = 0.7,
  pos: Pos = piece,
  isNewWork = false,
): void {
  const color = isNewWork
    ? stoneTier(piece)
      ? CHIP_COLOURS.newStone
      : CHIP_COLOURS.newWood
    : chipColour(piece);
  burst(pointAbove(pos, height), color, count, 2.4, 3.2, 0.6);
}

/**
 * Damages a piece of fence, and breaks it when it has no hit points left. `shouldShake` is false for a fire, because
 * only blows shake the piece.
 */
export function damagePiece(
  piece: FencePiece,
  damage: number,
  culprit?: Culprit,
  shouldShake = true,
): void {
  if (!piece.built || piece.broken) return;
  markHit(piece, shouldShake);
  if (piece.hp - damage > 0) setHp(piece, piece.hp - damage);
  else fenceBreak(piece, culprit);
}

const PIECE_TEXTS = {
  gate: 'o portão',
  pen: 'um pedaço da cerca do cercado',
  side: 'um pedaço da cerca',
};

/** Breaks a piece of fence. Tells the player which night creature did it, unless there was a message just before. */
export function fenceBreak(piece: FencePiece, culprit?: Culprit): void {
  setHp(piece, 0);
  throwChips(piece, 22);
  if (distanceToPlayer(piece) < NOTICE_DISTANCE) {
    shake(0.2);
    playSoundsAt(piece, NOTICE_DISTANCE, () => noise(0.4, 0.3, 900, 1, 250));
  }
  if (Math.abs(game.time - lastBreakMessage.time) < BREAK_MESSAGE_INTERVAL) return;
  lastBreakMessage.time = game.time;
  const culpritName = culprit ? kindName(culprit) : 'Uma assombração';
  showNews(`${culpritName} quebrou ${PIECE_TEXTS[piece.kind]}! Conserte com o martelo.`);
}

/** Repairs a piece of fence completely. */
export function fenceHealed(piece: FencePiece): void {
  setHp(piece, piece.maxHp);
  throwChips(piece, 10, 0.6, piece, true);
}
