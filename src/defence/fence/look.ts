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
  /** describes the state that the model was built for */
  looks: string;
  /** for a gate: its leaves and the debris of a broken one */
  gate?: ReturnType<typeof gateModel>;
}
const pieceModels = new WeakMap<FencePiece, PieceModel>();

/** Returns how damaged a piece looks. */
function wearLevel({ hp, max, broken }: FencePiece): Wear {
  if (broken) return BROKEN_WEAR;
  const lost = 1 - hp / max;
  if (lost < 0.02) return 0;
  return lost < 0.35 ? 1 : lost < 0.68 ? 2 : 3;
}

/** Updates a piece's model. Does little when its look hasn't changed. */
export function drawPiece(piece: FencePiece): void {
  if (piece.kind === 'pen') {
    penDraw(piece);
    return;
  }
  const wear = wearLevel(piece);
  const looks = !piece.built
    ? ''
    : piece.kind === 'gate'
      ? `${piece.tier}`
      : `${piece.tier} ${wear} ${lacksPost(piece)}`;
  const old = pieceModels.get(piece);
  if ((old?.looks ?? '') !== looks) {
    removeModel(piece);
    if (looks) createModel(piece, looks, wear);
    if (piece.kind === 'gate') piece.beside.forEach(drawPiece);
  }
  const gate = pieceModels.get(piece)?.gate;
  if (!gate) return;
  for (const leaf of gate.leaves) leaf.visible = !piece.broken;
  gate.broken.visible = piece.broken;
  turnLeaves(piece);
}

/** True if the piece needs no post at its gate, because the gate's stone pillar stands there. */
const lacksPost = (piece: FencePiece) =>
  stoneTier(piece) && piece.beside.some((neighbour) => neighbour.built && stoneTier(neighbour));

function createModel(piece: FencePiece, looks: string, wear: Wear): void {
  const gate = piece.kind === 'gate' ? gateModel(piece.tier) : undefined;
  const length = Math.hypot(piece.bx - piece.ax, piece.bz - piece.az);
  // pieces alternate along the fence
  const odd = Math.round((piece.x + piece.z) / length - 0.5) % 2 !== 0;
  // a model turned along z has its +x end at the smaller z
  const free = piece.alongX || !piece.door ? piece.door : piece.door > 0 ? -1 : 1;
  const model =
    gate?.group ??
    fencePieceModel(piece.tier, { wear, odd, free, bare: lacksPost(piece), long: length });
  model.position.set(piece.x, 0, piece.z);
  model.rotation.y = piece.alongX ? 0 : Math.PI / 2;
  pieceModels.set(piece, { model, looks, ...(gate && { gate }) });
  scene.add(model);
}

export function removeModel(piece: FencePiece): void {
  pieceModels.get(piece)?.model.removeFromParent();
  pieceModels.delete(piece);
}

/** Turns a gate's leaves inward, according to how far it is open. */
export function turnLeaves(piece: FencePiece): void {
  const gate = pieceModels.get(piece)?.gate;
  if (!gate) return;
  const inward = piece.alongX ? -piece.nz : -piece.nx;
  const turn = 1.5 * easeOut(piece.open) * inward;
  gate.leaves.forEach((leaf, k) => {
    leaf.rotation.y = k ? turn : -turn;
  });
}

/** Shakes a piece after a blow, until `shakeT` is 0. */
export function shakeModel(piece: FencePiece): void {
  const model = pieceModels.get(piece)?.model;
  if (!model) {
    drawPiece(piece);
    return;
  }
  const off = Math.sin(52 * game.time) * 0.09 * Math.min(1, piece.shakeT / 0.2);
  model.position.set(piece.x + piece.nx * off, 0, piece.z + piece.nz * off);
  model.rotation.x = 0.6 * off;
}
