import {
  BatchedMesh,
  type BufferGeometry,
  DynamicDrawUsage,
  InstancedMesh,
  type Material,
  type Mesh,
  MeshDepthMaterial,
  type Object3D,
  Vector4,
} from 'three';
import { once } from '../core/once';
import { scene } from '../core/stage';
import { type BlKind, blKind } from '../models/vertex-material';
import { ballOf, inSight } from './sight';

// Merged models stand in the farm's scene like any others. Just before each picture their meshes are
// sorted into groups, and each group is drawn in one go; after it they are again what they were. So
// nobody has to tell when a model comes, moves, changes or goes.

/** From so many copies in the picture on, a shape is instanced; fewer share one batch with others. */
const MANY = 12;
/** A material that changed and that fewer meshes have is not worth a batch of its own. */
const FEW = 8;
/** Every so many pictures a model out of sight is looked into all the same: it may have grown. */
const GLANCE = 60;
/** Pictures after which a shape that nobody showed gives up its room. */
const STALE = 1800;

/** All copies of one shape in one group. */
interface Stroke {
  shape: BufferGeometry;
  copies: Mesh[];
  /** when it was last seen, in pictures */
  last: number;
  many: InstancedMesh | null;
  /** its number in the group's batch, -1 when it isn't there */
  slot: number;
}

/** What has one material and meets the sun alike. */
interface Group {
  kind: BlKind;
  cast: boolean;
  receive: boolean;
  strokes: Map<BufferGeometry, Stroke>;
  batch: BatchedMesh | null;
  /** which shape each of the batch's places shows */
  shown: number[];
  /** corners in the batch that belong to forgotten shapes */
  waste: number;
}

const groups = new Map<BlKind, (Group | undefined)[]>();
const all: Group[] = [];
/** Merged meshes that the groups draw in this picture, or that are out of sight. */
const hidden: Mesh[] = [];
/** Models that have nothing else to draw: the renderer need not even look into them. */
const closed: Object3D[] = [];
let picture = 0;

/** One each for shadows of instances and of batches: the library's own would change programs between them. */
const depth = once(() => ({ many: new MeshDepthMaterial(), few: new MeshDepthMaterial() }));

/** A page address that says so leaves every merged mesh to itself. */
const ALONE = /[?&#](bichos=sem-grupo|leve=nao)/.test(location.href);
let failed = false;

/** Fills the groups with all merged meshes that can be seen; the last thing before drawing. */
export function fillGroups(): void {
  if (ALONE || failed) {
    for (const model of scene.children) model.updateMatrixWorld();
    return;
  }
  try {
    fill();
  } catch (error) {
    // models still draw themselves, if slowly
    console.error('Falhou: grupos', error);
    failed = true;
    emptyGroups();
    for (const model of [...scene.children]) if (model.name === 'bl-grupo') scene.remove(model);
    fillGroups();
  }
}

function fill(): void {
  picture++;
  for (let i = 0; i < scene.children.length; i++) {
    const model = scene.children[i] as Object3D;
    if (!model.visible) continue;
    const looked = (picture + i) % GLANCE === 0 || !isFar(model);
    if (looked && lookInto(model)) continue;
    model.visible = false;
    closed.push(model);
  }
  for (const group of all) drawGroup(group);
  if (picture % STALE === 0) [...all].forEach(forget);
}

/** Gives the merged meshes back to whoever else draws or touches them. */
export function emptyGroups(): void {
  for (const mesh of hidden) mesh.layers.mask = 1;
  for (const model of closed) model.visible = true;
  hidden.length = 0;
  closed.length = 0;
}

/** How far a model reached when it was last looked into, in metres, if it is all merged meshes. */
const reaches = new WeakMap<Object3D, number>();
let reach = 0;
let root: Object3D = scene;
const ball = new Vector4();

/** Out of sight with all that it may have put on since. */
function isFar(model: Object3D): boolean {
  const known = reaches.get(model);
  if (known === undefined) return false;
  const { x, y, z } = model.position;
  return !inSight(ball.set(x, y, z, known + 1), true);
}

/** Brings a model's places up to date and collects its meshes; true when something else is left to draw. */
function lookInto(model: Object3D): boolean {
  model.updateMatrixWorld();
  root = model;
  reach = 0;
  const more = gather(model);
  if (more) reaches.delete(model);
  else reaches.set(model, reach);
  return more;
}

/** Collects the merged meshes under a node; true when something else there has to be drawn. */
function gather(node: Object3D): boolean {
  if (!node.visible) return false;
  let more = false;
  if (node.name === 'bl') put(node as Mesh);
  else more = node.type !== 'Group' && node.type !== 'Object3D';
  const { children } = node;
  for (let i = 0; i < children.length; i++) {
    if (gather(children[i] as Object3D)) more = true;
  }
  return more;
}

function put(mesh: Mesh): void {
  const { geometry, castShadow, receiveShadow } = mesh;
  hidden.push(mesh);
  mesh.layers.mask = 0;
  const around = ballOf(geometry, mesh.matrixWorld);
  const { x, y, z } = root.position;
  reach = Math.max(reach, Math.hypot(around.x - x, around.y - y, around.z - z) + around.w);
  if (!inSight(around, castShadow)) return;
  const group = groupOf(blKind(mesh.material as Material), castShadow, receiveShadow);
  let stroke = group.strokes.get(geometry);
  if (!stroke) {
    stroke = { shape: geometry, copies: [], last: 0, many: null, slot: -1 };
    group.strokes.set(geometry, stroke);
  }
  stroke.copies.push(mesh);
}

function groupOf(kind: BlKind, cast: boolean, receive: boolean): Group {
  let list = groups.get(kind);
  if (!list) {
    list = [];
    groups.set(kind, list);
  }
  const at = (cast ? 1 : 0) + (receive ? 2 : 0);
  let group = list[at];
  if (!group) {
    group = { kind, cast, receive, strokes: new Map(), batch: null, shown: [], waste: 0 };
    list[at] = group;
    all.push(group);
  }
  return group;
}

function drawGroup(group: Group): void {
  let few = 0;
  for (const stroke of group.strokes.values()) {
    const { copies, many } = stroke;
    if (copies.length) stroke.last = picture;
    if (copies.length >= MANY) drawMany(group, stroke);
    else {
      if (many) many.visible = false;
      few += copies.length;
    }
  }
  const alone = few < (group.kind.alone === group.kind.batched ? FEW : 2);
  if (group.batch) group.batch.visible = !alone;
  if (alone) drawAlone(group);
  else drawFew(group, few);
  for (const stroke of group.strokes.values()) stroke.copies.length = 0;
}

/** The meshes draw themselves. */
function drawAlone(group: Group): void {
  for (const { copies } of group.strokes.values()) {
    if (copies.length >= MANY) continue;
    for (const mesh of copies) {
      mesh.layers.mask = 1;
      for (let node: Object3D | null = mesh; node; node = node.parent) node.visible = true;
    }
  }
}

function standInScene(mesh: Mesh, { cast, receive }: Group, shadow: Material): void {
  mesh.name = 'bl-grupo';
  mesh.castShadow = cast;
  mesh.receiveShadow = receive;
  mesh.frustumCulled = false;
  mesh.matrixAutoUpdate = false;
  mesh.customDepthMaterial = shadow;
  mesh.raycast = () => {};
  scene.add(mesh);
}

function drawMany(group: Group, stroke: Stroke): void {
  const { copies, shape } = stroke;
  let { many } = stroke;
  if (!many || many.instanceMatrix.count < copies.length) {
    many?.removeFromParent();
    many?.dispose();
    const room = 2 ** Math.ceil(Math.log2(copies.length));
    many = new InstancedMesh(shape, group.kind.instanced, room);
    many.instanceMatrix.setUsage(DynamicDrawUsage);
    standInScene(many, group, depth().many);
    stroke.many = many;
  }
  const { instanceMatrix } = many;
  let moved = many.count !== copies.length;
  for (let i = 0; i < copies.length; i++) {
    const { elements } = (copies[i] as Mesh).matrixWorld;
    const at = i * 16;
    for (let n = 0; n < 16; n++) {
      // the buffer is less exact than the matrix
      const value = Math.fround(elements[n] as number);
      if (instanceMatrix.array[at + n] === value) continue;
      instanceMatrix.array[at + n] = value;
      moved = true;
    }
  }
  many.count = copies.length;
  many.visible = true;
  if (!moved) return;
  instanceMatrix.clearUpdateRanges();
  instanceMatrix.addUpdateRange(0, copies.length * 16);
  instanceMatrix.needsUpdate = true;
}

function drawFew(group: Group, n: number): void {
  if (!group.batch) {
    group.batch = new BatchedMesh(64, 4096, 8192, group.kind.batched);
    group.batch.perObjectFrustumCulled = false;
    group.batch.sortObjects = false;
    standInScene(group.batch, group, depth().few);
  }
  const { batch, strokes } = group;
  if (n > batch.maxInstanceCount) batch.setInstanceCount(2 ** Math.ceil(Math.log2(n)));
  let i = 0;
  for (const stroke of strokes.values()) {
    const { copies } = stroke;
    if (!copies.length || copies.length >= MANY) continue;
    if (stroke.slot < 0) stroke.slot = addShape(batch, stroke.shape);
    for (const mesh of copies) {
      if (i === batch.instanceCount) batch.addInstance(stroke.slot);
      if (group.shown[i] !== stroke.slot) batch.setGeometryIdAt(i, stroke.slot);
      group.shown[i] = stroke.slot;
      batch.setMatrixAt(i, mesh.matrixWorld);
      batch.setVisibleAt(i++, true);
    }
  }
  while (i < batch.instanceCount) batch.setVisibleAt(i++, false);
}

function addShape(batch: BatchedMesh, shape: BufferGeometry): number {
  const corners = shape.attributes.position?.count ?? 0;
  const faces = shape.index?.count ?? 0;
  const { unusedVertexCount, unusedIndexCount, geometry } = batch;
  if (corners > unusedVertexCount || faces > unusedIndexCount) {
    const room = geometry.attributes.position?.count ?? 4096;
    const list = geometry.index?.count ?? 8192;
    batch.setGeometrySize(2 * room + corners, 2 * list + faces);
  }
  return batch.addGeometry(shape);
}

/** Lets go of shapes that nobody has shown for long: clothes that were changed, rebuilt houses. */
function forget(group: Group): void {
  const { strokes, kind } = group;
  for (const [shape, stroke] of strokes) {
    if (picture - stroke.last < STALE) continue;
    strokes.delete(shape);
    stroke.many?.removeFromParent();
    stroke.many?.dispose();
    if (stroke.slot >= 0) group.waste += shape.attributes.position?.count ?? 0;
  }
  const room = group.batch?.geometry.attributes.position?.count ?? 0;
  if (strokes.size && group.waste <= room / 2) return;
  // the rest moves into a new batch when it is next drawn
  group.batch?.removeFromParent();
  group.batch?.dispose();
  group.batch = null;
  group.shown = [];
  group.waste = 0;
  for (const stroke of strokes.values()) stroke.slot = -1;
  if (strokes.size) return;
  all.splice(all.indexOf(group), 1);
  const list = groups.get(kind) ?? [];
  delete list[list.indexOf(group)];
  if (!list.some(Boolean)) groups.delete(kind);
}
