import { type Camera, type Material, type Mesh, type Object3D, type Scene, Vector4 } from 'three';
import { type BlKind, blKind } from '../models/vertex-material';
import { ballOf, inSight, lookNow } from './sight';
import {
  addCopy,
  countGroup,
  type DrawGroup,
  device,
  drawGroup,
  makeGroup,
  STALE,
  tidyGroup,
} from './strokes';

// Merged models stand in their scene like any others. Just before each picture their meshes are
// sorted into groups, and each group is drawn in one go; after it they are again what they were. So
// nobody has to tell when a model comes, moves, changes or goes.

/** Every so many pictures a model out of sight is looked into all the same: it may have grown. */
const GLANCE = 60;

/** A page address that says so leaves every merged mesh to itself. */
const ALONE = /[?&#](bichos=sem-grupo|leve=nao)/.test(location.href);

/** Draws the merged models of a scene in groups, from now on; `first` is done before. */
export function drawInGroups(scene: Scene, first?: (camera: Camera) => void): void {
  const groups = new Map<BlKind, (DrawGroup | undefined)[]>();
  let together = !ALONE;
  // places are brought up to date here, and only where somebody looks
  scene.matrixWorldAutoUpdate = false;
  everywhere.push(groups);
  scene.onBeforeRender = (renderer, _scene, camera) => {
    emptyGroups(); // the last picture may have failed half way
    device.multiDraw = renderer.extensions.has('WEBGL_multi_draw');
    lookNow(camera);
    first?.(camera);
    if (together) {
      try {
        fillGroups(scene, groups);
        return;
      } catch (error) {
        // models still draw themselves, if slowly
        console.error('Falhou: grupos', error);
        together = false;
        emptyGroups();
        scene.remove(...scene.children.filter(({ name }) => name === 'bl-grupo'));
      }
    }
    for (const model of scene.children) model.updateMatrixWorld();
  };
  scene.onAfterRender = emptyGroups;
}

type Groups = Map<BlKind, (DrawGroup | undefined)[]>;
/** Those of every scene. */
const everywhere: Groups[] = [];

/** Merged meshes that the groups draw in this picture, or that are out of sight. */
const hidden: Mesh[] = [];
/** The group of each; none for what is out of sight. */
const into: (DrawGroup | null)[] = [];
/** Models that have nothing else to draw: the renderer need not even look into them. */
const closed: Object3D[] = [];
/** How many of each list count now: emptied lists would grow anew in every picture. */
const counts = { hidden: 0, closed: 0 };
let picture = 0;

function fillGroups(scene: Scene, groups: Groups): void {
  const start = performance.now();
  picture++;
  const { children } = scene;
  for (let i = 0; i < children.length; i++) {
    const model = children[i] as Object3D;
    if (!model.visible) continue;
    const looked = (picture + i) % GLANCE === 0 || !isFar(model);
    if (looked && lookInto(scene, groups, model)) continue;
    model.visible = false;
    closed[counts.closed++] = model;
  }
  const sorted = performance.now();
  for (let i = 0; i < counts.hidden; i++) {
    const mesh = hidden[i] as Mesh;
    const group = into[i];
    mesh.layers.mask = 0;
    if (group) addCopy(group, mesh);
  }
  for (const list of groups.values()) {
    for (const group of list) if (group) drawGroup(group, picture);
  }
  if (picture % STALE === 0) tidy(groups);
  note(sorted - start, performance.now() - sorted);
}

function emptyGroups(): void {
  if (!counts.hidden && !counts.closed) return;
  hidden.length = counts.hidden;
  closed.length = counts.closed;
  counts.hidden = counts.closed = 0;
  for (const mesh of hidden) mesh.layers.mask = 1;
  for (const model of closed) model.visible = true;
}

function tidy(groups: Groups) {
  for (const [kind, list] of groups) {
    const left = list.map((group) => (group && tidyGroup(group, picture) ? group : undefined));
    if (left.some(Boolean)) groups.set(kind, left);
    else groups.delete(kind);
  }
}

/** How far a model reached when it was last looked into, in metres, if it is all merged meshes. */
const reaches = new WeakMap<Object3D, number>();
const ball = new Vector4();

/** Out of sight with all that it may have put on since. */
function isFar(model: Object3D): boolean {
  const known = reaches.get(model);
  if (known === undefined) return false;
  const { x, y, z } = model.position;
  return !inSight(ball.set(x, y, z, known + 1), true);
}

/** The model that is being looked into, and how far it reaches by now. */
const now = { model: null as Object3D | null, reach: 0 };

/** Milliseconds for which a model that failed is left to itself. */
const REST = 300_000;
/** Until when that is. */
const resting = new WeakMap<Object3D, number>();

/** Collects a model's meshes; true when something else is left to draw. */
function lookInto(scene: Scene, groups: Groups, model: Object3D): boolean {
  const until = resting.get(model);
  if (until !== undefined) {
    if (performance.now() < until) {
      model.updateMatrixWorld();
      return true;
    }
    resting.delete(model);
  }
  now.model = model;
  now.reach = 0;
  const from = counts.hidden;
  try {
    const more = gather(scene, groups, model);
    if (more) reaches.delete(model);
    else reaches.set(model, now.reach);
    return more;
  } catch (error) {
    console.error('Falhou: grupos', error);
    counts.hidden = from;
    spent.errors++;
    resting.set(model, performance.now() + REST);
    model.updateMatrixWorld();
    return true;
  }
}

/** A merged mesh lies in its part just as it was merged, unless somebody moves it. */
const isUnmoved = ({ position: p, quaternion, scale: s }: Object3D) =>
  quaternion.w === 1 && !(p.x || p.y || p.z) && s.x === 1 && s.y === 1 && s.z === 1;

/** Brings a node's place in the world up to date; that of its parent is. */
function settle(node: Object3D): void {
  const { parent, matrix, matrixWorld } = node;
  if (node === now.model || !parent) {
    if (node.matrixAutoUpdate) node.updateMatrix();
    matrixWorld.copy(matrix);
  } else if (node.name === 'bl' && isUnmoved(node)) matrixWorld.copy(parent.matrixWorld);
  else {
    if (node.matrixAutoUpdate) node.updateMatrix();
    matrixWorld.multiplyMatrices(parent.matrixWorld, matrix);
  }
}

/** Places what shows under a node and collects its merged meshes; true when something else there has to be drawn. */
function gather(scene: Scene, groups: Groups, node: Object3D): boolean {
  if (!node.visible) return false;
  settle(node);
  let more = false;
  if (node.name === 'bl') put(scene, groups, node as Mesh);
  else more = node.type !== 'Group' && node.type !== 'Object3D';
  const { children } = node;
  for (let i = 0; i < children.length; i++) {
    if (gather(scene, groups, children[i] as Object3D)) more = true;
  }
  return more;
}

function put(scene: Scene, groups: Groups, mesh: Mesh): void {
  const { geometry, castShadow, receiveShadow } = mesh;
  const at = counts.hidden;
  hidden[at] = mesh;
  into[at] = null;
  counts.hidden++;
  const around = ballOf(geometry, mesh.matrixWorld);
  const { x, y, z } = (now.model ?? mesh).position;
  const far = Math.sqrt((around.x - x) ** 2 + (around.y - y) ** 2 + (around.z - z) ** 2) + around.w;
  if (far > now.reach) now.reach = far;
  if (!inSight(around, castShadow)) return;

  const kind = blKind(mesh.material as Material);
  let list = groups.get(kind);
  if (!list) {
    list = [];
    groups.set(kind, list);
  }
  const sun = (castShadow ? 1 : 0) + (receiveShadow ? 2 : 0);
  list[sun] ??= makeGroup(scene, kind, castShadow, receiveShadow);
  into[at] = list[sun];
}

// --- what it costs, for whoever asks in the browser's console ---

/** Pictures, models that failed, and milliseconds: in all, and the most that each half took. */
const spent = { pictures: 0, errors: 0, ms: 0, most: 0, sorting: 0, drawing: 0 };

function note(sorting: number, drawing: number) {
  spent.pictures++;
  spent.ms += sorting + drawing;
  spent.most = Math.max(spent.most, sorting + drawing);
  spent.sorting = Math.max(spent.sorting, sorting);
  spent.drawing = Math.max(spent.drawing, drawing);
}

/** How the models of all scenes were last drawn, and what sorting them has cost so far. */
export function vgInfo() {
  const meshes = { many: 0, few: 0, alone: 0 };
  const groups = everywhere.flatMap((one) => [...one.values()].flat()).filter((group) => !!group);
  for (const group of groups) countGroup(group, meshes);
  const { pictures, errors, ms, most, sorting, drawing } = spent;
  return {
    pictures,
    errors,
    /** milliseconds for each picture, and at most */
    average: ms / Math.max(1, pictures),
    most,
    /** the most that each half took */
    sorting,
    drawing,
    /** meshes drawn as instances, in batches, and by themselves */
    meshes,
    groups: groups.length,
    shapes: groups.reduce((sum, { strokes }) => sum + strokes.size, 0),
  };
}
Object.assign(window, { vgInfo });
