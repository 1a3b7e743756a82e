import type { Object3D } from 'three';
import { game } from '../../engine/core/game';
import { easeOut } from '../../engine/core/maths';
import { scene } from '../../engine/core/stage';
import { gateModel } from './gate-model';
import { penDraw } from './pen-look';
import { type FencePiece, stoneTier } from './piece';
import { BROKEN_WEAR, fencePieceModel, type Wear } from './side-model';

/** The model that shows a piece of fence in the scene. */
interface PieceModel {
  model: Object3D;
  /** tier, damage and so on for which the model was built; if this text changes, a new model is built */
  modelKey: string;
  /** for a gate: its wings and the debris of a broken one */
  gate?: ReturnType<typeof gateModel>;
}
const pieceModels = new WeakMap<FencePiece, PieceModel>();

/** Returns how damaged a piece of fence looks. */
function wearLevel({ hp, maxHp, broken: isBroken }: FencePiece): Wear {
  if (isBroken) return BROKEN_WEAR;
  const lostShare = 1 - hp / maxHp;
  if (lostShare < 0.02) return 0;
  return lostShare < 0.35 ? 1 : lostShare < 0.68 ? 2 : 3;
}

/** Updates the model of a piece of fence. A new one is built only if its look has changed. */
export function drawPiece(piece: FencePiece): void {
  if (piece.kind === 'pen') {
    penDraw(piece);
    return;
  }
  const wear = wearLevel(piece);
  const modelKey = !piece.built
    ? ''
    : piece.kind === 'gate'
      ? `${piece.tier}`
      : `${piece.tier} ${wear} ${lacksPost(piece)}`;
  const oldModel = pieceModels.get(piece);
  if ((oldModel?.modelKey ?? '') !== modelKey) {
    removeModel(piece);
    if (modelKey) createModel(piece, modelKey, wear);
    if (piece.kind === 'gate') piece.neighbours.forEach(drawPiece);
  }
  const gate = pieceModels.get(piece)?.gate;
  if (!gate) return;
  for (const wing of gate.wings) wing.visible = !piece.broken;
  gate.broken.visible = piece.broken;
  turnWings(piece);
}

/** True if a piece of fence needs no post at its opening, because the stone pillar of a gate stands there. */
const lacksPost = (piece: FencePiece) =>
  stoneTier(piece) && piece.neighbours.some((neighbour) => neighbour.built && stoneTier(neighbour));

function createModel(piece: FencePiece, modelKey: string, wear: Wear): void {
  const gate = piece.kind === 'gate' ? gateModel(piece.tier) : undefined;
  const length = Math.hypot(piece.endX - piece.startX, piece.endZ - piece.startZ);
  // every second piece of the fence looks a little different
  const hasOddPosition = Math.round((piece.x + piece.z) / length - 0.5) % 2 !== 0;
  // Models are built along x. For a piece along z, the model is turned, and its +x end points towards -z. So the end at
  // the opening is the opposite one.
  const endAtOpening =
    piece.isAlongX || !piece.endAtOpening ? piece.endAtOpening : piece.endAtOpening > 0 ? -1 : 1;
  const model =
    gate?.group ??
    fencePieceModel(piece.tier, {
      wear,
      hasOddPosition,
      endAtOpening,
      lacksOpeningPost: lacksPost(piece),
      length,
    });
  model.position.set(piece.x, 0, piece.z);
  model.rotation.y = piece.isAlongX ? 0 : Math.PI / 2;
  pieceModels.set(piece, { model, modelKey, ...(gate && { gate }) });
  scene.add(model);
}

export function removeModel(piece: FencePiece): void {
  pieceModels.get(piece)?.model.removeFromParent();
  pieceModels.delete(piece);
}

/** Turns a gate's wings inward, according to how far it is open. */
export function turnWings(piece: FencePiece): void {
  const gate = pieceModels.get(piece)?.gate;
  if (!gate) return;
  const inward = piece.isAlongX ? -piece.outwardsZ : -piece.outwardsX;
  const angle = 1.5 * easeOut(piece.open) * inward;
  gate.wings.forEach((wing, i) => {
    wing.rotation.y = i ? angle : -angle;
  });
}

/** Shakes a piece after a blow, until `shakeTime` is 0. */
export function shakeModel(piece: FencePiece): void {
  const model = pieceModels.get(piece)?.model;
  if (!model) {
    drawPiece(piece);
    return;
  }
  const shakeOffset = Math.sin(52 * game.time) * 0.09 * Math.min(1, piece.shakeTime / 0.2);
  model.position.set(
    piece.x + piece.outwardsX * shakeOffset,
    0,
    piece.z + piece.outwardsZ * shakeOffset,
  );
  model.rotation.x = 0.6 * shakeOffset;
}
