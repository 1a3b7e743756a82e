import type { Matrix4, Mesh, Object3D, Quaternion, Vector3 } from 'three';
import { type Copy, makeCopy } from './strokes';

// Updates the world matrices of models. By default three.js computes every matrix again in every frame. Here each model
// keeps a flat list of its parts (the objects in its hierarchy) with the transform that each had at the last check, and
// only what differs is computed. Other modules can move, hide, add or remove a part without reporting it.
//
// Fields that say when something happened hold the number of a frame; 0 is never.

/**
 * An object in a model's hierarchy. Its `position`, `children` and so on never get replaced, so they are kept here
 * as well: browsers are slow at reading fields of objects that belong to many different classes.
 */
interface Part {
  node: Object3D;
  position: Vector3;
  quaternion: Quaternion;
  scale: Vector3;
  matrixWorld: Matrix4;
  children: Object3D[];
  /** false if another module sets the object's matrix by hand */
  auto: boolean;
  isMerged: boolean;
  /** a merged mesh that lies where its parent does: for good (`isPinned`), or until something moves it (`isFixed`) */
  isPinned: boolean;
  isFixed: boolean;
  /** draws something, but isn't a merged mesh */
  isOther: boolean;
  /** its parent, null for the model itself, and its index among the parent's children */
  up: Part | null;
  nth: number;
  /** number of its children, and the index in `Model.parts` after its last descendant */
  kids: number;
  end: number;
  /** when it was last visible (0 while it is hidden), last got a new world matrix, and last moved within its parent */
  shown: number;
  placed: number;
  moved: number;
}

/** A direct child of a scene, with all that belongs to it. */
export interface Model {
  root: Object3D;
  position: Vector3;
  /** a running number, by which models take turns at being checked */
  nth: number;
  /** the model itself and all its descendants, parents before children; empty until the first check */
  parts: Part[];
  /** position, rotation and scale of each part at the last check */
  was: Float64Array;
  /** its merged meshes */
  merged: { part: Part; copy: Copy }[];
  /** it also draws something that isn't a merged mesh */
  more: boolean;
  /** when it was last in its scene and visible */
  last: number;
  /** distance in metres from its position to its farthest point */
  reach: number;
  /** something within `reach` is in view, or `more` is true; as long as it is false, no group has any of its meshes */
  near: boolean;
  /** everything within `reach` is in view */
  whole: boolean;
  /** when its parts were last checked, and last found changed */
  looked: number;
  changed: number;
  /** at least one of its merged meshes is left to the renderer */
  open: boolean;
  /** it was left to the renderer before */
  drawn: boolean;
  /** after an error, the time in ms until which the renderer draws it without groups; otherwise 0 */
  until: number;
}

/** Number of models made so far. */
let modelCount = 0;

export const makeModel = (root: Object3D): Model => ({
  root,
  position: root.position,
  nth: modelCount++,
  parts: [],
  was: new Float64Array(),
  merged: [],
  more: false,
  last: 0,
  reach: Infinity,
  near: false,
  whole: false,
  looked: 0,
  changed: 0,
  open: false,
  drawn: false,
  until: 0,
});

/** Numbers for each part in `Model.was`. */
const NUMBERS_PER_PART = 10;

/** Lists the parts of a model. Their world matrices aren't computed yet. */
export function listParts(model: Model): void {
  model.parts = [];
  model.merged = [];
  const add = (node: Object3D, up: Part | null, nth: number) => {
    const { position, quaternion, scale, matrixWorld, children, type } = node;
    const isMerged = node.name === 'bl';
    const isPinned = isMerged && !!node.userData.pinned;
    const part: Part = {
      node,
      position,
      quaternion,
      scale,
      matrixWorld,
      children,
      auto: node.matrixAutoUpdate,
      isMerged,
      isPinned,
      isFixed: isPinned,
      isOther: !isMerged && type !== 'Group' && type !== 'Object3D',
      up,
      nth,
      kids: children.length,
      end: 0,
      shown: 0,
      placed: 0,
      moved: 0,
    };
    model.parts.push(part);
    if (isMerged) model.merged.push({ part, copy: makeCopy(node as Mesh) });
    for (const [i, child] of children.entries()) add(child, part, i);
    part.end = model.parts.length;
  };
  add(model.root, null, 0);
  model.was = new Float64Array(model.parts.length * NUMBERS_PER_PART).fill(Number.NaN);
}

/** True if a model isn't where it was when its parts were last checked. */
export const hasModelMoved = ({ position: p, was }: Model) =>
  was[0] !== p.x || was[1] !== p.y || was[2] !== p.z;

/** Stores position, rotation and scale of a part; true if they have changed. */
function recordTransform(part: Part, was: Float64Array, at: number): boolean {
  const { position: p, quaternion: q, scale: s } = part;
  if (
    was[at] === p.x &&
    was[at + 1] === p.y &&
    was[at + 2] === p.z &&
    was[at + 3] === q.x &&
    was[at + 4] === q.y &&
    was[at + 5] === q.z &&
    was[at + 6] === q.w &&
    was[at + 7] === s.x &&
    was[at + 8] === s.y &&
    was[at + 9] === s.z
  ) {
    return false;
  }
  was[at] = p.x;
  was[at + 1] = p.y;
  was[at + 2] = p.z;
  was[at + 3] = q.x;
  was[at + 4] = q.y;
  was[at + 5] = q.z;
  was[at + 6] = q.w;
  was[at + 7] = s.x;
  was[at + 8] = s.y;
  was[at + 9] = s.z;
  return true;
}

/** True if a part lies exactly where its parent does, as merged meshes do unless something moves them. */
const isIdentity = ({ position: p, quaternion: q, scale: s }: Part) =>
  q.w === 1 && !(p.x || p.y || p.z) && s.x === 1 && s.y === 1 && s.z === 1;

/** Computes a part's world matrix from its parent's, which is up to date. `isMoved`: the part itself moved. */
function updateWorldMatrix(part: Part, isMoved: boolean): void {
  const { node, up, matrixWorld } = part;
  if (isMoved) part.isFixed = part.isMerged && isIdentity(part);
  if (up && part.isFixed) {
    matrixWorld.copy(up.matrixWorld);
    return;
  }
  if (isMoved && part.auto) node.updateMatrix();
  if (up) matrixWorld.multiplyMatrices(up.matrixWorld, node.matrix);
  else matrixWorld.copy(node.matrix);
}

/** Frames without a change after which a part or a model counts as still. */
export const STILL_FRAMES = 20;

/**
 * Updates the world matrices of the parts that have changed. Returns false if the list of parts is out of date and has
 * to be made again first. Without `all`, skips the search for parts that were added or removed, or that begin to move.
 */
export function updateParts(model: Model, frame: number, all: boolean): boolean {
  const { parts, was, looked } = model;
  model.looked = frame;
  if (all) model.more = false;
  for (let i = 0; i < parts.length; ) {
    const part = parts[i] as Part;
    const { node, up } = part;
    if (all) {
      const { children, kids, nth } = part;
      if (children.length !== kids || (up && up.children[nth] !== node)) return false;
    }
    if (!node.visible) {
      if (part.shown) model.changed = frame;
      part.shown = 0;
      i = part.end;
      continue;
    }
    if (part.isOther) model.more = true;
    const shouldCheck = all || !up || part.shown !== looked || frame - part.moved < STILL_FRAMES;
    const mayMove = shouldCheck && !part.isPinned;
    const isMoved = mayMove && recordTransform(part, was, i * NUMBERS_PER_PART);
    if (isMoved) part.moved = frame;
    // a hidden part doesn't follow its parent, so it has to catch up
    if (isMoved || !part.shown || !part.auto || up?.placed === frame) {
      updateWorldMatrix(part, isMoved);
      part.placed = frame;
      model.changed = frame;
    }
    part.shown = frame;
    i++;
  }
  return parts.length > 0;
}
