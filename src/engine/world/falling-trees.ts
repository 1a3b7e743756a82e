import { Color, Group, InstancedMesh, Matrix4, Vector3 } from 'three';
import type { Pos } from '../core/points';
import { scene } from '../core/stage';
import { onLeaveFarm } from '../core/timers';
import { TI, type Tree } from './trees';

/** A felled tree while it falls. */
interface FallingTree {
  model: Group;
  /** seconds since it began to fall */
  age: number;
  /** horizontal axis around which it tips over */
  axis: Vector3;
}

const fallingTrees: FallingTree[] = [];

/** Seconds until a felled tree hits the ground, in time with the sound. */
const FALL_TIME = 0.55;
/** Seconds until a felled tree has vanished, from the beginning of its fall. */
const VANISH_TIME = 0.8;

const matrix = new Matrix4();
const tint = new Color();

/** Shows a tree falling away from a point. Call it before the tree's stage changes. */
export function startTreeFall(tree: Tree, awayFrom: Pos): void {
  const { x, y, z, trunkIndex, crownIndex, pine: isPine } = tree;
  const model = new Group();
  model.position.set(x, y, z);
  const crownIndices = isPine
    ? [crownIndex, crownIndex + 1, crownIndex + 2]
    : [crownIndex, crownIndex + 1];
  for (const [mesh, index] of [
    [TI.trunks, trunkIndex] as const,
    ...crownIndices.map((partIndex) => [isPine ? TI.tiers : TI.crowns, partIndex] as const),
  ]) {
    const { matrices, colors } = mesh.data;
    // uses the material of standing trees: its leaves look the same, and have a hole where they would hide a player
    const part = new InstancedMesh(mesh.geometry, mesh.material, 1);
    part.setMatrixAt(0, matrix.fromArray(matrices.array, index * 16));
    part.setColorAt(0, tint.fromArray(colors.array, index * 3));
    part.castShadow = true;
    part.customDepthMaterial = mesh.customDepthMaterial;
    part.position.set(-x, -y, -z);
    model.add(part);
  }
  scene.add(model);
  const axis = new Vector3(z - awayFrom.z, 0, awayFrom.x - x).normalize();
  fallingTrees.push({ model, age: 0, axis });
}

export function updateFelled(dt: number): void {
  for (let i = fallingTrees.length - 1; i >= 0; i--) {
    const tree = fallingTrees[i] as FallingTree;
    tree.age += dt;
    const { model, axis, age } = tree;
    model.quaternion.setFromAxisAngle(axis, 1.5 * Math.min(1, age / FALL_TIME) ** 2);
    if (age > FALL_TIME)
      model.scale.setScalar(Math.max(0.01, (VANISH_TIME - age) / (VANISH_TIME - FALL_TIME)));
    if (age < VANISH_TIME) continue;
    removeModel(tree);
    fallingTrees.splice(i, 1);
  }
}

function removeModel({ model }: FallingTree) {
  model.removeFromParent();
  for (const part of model.children) (part as InstancedMesh).dispose();
}

onLeaveFarm(() => fallingTrees.splice(0).forEach(removeModel));
