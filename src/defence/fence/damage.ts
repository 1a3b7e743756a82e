import { game } from '../../engine/core/game';
import { over, type Pos } from '../../engine/core/points';
import { burst } from '../../engine/effects/particles';
import { shake } from '../../engine/effects/shake';
import { noise } from '../../engine/sound/audio';
import { kindName, type SlimeKindDef } from '../../farm/haunts/kinds';
import { soundsFrom } from '../../farm/hearing';
import { news } from '../../farm/news';
import { inside, toPlayer } from '../../farm/player';
import { markHurt, setHp } from './fence';
import { type FencePiece, stoneTier } from './piece';

/** Who damaged the fence, by article and name. Without one, the message says "Uma assombração". */
export type Culprit = Pick<SlimeKindDef, 'um' | 'name'>;

const CHIPS = { stone: 0xa39d90, wood: 0x9a6a3c, newStone: 0xd8d2c4, newWood: 0xd9a868 };
const chipsOf = (p: FencePiece) => (stoneTier(p) ? CHIPS.stone : CHIPS.wood);

/** Distance in metres within which the player sees and hears a piece break. */
const NOTICED = 30;

/** Time of the last message about a broken piece, and the minimum interval between two, in seconds. */
const told = { at: -99 };
const QUIET = 6;

/** Throws chips off a piece: dark ones for a blow, light ones (`fresh`) for new work. */
export function chips(p: FencePiece, n: number, y = 0.7, at: Pos = p, fresh = false): void {
  const color = fresh ? (stoneTier(p) ? CHIPS.newStone : CHIPS.newWood) : chipsOf(p);
  burst(over(at, y), color, n, 2.4, 3.2, 0.6);
}

/** Damages a piece, and breaks it when it has no hit points left. Continuous damage, like fire, doesn't shake it. */
export function hurtPiece(p: FencePiece, loss: number, by?: Culprit, shakes = true): void {
  if (!p.built || p.broken) return;
  markHurt(p, shakes);
  if (p.hp - loss > 0) setHp(p, p.hp - loss);
  else fenceBreak(p, by);
}

const WHAT = {
  gate: 'o portão',
  pen: 'um pedaço da cerca do cercado',
  side: 'um pedaço da cerca',
};

/** Breaks a piece, and tells the player who did it. */
export function fenceBreak(p: FencePiece, by?: Culprit): void {
  setHp(p, 0);
  chips(p, 22);
  if (!inside.indoors && toPlayer(p) < NOTICED) {
    shake(0.2);
    soundsFrom(p, NOTICED, () => noise(0.4, 0.3, 900, 1, 250));
  }
  if (Math.abs(game.time - told.at) < QUIET) return;
  told.at = game.time;
  const who = by ? kindName(by) : 'Uma assombração';
  news(`${who} quebrou ${WHAT[p.kind]}! Conserte com o martelo.`);
}

/** Repairs a piece completely. */
export function fenceHealed(p: FencePiece): void {
  setHp(p, p.max);
  chips(p, 10, 0.6, p, true);
}
