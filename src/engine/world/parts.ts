import type { Matrix4, Mesh, Object3D, Quaternion, Vector3 } from 'three';
import { type GroupedMesh, makeGroupedMesh } from './geometry-sets';

// Updates the world matrices of models. By default, three.js computes every matrix in every frame. Here, each model has
// a flat list of its parts (the objects in its hierarchy) with their transforms at the last check, and only the
// matrices of parts that have changed are computed. Other modules can move, hide, add or remove a part without
// reporting it.
//
// Fields that end in `Frame` contain the number of the frame in which something happened last; 0 means never.

/**
 * An object in a model's hierarchy. Its `position`, `children` and so on are never replaced, so they are also stored
 * here: browsers are slow at reading fields of objects that belong to many different classes.
 */
interface Part {
  node: Object3D;
  position: Vector3;
  quaternion: Quaternion;
  scale: Vector3;
  matrixWorld: Matrix4;
  children: Object3D[];
  /** false if another module sets the object's matrix by hand */
  updatesMatrix: boolean;
  /** true if the part is a mesh into which the pieces of a model were merged */
  isMergedMesh: boolean;
  /** true for a merged mesh that always stays at its parent's position */
  isAlwaysAtParent: boolean;
  /** true for a merged mesh that is at its parent's position now */
  isAtParent: boolean;
  /** true if the part draws something, but isn't a merged mesh */
  isUnmergedMesh: boolean;
  /** the part that contains this one; null for the model itself */
  parent: Part | null;
  /** index among the parent's children */
  childIndex: number;
  /** number of its children */
  childCount: number;
  /** index in `Model.parts` after its last descendant */
  endIndex: number;
  /** when the part was last visible; 0 while it is hidden */
  shownFrame: number;
  /** when the part last got a new world matrix */
  worldMatrixFrame: number;
  /** when the part last moved within its parent */
  movedFrame: number;
}

/** A direct child of a scene, with all that belongs to it. */
export interface Model {
  root: Object3D;
  position: Vector3;
  /** a consecutive number that spreads the checks of all models over several frames */
  checkOrder: number;
  /** the model itself and all its descendants, parents before children; empty until the first check */
  parts: Part[];
  /** position, rotation and scale of each part at the last check */
  lastTransforms: Float64Array;
  /** all parts that are merged meshes, with their data for grouping */
  mergedMeshes: { part: Part; groupedMesh: GroupedMesh }[];
  /** true if one of its parts draws something, but isn't a merged mesh */
  hasUnmergedMeshes: boolean;
  /** when the model was last in its scene and visible */
  shownFrame: number;
  /** distance in metres from its position to its farthest point */
  reach: number;
  /**
   * true if part of the model may be in view. Always true for a model with unmerged meshes, because `reach` doesn't
   * include them. While this is false, no group contains any of the model's meshes.
   */
  mayBeInView: boolean;
  /** true if everything within `reach` is in view */
  isFullyInView: boolean;
  /** when its parts were last checked */
  checkedFrame: number;
  /** when a part was last found changed */
  changedFrame: number;
  /** true if at least one of its merged meshes is left to the renderer */
  hasMeshesDrawnAlone: boolean;
  /** true if the renderer has drawn the model itself before */
  wasDrawn: boolean;
  /** after an error, the time in ms until which the renderer draws it without groups; otherwise 0 */
  retryTime: number;
}

/** Number of models made so far. */
let modelCount = 0;

export const makeModel = (root: Object3D): Model => ({
  root,
  position: root.position,
  checkOrder: modelCount++,
  parts: [],
  lastTransforms: new Float64Array(),
  mergedMeshes: [],
  hasUnmergedMeshes: false,
  shownFrame: 0,
  reach: Infinity,
  mayBeInView: false,
  isFullyInView: false,
  checkedFrame: 0,
  changedFrame: 0,
  hasMeshesDrawnAlone: false,
  wasDrawn: false,
  retryTime: 0,
});

/** Number of values for each part in `Model.lastTransforms`. */
const VALUES_PER_TRANSFORM = 10;

/** Lists the parts of a model. Their world matrices aren't computed yet. */
export function listParts(model: Model): void {
  model.parts = [];
  model.mergedMeshes = [];
  const addPart = (node: Object3D, parent: Part | null, childIndex: number) => {
    const { position, quaternion, scale, matrixWorld, children, type } = node;
    const isMergedMesh = node.name === 'bl';
    const isAlwaysAtParent = isMergedMesh && !!node.userData.isAlwaysAtParent;
    const part: Part = {
      node,
      position,
      quaternion,
      scale,
      matrixWorld,
      children,
      updatesMatrix: node.matrixAutoUpdate,
      isMergedMesh,
      isAlwaysAtParent,
      isAtParent: isAlwaysAtParent,
      isUnmergedMesh: !isMergedMesh && type !== 'Group' && type !== 'Object3D',
      parent,
      childIndex,
      childCount: children.length,
      endIndex: 0,
      shownFrame: 0,
      worldMatrixFrame: 0,
      movedFrame: 0,
    };
    model.parts.push(part);
    if (isMergedMesh) model.mergedMeshes.push({ part, groupedMesh: makeGroupedMesh(node as Mesh) });
    for (const [i, child] of children.entries()) addPart(child, part, i);
    part.endIndex = model.parts.length;
  };
  addPart(model.root, null, 0);
  model.lastTransforms = new Float64Array(model.parts.length * VALUES_PER_TRANSFORM).fill(
    Number.NaN,
  );
}

/** True if a model isn't where it was when its parts were last checked. */
export const hasModelMoved = ({ position, lastTransforms }: Model) =>
  lastTransforms[0] !== position.x ||
  lastTransforms[1] !== position.y ||
  lastTransforms[2] !== position.z;

/** Stores position, rotation and scale of a part; true if they have changed. */
function detectTransformChange(part: Part, lastTransforms: Float64Array, index: number): boolean {
  const { position, quaternion, scale } = part;
  if (
    lastTransforms[index] === position.x &&
    lastTransforms[index + 1] === position.y &&
    lastTransforms[index + 2] === position.z &&
    lastTransforms[index + 3] === quaternion.x &&
    lastTransforms[index + 4] === quaternion.y &&
    lastTransforms[index + 5] === quaternion.z &&
    lastTransforms[index + 6] === quaternion.w &&
    lastTransforms[index + 7] === scale.x &&
    lastTransforms[index + 8] === scale.y &&
    lastTransforms[index + 9] === scale.z
  ) {
    return false;
  }
  lastTransforms[index] = position.x;
  lastTransforms[index + 1] = position.y;
  lastTransforms[index + 2] = position.z;
  lastTransforms[index + 3] = quaternion.x;
  lastTransforms[index + 4] = quaternion.y;
  lastTransforms[index + 5] = quaternion.z;
  lastTransforms[index + 6] = quaternion.w;
  lastTransforms[index + 7] = scale.x;
  lastTransforms[index + 8] = scale.y;
  lastTransforms[index + 9] = scale.z;
  return true;
}

/** True if a part lies exactly where its parent does, as merged meshes do unless something moves them. */
const hasIdentityTransform = ({ position, quaternion, scale }: Part) =>
  quaternion.w === 1 &&
  !(position.x || position.y || position.z) &&
  scale.x === 1 &&
  scale.y === 1 &&
  scale.z === 1;

/** Computes a part's world matrix. That of its parent is up to date. `isMoved`: the part moved within its parent. */
function updateWorldMatrix(part: Part, isMoved: boolean): void {
  const { node, parent, matrixWorld } = part;
  if (isMoved) part.isAtParent = part.isMergedMesh && hasIdentityTransform(part);
  if (parent && part.isAtParent) {
    matrixWorld.copy(parent.matrixWorld);
    return;
  }
  if (isMoved && part.updatesMatrix) node.updateMatrix();
  if (parent) matrixWorld.multiplyMatrices(parent.matrixWorld, node.matrix);
  else matrixWorld.copy(node.matrix);
}

/** Frames without a change after which a part or a model counts as idle. */
export const IDLE_FRAMES = 20;

/**
 * Updates the world matrices of the parts that have changed. Returns false if the list of parts is out of date and has
 * to be made again first. Without `shouldCheckAllParts`, this is faster, but misses parts that were added or removed,
 * or that begin to move.
 */
export function updateParts(
  model: Model,
  frameNumber: number,
  shouldCheckAllParts: boolean,
): boolean {
  const { parts, lastTransforms, checkedFrame: lastCheckedFrame } = model;
  model.checkedFrame = frameNumber;
  if (shouldCheckAllParts) model.hasUnmergedMeshes = false;
  for (let i = 0; i < parts.length; ) {
    const part = parts[i] as Part;
    const { node, parent } = part;
    if (shouldCheckAllParts) {
      const { children, childCount, childIndex } = part;
      if (children.length !== childCount || (parent && parent.children[childIndex] !== node))
        return false;
    }
    if (!node.visible) {
      if (part.shownFrame) model.changedFrame = frameNumber;
      part.shownFrame = 0;
      i = part.endIndex;
      continue;
    }
    if (part.isUnmergedMesh) model.hasUnmergedMeshes = true;
    const shouldCheck =
      shouldCheckAllParts ||
      !parent ||
      part.shownFrame !== lastCheckedFrame ||
      frameNumber - part.movedFrame < IDLE_FRAMES;
    const mayMove = shouldCheck && !part.isAlwaysAtParent;
    const isMoved =
      mayMove && detectTransformChange(part, lastTransforms, i * VALUES_PER_TRANSFORM);
    if (isMoved) part.movedFrame = frameNumber;
    // a part that was hidden hasn't followed its parent, so it needs a new matrix, too
    if (
      isMoved ||
      !part.shownFrame ||
      !part.updatesMatrix ||
      parent?.worldMatrixFrame === frameNumber
    ) {
      updateWorldMatrix(part, isMoved);
      part.worldMatrixFrame = frameNumber;
      model.changedFrame = frameNumber;
    }
    part.shownFrame = frameNumber;
    i++;
  }
  return parts.length > 0;
}
