import { Color } from 'three';
import { game } from '../../engine/core/game';
import type { PenPieceModel } from '../../engine/models/pens';
import { repaintModel } from '../../engine/models/vertex-material';
import type { FencePiece } from './piece';

/** The part of an animal pen's model that shows a piece of its fence. */
interface PenPieceLook extends PenPieceModel {
  /** colour of the undamaged piece */
  undamagedColour: Color;
  /** side to which the piece leans when damaged, and falls when broken */
  fallDirection: 1 | -1;
}
const penPieceLooks = new WeakMap<FencePiece, PenPieceLook>();
const ROTTEN_COLOUR = new Color(0x2e1c10);
/** Number of colour steps between an undamaged and a rotten piece. Finer steps wouldn't be visible. */
const COLOUR_STEPS = 8;

/** Links a piece to the part of the pen's model that shows it. */
export function linkPenModel(piece: FencePiece, model: PenPieceModel, index: number): void {
  penPieceLooks.set(piece, {
    ...model,
    undamagedColour: model.mat.color.clone(),
    fallDirection: index % 2 ? 1 : -1,
  });
}

/** Updates the look of a piece of a pen's fence: the more damage, the darker, lower and more tilted. */
export function penDraw(piece: FencePiece): void {
  const look = penPieceLooks.get(piece);
  if (!look) return;
  const { group, mat, undamagedColour, fallDirection, isAlongX } = look;
  const lostShare = 1 - piece.hp / piece.maxHp;
  const tremor = Math.sin(52 * game.time) * 0.06 * Math.min(1, piece.shakeTime / 0.2);
  const tiltAngle = piece.broken ? 1.05 * fallDirection : 0.3 * lostShare * fallDirection + tremor;
  mat.color.lerpColors(
    undamagedColour,
    ROTTEN_COLOUR,
    Math.round(COLOUR_STEPS * Math.min(1, 0.75 * lostShare)) / COLOUR_STEPS,
  );
  repaintModel(group, mat);
  group.rotation.set(isAlongX ? tiltAngle : 0, 0, isAlongX ? 0 : tiltAngle);
  group.scale.y = piece.broken ? 0.4 : 1 - 0.12 * lostShare;
  group.position.y = piece.broken ? -0.1 : 0;
}
