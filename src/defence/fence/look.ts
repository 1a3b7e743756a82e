import type { Object3D } from 'three';
import { game } from '../../engine/core/game';
import { easeOut } from '../../engine/core/maths';
import { scene } from '../../engine/core/stage';
import { gateModel } from './gate-model';
import { penDraw } from './pen-look';
import { type FencePiece, stoneTier } from './piece';
import { BROKEN, fencePieceModel, type Wear } from './side-model';

/** The model that shows a piece of fence in the scene. */
interface Figure {
  model: Object3D;
  /** describes the state that the model was built for */
  looks: string;
  /** for a gate: its leaves and the debris of a broken one */
  gate?: ReturnType<typeof gateModel>;
}
const figures = new WeakMap<FencePiece, Figure>();

/** Returns how damaged a piece looks. */
function wearOf({ hp, max, broken }: FencePiece): Wear {
  if (broken) return BROKEN;
  const lost = 1 - hp / max;
  if (lost < 0.02) return 0;
  return lost < 0.35 ? 1 : lost < 0.68 ? 2 : 3;
}

/** Updates a piece's model. Does little when its look hasn't changed. */
export function drawPiece(p: FencePiece): void {
  if (p.kind === 'pen') {
    penDraw(p);
    return;
  }
  const wear = wearOf(p);
  const looks = !p.built ? '' : p.kind === 'gate' ? `${p.tier}` : `${p.tier} ${wear} ${bare(p)}`;
  const old = figures.get(p);
  if ((old?.looks ?? '') !== looks) {
    dropPiece(p);
    if (looks) stand(p, looks, wear);
    if (p.kind === 'gate') p.beside.forEach(drawPiece);
  }
  const gate = figures.get(p)?.gate;
  if (!gate) return;
  for (const leaf of gate.leaves) leaf.visible = !p.broken;
  gate.broken.visible = p.broken;
  swing(p);
}

/** True if the piece needs no post at its gate, because the gate's stone pillar stands there. */
const bare = (p: FencePiece) => stoneTier(p) && p.beside.some((q) => q.built && stoneTier(q));

function stand(p: FencePiece, looks: string, wear: Wear): void {
  const gate = p.kind === 'gate' ? gateModel(p.tier) : undefined;
  const long = Math.hypot(p.bx - p.ax, p.bz - p.az);
  // pieces alternate along the fence
  const odd = Math.round((p.x + p.z) / long - 0.5) % 2 !== 0;
  // a model turned along z has its +x end at the smaller z
  const free = p.alongX || !p.door ? p.door : p.door > 0 ? -1 : 1;
  const model = gate?.group ?? fencePieceModel(p.tier, { wear, odd, free, bare: bare(p), long });
  model.position.set(p.x, 0, p.z);
  model.rotation.y = p.alongX ? 0 : Math.PI / 2;
  figures.set(p, { model, looks, ...(gate && { gate }) });
  scene.add(model);
}

export function dropPiece(p: FencePiece): void {
  figures.get(p)?.model.removeFromParent();
  figures.delete(p);
}

/** Turns a gate's leaves inward, according to how far it is open. */
export function swing(p: FencePiece): void {
  const gate = figures.get(p)?.gate;
  if (!gate) return;
  const inward = p.alongX ? -p.nz : -p.nx;
  const turn = 1.5 * easeOut(p.open) * inward;
  gate.leaves.forEach((leaf, k) => {
    leaf.rotation.y = k ? turn : -turn;
  });
}

/** Shakes a piece after a blow, until `shakeT` is 0. */
export function tremble(p: FencePiece): void {
  const model = figures.get(p)?.model;
  if (!model) {
    drawPiece(p);
    return;
  }
  const off = Math.sin(52 * game.time) * 0.09 * Math.min(1, p.shakeT / 0.2);
  model.position.set(p.x + p.nx * off, 0, p.z + p.nz * off);
  model.rotation.x = 0.6 * off;
}
